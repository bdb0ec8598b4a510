/*
 * Serves the notification requests of signed-in people: their devices, their preferences, test
 * messages and notices from the till. Browsers and the Android app end up as rows of one table,
 * told apart by endpoint, and both are written through the same upsert, which also caps the
 * devices of a person. A handler takes the person from the session and not from the request, so
 * that rows are read and removed for that person alone. Test messages wait for the devices to
 * answer, while till notices go out after the reply.
 */
import type { FastifyInstance } from 'fastify'
import { z } from 'zod'
import { formatRupeesCompact, TOO_LARGE_RUPEES } from '../../common/money'
import {
  completePreferences,
  NOTIFICATION_CATEGORIES,
  type NotificationPreferences,
} from '../../common/notifications/preferences'
import { requireSession } from '../accounts/gate'
import { requireMember } from '../accounts/rights'
import type { Session } from '../accounts/sessions'
import { answererOf, limitOpenOfEach, limitPerMinute } from '../http/addressLimit'
import { isPublicAddress } from '../http/fetchPublic'
import type { Ground } from '../http/ground'
import { Refusal } from '../http/refusal'
import { findRecord } from '../records/read'
import { readAppAlerts } from './appAlerts'
import { deliver, LIVE_SUBSCRIPTIONS, listRecipients, type Subscription, tellRecipients } from './deliver'
import { readPushKeys } from './keys'
import { toNotice } from './notices'

const PATH = '/api/v1/notifications'
const MOST_DEVICES = 50
const POS_EVENTS_PER_MINUTE = 60
/** Of one founder. Each waits for up to 50 devices, which may answer late. */
const MOST_TESTS = 5
const error = 'This browser gave a push subscription that cannot be used.'

/**
 * Judges a key by its decoded length, since Node does not throw on bad base64url text. Unpadded,
 * 65 bytes are 87 characters and 16 bytes are 22.
 */
const key = (bytes: number) =>
  z.string({ error }).refine(text => Buffer.from(text, 'base64url').length === bytes, error)
/**
 * The server itself sends to the endpoint, hence the check for a public address. The old endpoint
 * is only compared in a delete, so its length is all that is checked.
 */
const subscriptionForm = z.object({
  endpoint: z.string({ error }).max(2000, error).refine(isPublicAddress, error),
  keys: z.object({ p256dh: key(65), auth: key(16) }, { error }),
  oldEndpoint: z.string().max(2000).nullish(),
})
/**
 * Read from the body when alerts are fetched and from the query when the device is removed. The
 * latter needs no list, which then becomes empty.
 */
const appForm = z.object({
  device_id: z.string().min(1).max(200),
  shown: z.array(z.number().int()).max(1000).default([]),
})
/**
 * Zod drops names that are no category, so they are never stored, and a category left out stays
 * out of the saved JSON.
 */
const preferencesForm = z.object(
  Object.fromEntries(NOTIFICATION_CATEGORIES.map(name => [name, z.boolean().optional()])),
)
const posEventForm = z.object({
  event_type: z.enum(['charge', 'quick_item']),
  name: z.string().trim().min(1),
  amount: z.number().positive().max(TOO_LARGE_RUPEES),
  branch_id: z.number().int().positive().optional(),
})

const TOO_MANY = 'Too many notices at once. Please wait a minute.'

type Chosen = { preferences: Partial<NotificationPreferences> }
const toAnswer = (row?: Chosen) => ({ preferences: completePreferences(row?.preferences) })

