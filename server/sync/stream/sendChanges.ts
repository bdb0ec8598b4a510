import type { Kind } from '../../../common/kinds'
import { Batch } from './batch'
import { type Position, readChanges } from './changes'
import type { StreamDevice } from './device'
import type { Feed } from './feed'

const MAX_OPEN_BATCHES = 4
/** A device with a full queue stores nothing for a while. */
const MAX_SILENCE_MS = 10 * 60_000

/** Whoever loses his place in a business must not hear more of it. */
const PLACES: Kind[] = ['business_users', 'users', 'branches']

/** Brings the device from `start` to the present and keeps it there, until it goes. */
export async function sendChanges(
  device: StreamDevice,
  feed: Feed,
  start: Position,
  catchup_total: number,
): Promise<void> {
  const { database, socket, place } = device
  const send = async (batch: Batch) => {
    const text = await batch.textFor(database, device.features.has('changes_brotli_http_v1'))
    await device.until(() => device.openBatches < MAX_OPEN_BATCHES, MAX_SILENCE_MS)
    device.openBatches += 1
    socket.sendText(text)
  }

  let position = start
  const progress = { catchup_sent: 0, catchup_total }
  for (let hasMore = true; hasMore; ) {
    const portion = await readChanges(database, place, position, device.batchSize)
    position = portion.end
    hasMore = portion.hasMore
    progress.catchup_sent += portion.changes.length
    if (portion.changes.length > 0) await send(new Batch(place, portion, { live: false, ...progress }))
  }
  // The first live batch, here an empty one, tells the device that it is up to date.
  const nothing = { start: position, changes: [], end: position, hasMore: false }
  await send(new Batch(place, nothing, { live: true, ...progress }))

  for (;;) {
    await device.until(() => feed.hasMore(place.businessId, position))
    const portion = await feed.read(place.businessId, position)
    position = portion.end
    if (portion.changes.some(change => PLACES.includes(change.kind))) {
      const session = await socket.currentSession()
      if (!session) return
      if (session.branchId !== place.branchId) return socket.close('You work in another branch now')
    }
    const batch = portion.batchFor(place.branchId)
    if (batch.count > 0) await send(batch)
  }
}
