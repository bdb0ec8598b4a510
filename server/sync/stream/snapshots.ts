import type { Message } from '../../accounts/deviceSockets'
import { presentAsker } from '../../database/askers'
import type { Database } from '../../database/database'
import { fairTurns } from '../../http/turns'
import { writeRecords } from '../../records/write'
import { sha256 } from './batch'
import { newestPosition, type Place } from './changes'
import { storeFile } from './files'
import { type Cut, cutAt, type Frame, kindsDone, readFrames, STAGES } from './snapshotFrames'

/** Devices that start within this time share one snapshot; the changes bring them to the present anyway. */
const SHARED_FOR_MS = 10 * 60_000
/** A new shop fills its catalogue in these minutes, and the next till wants to sell from it after the first stage. */
const MAX_CHANGES_SINCE = 1_000
/** After a restored backup every branch of every business needs one. */
const takeTurn = fairTurns(4)

/** The data of a branch is read and packed for one device after the other, of all businesses that one founder has. */
export const packInTurn = <Result>(work: () => Promise<Result>): Promise<Result> =>
  takeTurn(presentAsker(), work)

/** The message `initial_stage_download`. */
export interface Stage extends Message {
  stage: number
  snap_wm: object
}

export interface Snapshot extends Cut {
  /** The last change before it. */
  no: number
  /** In their order; each resolves when its file is ready. */
  stages: Promise<Stage>[]
}

/** The first downloads of whole branches. */
export class Snapshots {
  private readonly latest = new Map<string, Promise<Snapshot>>()

  constructor(private readonly database: Database) {}

  /**
   * Made once for all devices that ask at about the same time. Never older than the `epoch` of a device, which keeps
   * the newer of two rows.
   */
  async take(place: Place, epoch: number, askedAt = Date.now()): Promise<Snapshot> {
    const key = `${place.businessId}:${place.branchId}`
    const known = this.latest.get(key)
    if (known) {
      const snapshot = await known
      const newest = await newestPosition(this.database, place.businessId)
      // No device has rows of the future, whatever it says.
      const isNewer = snapshot.epoch >= Math.min(epoch, askedAt)
      if (isNewer && newest.no - snapshot.no <= MAX_CHANGES_SINCE) return snapshot
      // Whoever asks meanwhile shares the next one.
      await Promise.allSettled(snapshot.stages)
      if (this.latest.get(key) !== known) return this.take(place, epoch, askedAt)
    }

    const snapshot = this.build(place)
    this.latest.set(key, snapshot)
    const forget = () => {
      if (this.latest.get(key) === snapshot) this.latest.delete(key)
    }
    snapshot
      .then(({ stages }) => Promise.all(stages))
      .then(() => setTimeout(forget, SHARED_FOR_MS).unref(), forget)
    return snapshot
  }

  /** The snapshot of this epoch, for a device that has some of its stages. */
  async find(place: Place, epoch: number): Promise<Snapshot | null> {
    const latest = await this.latest.get(`${place.businessId}:${place.branchId}`)
    if (latest?.epoch === epoch) return latest
    const rows = await this.database.query<{ announcement: string }>(
      `select announcement from snapshot_stages
        where business_id = $1 and branch_id is not distinct from $2 and epoch = $3
          and made_at > now() - interval '23 hours'
        order by stage`,
      [place.businessId, place.branchId, epoch],
    )
    if (rows.length < STAGES.length) return null
    const stages = rows.map(row => Promise.resolve<Stage>(JSON.parse(row.announcement)))
    return { ...cutAt(new Date(epoch)), no: 0, stages }
  }

  private async build(place: Place): Promise<Snapshot> {
    const cut = await takeCut(this.database, place)
    const { no } = await newestPosition(this.database, place.businessId)
    let last: Promise<unknown> = Promise.resolve()
    const stages = STAGES.map((_steps, index) => {
      const stage = last.then(() => packInTurn(() => this.buildStage(place, cut, index + 1)))
      last = stage
      return stage
    })
    // Whoever waits for a stage hears of its failure; perhaps nobody does any more.
    Promise.all(stages).catch(() => {})
    return { ...cut, no, stages }
  }

  private async buildStage(place: Place, cut: Cut, stage: number): Promise<Stage> {
    const snap_wm = { phase: 'initial', epoch: cut.epoch, staged: true, stage, changes_wm0: cut.changes_wm0 }
    const frames = readFrames(this.database, place, cut, { steps: STAGES[stage - 1] })
    const file = await storeFrames(this.database, place, cut, frames, snap_wm)
    const announcement = {
      type: 'initial_stage_download',
      stage,
      stages: STAGES.length,
      tables_done: kindsDone(stage),
      ...file,
    }
    await this.database.query(
      `with old as (delete from snapshot_stages where made_at < now() - interval '1 day')
       insert into snapshot_stages (business_id, branch_id, epoch, stage, announcement) values ($1, $2, $3, $4, $5)`,
      [place.businessId, place.branchId, cut.epoch, stage, JSON.stringify(announcement)],
    )
    return announcement
  }
}

/** A time of its own among the changes of the business. The business is free again before the first row is read. */
export function takeCut(database: Database, { businessId }: Place): Promise<Cut> {
  return writeRecords(database, businessId, async records => cutAt(records.time))
}

/** Writes frames into one file, each line with its digest, and gives what a device needs to check them. */
export async function storeFrames(
  database: Database,
  place: Place,
  { epoch }: Cut,
  frames: AsyncIterable<Frame>,
  snap_wm: object,
) {
  const frame_hashes: string[] = []
  let total_rows = 0
  const line = (record: string) => {
    const content = Buffer.from(record)
    const digest = sha256(content)
    frame_hashes.push(digest)
    const head = JSON.stringify({ sha256: digest, bytes: content.length })
    return Buffer.concat([Buffer.from(`${head}\n`), content, Buffer.from('\n')])
  }
  async function* lines() {
    for await (const frame of frames) {
      total_rows += frame.count
      yield line(frameMessage(frame, { epoch }))
    }
    const end = { type: 'initial_snapshot_end', frames: frame_hashes.length, total_rows, snap_wm }
    yield line(JSON.stringify(end))
  }
  const file = await storeFile(database, place, lines(), '1 day')
  return { ...file, frames: frame_hashes.length - 1, frame_hashes, total_rows, epoch, snap_wm }
}

/** The message `initial_batch` of a frame. */
export function frameMessage({ table, rows, snap_wm }: Frame, fields: object): string {
  return `{"rows":${rows},${JSON.stringify({ type: 'initial_batch', table, snap_wm, ...fields }).slice(1)}`
}
