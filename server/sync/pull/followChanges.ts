import { setTimeout as sleep } from 'node:timers/promises'
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { type DeviceSocket, isOpenTo, type Message } from '../../accounts/deviceSockets'
import type { Database } from '../../database/database'
import { changeRow } from '../stream/batch'
import { findPosition, isInBranch, type Portion, positionText, readChanges } from '../stream/changes'
import { StreamDevice } from '../stream/device'
import { Feed } from '../stream/feed'
import { changesPlaces } from '../stream/sendChanges'

const MAX_CHANGES = 1000
const LOOK_EVERY_MS = 1000
const requestMessage = z.object({ since: z.string().catch(''), cursor_id: z.number().int().min(0).catch(0) })

export interface ChangeFollowers {
  /**
   * The message `request_sync`: from now on this socket hears of every change after the position that it names. Resolves
   * with the first of them, and the next message has to wait for that.
   */
  follow(socket: DeviceSocket, message: Message): Promise<void>
  leave(socket: DeviceSocket): void
}

/** Changes over the realtime socket, for devices whose change stream is switched off. The others never ask for them. */
export async function changeFollowers(app: FastifyInstance, database: Database): Promise<ChangeFollowers> {
  const feed = new Feed(database)
  app.addHook('onClose', async () => feed.close())
  await feed.open()
  const devices = new Map<DeviceSocket, StreamDevice>()

  function leave(socket: DeviceSocket): void {
    const device = devices.get(socket)
    if (!device) return
    devices.delete(socket)
    feed.leave(device)
    device.gone()
  }

  async function follow(socket: DeviceSocket, message: Message): Promise<void> {
    leave(socket)
    const { businessId, branchId } = socket.place
    if (businessId === null) return
    const device = new StreamDevice(database, socket, { businessId, branchId })
    devices.set(socket, device)
    feed.join(device)
    const { since, cursor_id } = requestMessage.parse(message)
    const start = await findPosition(database, businessId, since, cursor_id)
    // Told no position, the device asks over HTTP, and hears there that it must load its data again.
    if (!start) return device.send({ type: 'sync_changes', changes: [] })
    const first = await readChanges(database, device.place, start, MAX_CHANGES)
    device.begin(() => tellChanges(device, feed, first, start.no))
  }

  return { follow, leave }
}

/** Each message names the number after which it begins, so that the device notices when it has missed one. */
async function tellChanges(
  device: StreamDevice,
  feed: Feed,
  portion: Portion,
  toldNo: number,
): Promise<void> {
  const { database, socket, place } = device
  for (let isAnswer = true; ; isAnswer = false) {
    if (socket.place.businessId !== place.businessId || socket.place.branchId !== place.branchId) return
    if (changesPlaces(portion)) {
      const session = await socket.currentSession()
      if (!session || !(await isOpenTo(database, session, place))) return
    }
    toldNo = tellPortion(device, portion, toldNo, isAnswer)
    const { end, hasMore } = portion
    // It may be megabytes, and the next change may come tomorrow.
    portion = { ...portion, changes: [] }
    await device.until(() => hasMore || feed.hasMore(place.businessId, end))
    // A device that has fallen asleep asks again. Nothing is read for it meanwhile.
    while (socket.isClogged) await device.until(() => true).then(() => sleep(LOOK_EVERY_MS))
    const shared = await feed.read(place.businessId, end)
    portion = await shared.inTurn(() => shared)
  }
}

/** Gives the number up to which the device has heard all. */
function tellPortion(device: StreamDevice, portion: Portion, toldNo: number, isAnswer: boolean): number {
  const { socket, place } = device
  const changes = portion.changes.filter(change => isInBranch(change, place.branchId))
  if (!isAnswer && changes.length === 0) return toldNo
  if (!socket.isClogged) socket.sendText(messageOf(device, { ...portion, changes }, toldNo))
  return portion.end.no
}

function messageOf({ place }: StreamDevice, { changes, end }: Portion, after: number): string {
  const rest = {
    type: 'sync_changes',
    business_id: place.businessId,
    branch_id: place.branchId,
    cursor_id: after,
    next_since: positionText(end.time),
    next_cursor_id: end.no,
  }
  return `{"changes":[${changes.map(change => changeRow(change, after))}],${JSON.stringify(rest).slice(1)}`
}
