import type { Kind } from '../../../common/records/kinds'
import { presentAsker } from '../../database/askers'
import { fairTurns } from '../../http/turns'
import type { Batch } from './batch'
import type { Portion, Position } from './changes'
import type { StreamDevice } from './device'
import type { Feed } from './feed'

const MAX_OPEN_BATCHES = 4
/** A device with a full queue stores nothing for a while. */
const MAX_SILENCE_MS = 10 * 60_000

/** When the shops open, all devices come back at once; their batches would fill the memory. Each founder's wait for his own. */
const takeTurn = fairTurns(8, 4)

/** Whoever loses his place in a business must not hear more of it. */
const PLACES: Kind[] = ['business_users', 'users', 'branches']
export const changesPlaces = ({ changes }: Portion) => changes.some(change => PLACES.includes(change.kind))

/** Brings the device from `start` to the present and keeps it there, until it goes. */
export async function sendChanges(
  device: StreamDevice,
  feed: Feed,
  start: Position,
  catchup_total: number,
): Promise<void> {
  const { database, socket, place } = device
  const isReady = () => device.until(() => device.openBatches < MAX_OPEN_BATCHES, MAX_SILENCE_MS)
  const send = async (batch: Batch) => {
    const text = await batch.textFor(database, device.features.has('changes_brotli_http_v1'))
    device.openBatches += 1
    socket.sendText(text)
  }

  let position = start
  let catchup_sent = 0
  for (let isUpToDate = false; !isUpToDate; ) {
    await isReady()
    await takeTurn(presentAsker(), async () => {
      // It may have gone while it waited.
      await device.until(() => true)
      const progress = { catchup_sent, catchup_total }
      const { batch, end } = await feed.readMissed(place, position, device.batchSize, progress)
      position = end
      catchup_sent += batch.count
      // An empty batch ends the way to the present; it is the first live one.
      isUpToDate = batch.count === 0
      await send(batch)
    })
  }

  for (;;) {
    await isReady()
    await device.until(() => feed.hasMore(place.businessId, position))
    const portion = await feed.read(place.businessId, position)
    position = portion.end
    if (changesPlaces(portion)) {
      const session = await socket.currentSession()
      if (!session) return
      if (session.branchId !== place.branchId) return socket.close('You work in another branch now')
    }
    await portion.inTurn(async () => {
      // It may have gone while it waited.
      await device.until(() => true)
      const batch = portion.batchFor(place.branchId)
      if (batch.count > 0) await send(batch)
    })
  }
}