/** Everybody keeps his own devices and choices. What happens in a shop goes to its owners and admins only. */
export async function notificationRoutes(app: FastifyInstance, ground: Ground): Promise<void> {
  const { database } = ground
  const mayTell = limitPerMinute(app, POS_EVENTS_PER_MINUTE)
  const beginTest = limitOpenOfEach(MOST_TESTS)
  const logFault = (fault: unknown) => console.error('notifications', fault)

  const devicesOf = (personId: number) =>
    database.query<Subscription>(
      `select endpoint, p256dh, auth from ${LIVE_SUBSCRIPTIONS} where subscription.person_id = $1`,
      [personId],
    )
  // The person is part of the condition, so naming somebody else's endpoint deletes nothing.
  const forget = (personId: number, endpoint: string) =>
    database.query('delete from push_subscriptions where person_id = $1 and endpoint = $2', [
      personId,
      endpoint,
    ])

  app.get(`${PATH}/vapid-public-key`, { config: { public: true } }, async () => ({
    publicKey: (await readPushKeys(ground)).publicKey,
  }))

  /** The device belongs to whoever signed in there last. */
  async function keep({ id, person }: Session, { endpoint, p256dh, auth }: Subscription): Promise<void> {
    // One endpoint has one row, which moves to the person who signs in. The last condition spares
    // a write when nothing changed: app devices have null keys, and comparing null is never true,
    // so for them only another session causes an update.
    await database.query(
      `insert into push_subscriptions (endpoint, person_id, session_id, p256dh, auth) values ($1, $2, $3, $4, $5)
       on conflict (endpoint) do update set person_id = $2, session_id = $3, p256dh = $4, auth = $5
        where push_subscriptions.session_id <> $3 or push_subscriptions.p256dh <> $4`,
      [endpoint, person.id, id, p256dh, auth],
    )
    // The endpoint just kept is left out of the count and cannot be removed here. Of the others,
    // the 49 with the highest session ids stay, which makes 50 in all; with 50 others, one goes.
    await database.query(
      `delete from push_subscriptions where endpoint in (
         select endpoint from push_subscriptions where person_id = $1 and endpoint <> $2
          order by session_id desc offset $3)`,
      [person.id, endpoint, MOST_DEVICES - 1],
    )
  }

  app.post(`${PATH}/subscribe`, async request => {
    const session = requireSession(request)
    const { endpoint, keys, oldEndpoint } = subscriptionForm.parse(request.body)
    if (oldEndpoint) await forget(session.person.id, oldEndpoint)
    await keep(session, { endpoint, ...keys })
    return { success: true }
  })

  /** The Android app on a phone that several people use has a subscription for each of them. */
  const appEndpoint = (personId: number, deviceId: string) => `app:${personId}:${deviceId}`

  app.post(`${PATH}/app-alerts`, async request => {
    const session = requireSession(request)
    const { device_id, shown } = appForm.parse(request.body)
    const endpoint = appEndpoint(session.person.id, device_id)
    // Registers the phone on each fetch, before its alerts are read by the same endpoint.
    await keep(session, { endpoint, p256dh: null, auth: null })
    return { alerts: await readAppAlerts(database, endpoint, shown) }
  })

  app.delete(`${PATH}/app-alerts`, async request => {
    const { person } = requireSession(request)
    await forget(person.id, appEndpoint(person.id, appForm.parse(request.query).device_id))
    return { ok: true }
  })

  app.post(`${PATH}/unsubscribe`, async request => {
    const { endpoint } = z.object({ endpoint: z.string() }).parse(request.query)
    await forget(requireSession(request).person.id, endpoint)
    return { ok: true }
  })

  app.get(`${PATH}/subscription-status`, async request => {
    const endpoints = (await devicesOf(requireSession(request).person.id)).map(({ endpoint }) => endpoint)
    return { has_any_subscription: endpoints.length > 0, endpoints }
  })

  app.post(`${PATH}/send`, async request => {
    const notice = z.object({ title: z.string(), body: z.string() }).parse(request.body)
    const { person } = requireSession(request)
    // Each goes to all of somebody's devices, and one that fails is noted.
    if (!mayTell(`tests of ${answererOf(person)}`)) throw new Refusal(429, TOO_MANY)
    // Devices are looked up before a place among the open tests is taken, so the refusal for
    // having none leaves no place occupied.
    const devices = await devicesOf(person.id)
    if (devices.length === 0) throw new Refusal(409, 'None of your devices has push notifications enabled.')
    const endTest = beginTest(String(answererOf(person)))
    if (!endTest) throw new Refusal(429, TOO_MANY)
    // The place is given back even if a delivery rejects; otherwise it would stay taken.
    const told = await Promise.all(devices.map(device => deliver(ground, device, notice))).finally(endTest)
    // One device that took the message is enough: with three devices and two failures the answer
    // is 1, and only zero becomes an error.
    const sent = told.filter(Boolean).length
    if (sent === 0) throw new Refusal(502, 'The push service did not take the message. Please try again.')
    return { sent }
  })

  app.get(`${PATH}/preferences`, async request => {
    const [row] = await database.query<Chosen>(
      'select preferences from notification_preferences where person_id = $1',
      [requireSession(request).person.id],
    )
    return toAnswer(row)
  })

  app.put(`${PATH}/preferences`, async request => {
    // Merges within one statement, so two devices that change different categories at once do not
    // undo each other. Stored {a: true, b: false} with a sent {b: true} becomes {a: true, b:
    // true}.
    const [row] = await database.query<Chosen>(
      `insert into notification_preferences as stored (person_id, preferences) values ($1, $2)
       on conflict (person_id) do update set preferences = stored.preferences || excluded.preferences
       returning preferences`,
      [requireSession(request).person.id, JSON.stringify(preferencesForm.parse(request.body))],
    )
    return toAnswer(row)
  })

  app.post(`${PATH}/pos-event`, async request => {
    const session = requireSession(request)
    // Shares its limiter with the test messages, whose keys begin with other words, so the two are
    // counted apart.
    if (!mayTell(String(session.person.id))) throw new Refusal(429, TOO_MANY)
    const { event_type, name, amount, branch_id = session.branchId } = posEventForm.parse(request.body)
    const { businessId } = session
    // The branch is looked up under the business of the session. A session without a business, or
    // no branch at all, ends in the same refusal as a branch that is not found.
    const branch = businessId && branch_id && (await findRecord(database, 'branches', businessId, branch_id))
    if (!branch) throw new Refusal(403, 'You do not have access to this branch.')
    await requireMember(database, session, branch.business_id, branch.id)
    const by = session.person.full_name || session.person.username
    const parts = [name, formatRupeesCompact(amount), `by ${by}`]
    const notice = toNotice(
      event_type === 'charge'
        ? ['charges', 'Charge added', 'reports', parts]
        : ['quick_items', 'Quick item', 'reports', parts],
      branch.branch_name,
    )
    // Recipients are awaited, so a failure to list them fails the request. The sending is not, so
    // the till need not wait for push services; its rejection must be caught here, as nothing else
    // would handle it.
    tellRecipients(ground, await listRecipients(database, branch.business_id, session.id), [notice]).catch(
      logFault,
    )
    return { ok: true }
  })
}
