import { z } from 'zod'
import { presentAsker } from '../../database/askers'
import { fairTurns } from '../../http/turns'
import { sha256 } from './batch'
import type { StreamDevice } from './device'
import { storeFile } from './files'
import { type Cut, type Frame, type FrameMark, kindsDone, readFrames, STAGES } from './snapshotFrames'
import { frameMessage, packInTurn, type Snapshot, type Snapshots, storeFrames, takeCut } from './snapshots'

/** A device that has not stored a batch for this long has failed to, and says so by silence only. */
const MAX_SILENCE_MS = 120_000
/** It loads a file first, on whatever line it has. */
const MAX_LOADING_MS = 600_000

/** Each keeps the rows that it has sent until they are stored, and only devices of older versions get them so. */
const takeTurn = fairTurns(40, 8)

/** How far an interrupted download had come, as the device gives it back. */
const cut = { phase: z.literal('initial'), epoch: z.number().int(), changes_wm0: z.string().max(100) }
const stageMark = z.object({
  ...cut,
  staged: z.literal(true),
  stage: z.number().int().min(0).max(STAGES.length),
})
const frameMark = z.object({ ...cut, step: z.number().int(), after_id: z.number().int() })

export interface Download extends Cut {
  send(): Promise<void>
}

/** The data of a whole branch for a new device, in the best form that it takes, from where it was interrupted. */
export async function prepareDownload(
  device: StreamDevice,
  snapshots: Snapshots,
  epoch: number,
  lastMark: unknown,
): Promise<Download> {
  const { database, place } = device
  if (device.features.has('initial_brotli_staged_v1')) {
    const mark = stageMark.safeParse(lastMark).data
    const begun = mark && (await snapshots.find(place, mark.epoch))
    const snapshot = begun ?? (await snapshots.take(place, epoch))
    const stagesDone = begun ? mark.stage : 0
    return { ...snapshot, send: () => sendStages(device, snapshot, stagesDone) }
  }
  const after = frameMark.safeParse(lastMark).data
  const { epoch: newEpoch, changes_wm0 } = after ?? (await takeCut(database, place))
  const cut = { epoch: newEpoch, changes_wm0 }
  const sendRows = device.features.has('initial_brotli_snapshot') ? sendOneFile : sendFrames
  return {
    ...cut,
    async send() {
      const total_rows = await sendRows(device, cut, after)
      device.send({ type: 'initial_done', ...cut, total_rows, tables_done: kindsDone(STAGES.length) })
    },
  }
}

/** Each stage is announced as soon as it is ready; the device loads them side by side and stores them in order. */
async function sendStages(device: StreamDevice, { stages }: Snapshot, stagesDone: number): Promise<void> {
  await Promise.all(
    stages.slice(stagesDone).map(async ready => {
      const stage = await ready
      device.send(stage)
      await device.confirms(stage.snap_wm)
    }),
  )
}

async function sendOneFile(device: StreamDevice, cut: Cut, after?: FrameMark): Promise<number> {
  const { database, place } = device
  const snap_wm = { phase: 'initial', ...cut, done: true }
  const frames = readFrames(database, place, cut, { after })
  const file = await packInTurn(async () => {
    // Nobody packs it for a device that has gone.
    await device.until(() => true)
    return storeFrames(database, place, cut, frames, snap_wm)
  })
  device.send({ type: 'initial_snapshot_download', ...file })
  await device.confirms(snap_wm)
  return file.total_rows
}

const sendFrames: typeof sendOneFile = (device, cut, after) =>
  takeTurn(presentAsker(), () => sendEachFrame(device, cut, after))

async function sendEachFrame(device: StreamDevice, cut: Cut, after?: FrameMark): Promise<number> {
  const { database, place } = device
  // It may have gone while it waited.
  await device.until(() => true)
  let total_rows = 0
  for await (const frame of readFrames(database, place, cut, { after })) {
    total_rows += frame.count
    const isStored = device.features.has('initial_brotli_http') && (await sendFrameFile(device, cut, frame))
    if (isStored) continue
    device.socket.sendText(frameMessage(frame, { epoch: cut.epoch }))
    await device.confirms(frame.snap_wm, MAX_SILENCE_MS)
  }
  return total_rows
}

/** False when the device could not load the file and wants the same rows over the socket. */
async function sendFrameFile(device: StreamDevice, cut: Cut, frame: Frame): Promise<boolean> {
  const { table, snap_wm, count } = frame
  const descriptor = { table, window: null, epoch: cut.epoch, snap_wm, checksum: sha256(frame.rows) }
  const content = Buffer.from(frameMessage(frame, descriptor))
  const file = await storeFile(device.database, device.place, [content], '1 hour')
  device.send({
    type: 'initial_batch_download',
    ...descriptor,
    ...file,
    content_sha256: sha256(content),
    batch_rows: count,
  })
  const stored = device.confirms(snap_wm, MAX_LOADING_MS).then(() => true)
  const refused = device.until(() => device.refusedFile === file.download_id).then(() => false)
  return Promise.race([stored, refused])
}
