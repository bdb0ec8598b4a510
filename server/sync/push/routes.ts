import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { toEpochMs } from '../../../common/time/time'
import { bindDevice } from '../../accounts/devices'
import { requireSession, SESSION_ENDED } from '../../accounts/gate'
import type { Session } from '../../accounts/sessions'
import { limitPerMinute } from '../../http/addressLimit'
import type { Ground } from '../../http/ground'
import { TOO_MUCH_AT_ONCE } from '../../http/jsonLimit'
import { Refusal } from '../../http/refusal'
import { logFault } from '../../logs/writeLog'
import { editProducts } from './bulkEdit'
import type { SentChange } from './changes'
import { lookUpCreates } from './lookUp'
import { answerOf } from './outcome'
import { applyChanges } from './push'

/** No person makes as many in a minute, and all tills wait while they are looked through. */
const CHANGES_PER_MINUTE = 100_000

/** A device sends some dozens at once, and what belongs together in one: all products of a large shop. */
const MOST_CHANGES = 50_000

/** What is no change at all is refused alone, as an empty one is. */
const asChanges = (sent: unknown[]) => sent.map(one => (isChange(one) ? one : {}))
const isChange = (sent: unknown): sent is SentChange =>
  typeof sent === 'object' && sent !== null && !Array.isArray(sent)
const pushBody = z.object({
  changes: z.array(z.unknown()).max(MOST_CHANGES, TOO_MUCH_AT_ONCE).transform(asChanges),
  origin_device_id: z.string().trim().max(200).nullish(),
  /** The device's clock, which may be hours off. */
  sent_at: z.string().nullish(),
})
const TAKES_CHANGES = { config: { mostParts: 1_000_000 } }
const bulkBody = pushBody.extend({ batch_id: z.string().trim().min(1).max(200) })

/** Changes that devices made on their own, often hours ago, and how they learn what became of them. */
export async function pushRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const maySend = limitPerMinute(app, CHANGES_PER_MINUTE)
  function requireFew({ person }: Session, sent: SentChange[]): void {
    if (!maySend(String(person.id), sent.length)) throw new Refusal(429, TOO_MUCH_AT_ONCE)
  }

  async function readSender(session: Session, { origin_device_id, sent_at }: z.infer<typeof pushBody>) {
    const deviceId = origin_device_id || session.deviceId
    // A block ends the sessions that are bound to its device, so only another device has to be looked at.
    const isNew = deviceId && deviceId !== session.deviceId
    if (isNew && (await bindDevice(ground.database, session, deviceId))) throw new Refusal(401, SESSION_ENDED)
    const sentAt = toEpochMs(sent_at)
    return { deviceId, clockAheadInMs: sentAt > 0 ? sentAt - Date.now() : 0 }
  }

  app.post('/api/v1/sync/push', TAKES_CHANGES, async request => {
    const body = pushBody.parse(request.body)
    const session = requireSession(request)
    requireFew(session, body.changes)
    const { deviceId, clockAheadInMs } = await readSender(session, body)
    const outcomes = await applyChanges(ground, session, body.changes, deviceId, clockAheadInMs)
    // Staff are told to ask support, who must then find it. The first stands for all of this push.
    const { fault } = outcomes.find(outcome => outcome.fault) ?? {}
    if (fault) await logFault(ground.database, request, fault)
    return answerOf(outcomes)
  })

  app.post('/api/v1/sync/push_ack_lookup', TAKES_CHANGES, async request => {
    const { items } = z.object({ items: z.array(z.unknown()).transform(asChanges) }).parse(request.body)
    const session = requireSession(request)
    requireFew(session, items)
    return lookUpCreates(ground.database, session, items)
  })

  app.post('/api/v1/products/bulk-edit', TAKES_CHANGES, async request => {
    const body = bulkBody.parse(request.body)
    const session = requireSession(request)
    const batch = { batchId: body.batch_id, ...(await readSender(session, body)) }
    return editProducts(ground.database, session, batch, body.changes)
  })
}
