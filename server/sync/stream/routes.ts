import type { FastifyInstance } from 'fastify'
import { acceptDevices, type Conversation, type DeviceSocket } from '../../accounts/deviceSockets'
import { limitPerMinute } from '../../http/addressLimit'
import type { Ground } from '../../http/ground'
import { integrityMessages } from '../integrity/messages'
import { type MessageHandlers, StreamDevice } from './device'
import { Feed } from './feed'
import { fileRoutes } from './files'
import { streamMessages } from './messages'
import { Relays } from './relay'
import { Snapshots } from './snapshots'

/**
 * Devices send the digests of what they hold at once to have it compared, 85 bytes a row: of 100,000 products and a week
 * with 3,000 bills a day. All tills wait while a message is read.
 */
const MAX_MESSAGE_BYTES = 32_000_000

/** Of one person in a minute: a hundred large labels, as pictures. Whom they reach can't work while he reads them. */
const PRINTED_LETTERS = 30_000_000

/** The socket over which a device gets its data first and then every change, and the files that go with it. */
export async function streamRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground
  await app.register(fileRoutes, ground)

  const devices = new Set<StreamDevice>()
  const feed = new Feed(database)
  const relays = new Relays(database, devices, limitPerMinute(app, PRINTED_LETTERS))
  app.addHook('onClose', async () => {
    feed.close()
    relays.close()
  })
  await feed.open()
  await relays.open()

  /** All messages that devices send. Whoever has others to answer adds his own table here. */
  const handlers: MessageHandlers = {
    ...streamMessages(feed, new Snapshots(database), relays),
    ...integrityMessages(),
  }
  const serve = (socket: DeviceSocket): Conversation => {
    const { businessId, branchId } = socket.place
    if (businessId === null)
      return {
        async opened() {
          socket.close('There is no business yet')
        },
        async received() {},
      }

    const device = new StreamDevice(database, socket, { businessId, branchId })
    return {
      async opened() {
        devices.add(device)
        feed.join(device)
      },
      async received(message) {
        if (Object.hasOwn(handlers, message.type)) await handlers[message.type]?.(device, message)
      },
      async closed() {
        devices.delete(device)
        feed.leave(device)
        device.gone()
      },
    }
  }
  await acceptDevices(app, ground, '/api/v3/sync/ws', serve, { maxMessageBytes: MAX_MESSAGE_BYTES })
}
