/*
 * Answers what a device says over its stream. A hello comes first and decides the way: goOn for a
 * device that has its data, startAnew for one that needs a download, and both end in follow, which
 * sends the changes. Several other handlers only note something on the StreamDevice and wake or
 * confirm it, which lets a download waiting in until or confirms go on.
 */
import { z } from 'zod'
import { deviceIdField } from '../../accounts/devices'
import { texts } from '../../http/longLists'
import { countChanges, findPosition, type Position } from './changes'
import type { MessageHandlers, StreamDevice } from './device'
import type { Feed } from './feed'
import { prepareDownload } from './firstDownload'
import type { Relays } from './relay'
import { sendChanges } from './sendChanges'
import type { Snapshots } from './snapshots'

/** Some ask for four times as many, which brings them nothing and costs memory here. */
const MAX_BATCH_SIZE = 2500
/**
 * The fallback stands before the cap, so a missing size, 0 or a word becomes 2500, '500' becomes
 * 500 and 10000 is cut to 2500.
 */
const batchSize = z.coerce
  .number()
  .int()
  .min(1)
  .catch(MAX_BATCH_SIZE)
  .transform(size => Math.min(size, MAX_BATCH_SIZE))
/** What it may be able to do, and the server makes a difference by. */
const FEATURES = [
  'changes_brotli_http_v1',
  'initial_brotli_staged_v1',
  'initial_brotli_snapshot',
  'initial_brotli_http',
] as const
/**
 * Fields with a catch fall back to a default, so one odd value there does not spoil the greeting;
 * a wrong since or branch_id still rejects it. Unknown features are dropped, and last_ack_wm is
 * checked only in prepareDownload.
 */
const helloMessage = z.object({
  client_device_id: deviceIdField.min(1).nullish(),
  initial_done: z.boolean().catch(false),
  last_ack_wm: z.unknown().optional(),
  since: z.string().nullish(),
  next_cursor_id: z.coerce.number().int().min(0).catch(0),
  epoch: z.coerce.number().int().min(0).catch(0),
  batch_size: batchSize,
  branch_id: z.coerce.number().int().nullish(),
  features: texts.transform(all => FEATURES.filter(one => all.includes(one))).catch([]),
})
const fileId = z.string().max(100).catch('')
type Hello = z.infer<typeof helloMessage>

/** The answers to the messages of the stream itself. */
export function streamMessages(feed: Feed, snapshots: Snapshots, relays: Relays): MessageHandlers {
  async function follow(device: StreamDevice, position: Position | null, total?: number): Promise<void> {
    if (!position) return device.send({ type: 'resync_required', reason: 'position_expired' })
    const { database, place } = device
    // goOn hands over the count that it has already announced; after a download nobody has counted
    // yet, so it is done here.
    await sendChanges(device, feed, position, total ?? (await countChanges(database, place, position.no)))
  }

  async function goOn(device: StreamDevice, { since, next_cursor_id, epoch }: Hello): Promise<void> {
    const { database, place } = device
    const position = await findPosition(database, place.businessId, since, next_cursor_id)
    const catchup_total = position ? await countChanges(database, place, position.no) : 0
    // Without a position no session_ready goes out; follow then answers with resync_required
    // instead.
    if (position) device.send({ ...sessionReady(device), epoch, catchup_total })
    device.begin(() => follow(device, position, catchup_total))
  }

  async function startAnew(device: StreamDevice, { epoch, last_ack_wm }: Hello): Promise<void> {
    const download = await prepareDownload(device, snapshots, epoch, last_ack_wm)
    const { changes_wm0 } = download
    device.send({ ...sessionReady(device), epoch: download.epoch, changes_wm0 })
    device.begin(async () => {
      // The device hears the epoch and watermark first, and rows wait until it sends
      // start_initial.
      await device.until(() => device.wantsDownload)
      await download.send()
      // Following starts at the watermark of the download and not at its end, so changes made
      // while it ran are sent too.
      await follow(device, await findPosition(device.database, device.place.businessId, changes_wm0, 0))
    })
  }

  return {
    async hello(device, message) {
      if (device.hasGreeted) return
      // Set before the first await, so a second hello that arrives meanwhile is ignored.
      device.hasGreeted = true
      const hello = helloMessage.parse(message)
      if (hello.client_device_id && !(await device.socket.identify(hello.client_device_id))) return
      device.features = new Set(hello.features)
      device.batchSize = hello.batch_size
      // The device changes its branch and comes back.
      if (hello.branch_id && hello.branch_id !== device.place.branchId)
        return device.send(sessionReady(device, { mismatch: true }))
      await (hello.initial_done ? goOn(device, hello) : startAnew(device, hello))
    },
    async start_initial(device) {
      device.wantsDownload = true
      device.wake()
    },
    async initial_download_fallback(device, { download_id }) {
      // sendFrameFile compares this id with that of its file and, if they match, sends the same
      // rows over the socket.
      device.refusedFile = fileId.parse(download_id)
      device.wake()
    },
    async set_batch_size(device, { batch_size }) {
      device.batchSize = batchSize.parse(batch_size)
    },
    async ack(device, { wm }) {
      device.confirmed(wm)
    },
    /** The device has stored a batch of changes and will apply it by itself. */
    async changes_received(device, { wm }) {
      device.confirmed(wm)
    },
    async relay_change(device, message) {
      await relays.send(device, message)
    },
    async ping(device) {
      device.send({ type: 'pong' })
    },
    /** The socket goes on under the session that it began with, and ends with that one. */
    async reauth(device) {
      device.send({ type: 'reauth_ok' })
    },
  }
}

/**
 * Callers spread this and add their own epoch and counts. A device without a branch gets
 * branch_scoped false and branch_id null.
 */
function sessionReady(device: StreamDevice, { mismatch = false } = {}) {
  const { branchId } = device.place
  return {
    type: 'session_ready',
    features: ['integrity', 'integrity_v2', 'changes_durable_queue_v1'],
    integrity: true,
    relay_enabled: true,
    scope: { branch_scoped: branchId !== null, mismatch, branch_id: branchId },
    batch_size: device.batchSize,
    session_id: device.id,
  }
}
