import { setImmediate as othersTurn } from 'node:timers/promises'
import { generateRequestDetails } from 'web-push'
import {
  completePreferences,
  type NotificationCategory,
  type NotificationPreferences,
} from '../../common/notifications/preferences'
import { findFounder } from '../accounts/people'
import { askFor, workerOf } from '../database/askers'
import { type Database, oneOf, prepared, type Queries } from '../database/database'
import { limitOpenOfEach } from '../http/addressLimit'
import { fetchPublic } from '../http/fetchPublic'
import type { Ground } from '../http/ground'
import { turns } from '../http/turns'
import { keepForApp } from './appAlerts'
import { readPushKeys } from './keys'
import { shortened } from './shortened'

export interface Notice {
  title: string
  body: string
  notification_type?: NotificationCategory
  /** Under the application's folder. */
  url?: string
  timestamp?: number
}

/** Of a browser, or without keys of the Android app. */
export interface Subscription {
  endpoint: string
  p256dh: string | null
  auth: string | null
}

export type Recipient = Subscription & {
  preferences: Partial<NotificationPreferences> | null
  person_id: number
  /** Who answers for that person. */
  founder: number
}

/** What is older than this is no news, for us and for the push service that holds it for a device. */
export const NEWS_FOR_MS = 24 * 3_600_000

/** Subscriptions whose device is still signed in. */
export const LIVE_SUBSCRIPTIONS = `push_subscriptions subscription
  join people on people.id = subscription.person_id and people.is_active
  join sessions on sessions.id = subscription.session_id and ended_at is null and expires_at > now()`

/** Of owners and administrators, to whom every branch is open. */
const IS_MANAGER = `member.deleted_at is null and (member.data->>'is_active')::boolean
  and member.data->>'role' in ('owner', 'admin')`

/** Joins the subscriptions with the businesses that their person owns or administers. */
export const OF_MANAGERS = `join business_users member
  on (member.data->>'user_id')::bigint = subscription.person_id and ${IS_MANAGER}`

/** Without the device that did it, where one is named by its session. */
export async function listRecipients(
  queries: Queries,
  businessId: number,
  sessionId: number | null = null,
): Promise<Recipient[]> {
  const managers = await queries.query<{ person_id: number; role: string }>(
    prepared(`select (data->>'user_id')::bigint as person_id, data->>'role' as role from business_users member
      where business_id = $1 and ${IS_MANAGER}`),
    [businessId],
  )
  const owners = managers.filter(({ role }) => role === 'owner')
  // The owner comes first, and then everybody's newest device: admins with hundreds of them silence nobody.
  return queries.query<Recipient>(
    prepared(`select endpoint, p256dh, auth, chosen.preferences, people.id as person_id,
            coalesce(people.founder_id, people.first_id, people.id) as founder from ${LIVE_SUBSCRIPTIONS}
       left join notification_preferences chosen on chosen.person_id = subscription.person_id
      where subscription.person_id ${oneOf('$1', 'bigint')} and subscription.session_id is distinct from $2
      order by subscription.person_id ${oneOf('$3', 'bigint')} desc,
               row_number() over (partition by subscription.person_id order by subscription.session_id desc)
      limit ${MOST_TOLD}`),
    [managers.map(manager => manager.person_id), sessionId, owners.map(owner => owner.person_id)],
  )
}

/**
 * What owners are to hear is looked up in the turns of their own shop. In those of whoever has done it, his slow questions about a
 * shop of his own would put it off by hours.
 */
export async function forOwners<Result>(
  database: Database,
  businessId: number,
  lookUp: () => Promise<Result>,
): Promise<Result> {
  const shop = `notices of business ${businessId}`
  const founder = await askFor([shop], () => findFounder(database, businessId), {})
  return askFor([shop, `founder ${founder}`], lookUp, {})
}

/** Far more than owners and admins have. */
const MOST_TOLD = 200

/** Each message is sealed for its device. All others are heard after each. */
const sealInTurn = turns(1)

/** What waits for each device, by its address. */
const waiting = new Map<string, Notice[]>()
export const MOST_WAITING = 200
export const MORE: Notice = {
  title: 'Much more has happened',
  body: 'Too much came at once to tell all of it here. Please look through the lists of today.',
  url: '?page=reports',
}
const MOST_FAILURES = 3
/** A person has 50 devices. Each new one takes the place of another, for which something may still wait. */
export const MOST_QUEUES = 100
const takePlace = limitOpenOfEach(MOST_QUEUES)
/** The founder himself needs none of them: whatever his staff have there, he is told. */
const takePlaceOfStaff = limitOpenOfEach(10 * MOST_QUEUES)

/** Gives the function that frees it, or null. */
function takeQueue({ person_id, founder }: Recipient): (() => void) | null {
  const leave = takePlace(String(person_id))
  if (!leave || person_id === founder) return leave
  const leaveStaff = takePlaceOfStaff(String(founder))
  if (!leaveStaff) leave()
  return (
    leaveStaff &&
    (() => {
      leave()
      leaveStaff()
    })
  )
}

/** By itself: a function within others would keep all that they know until the last device has heard. */
export const noteFault = (error: unknown) => console.error('notifications', error)

/**
 * Each device gets what its person wants, in order. One that does not answer holds up no other, nor does whoever waits for it
 * keep the list of all: what comes next may have filled its queue again before that is empty. So only the first waits for it.
 */
export function tellRecipients(ground: Ground, recipients: Recipient[], notices: Notice[]): Promise<unknown> {
  return Promise.all(
    recipients.flatMap(recipient => {
      const wanted = completePreferences(recipient.preferences)
      const news = notices.filter(one => !one.notification_type || wanted[one.notification_type])
      return tellInTurn(ground, recipient, news) ?? []
    }),
  )
}

/** All devices wait with the same one. */
const short = new WeakMap<Notice, Notice>([[MORE, MORE]])
function inShort(notice: Notice): Notice {
  const known = short.get(notice) ?? shortened(notice)
  short.set(notice, known)
  return known
}

/**
 * Its own devices wait for each other. In the turns of whoever has done it, a cashier with slow devices would have his employer
 * hear of nothing for hours.
 */
const inTurnOf = ({ person_id, founder }: Recipient, tell: () => Promise<void>) =>
  askFor([`notices of ${workerOf([`person ${person_id}`, `founder ${founder}`])}`], tell, {})

/** Nothing where others wait for that device already, or too many devices wait. */
function tellInTurn(ground: Ground, recipient: Recipient, news: Notice[]): Promise<void> | undefined {
  const { endpoint } = recipient
  const known = waiting.get(endpoint)
  const notices = known ?? []
  const room = Math.max(0, MOST_WAITING - notices.length)
  // Some have the whole of a text that fills pages.
  notices.push(...news.slice(0, room).map(inShort))
  if (news.length > room && notices.at(-1) !== MORE) notices.push(MORE)
  if (known || news.length === 0) return undefined

  const leave = takeQueue(recipient)
  if (!leave) return undefined
  waiting.set(endpoint, notices)
  return inTurnOf(recipient, () => tellAll(ground, recipient, notices)).finally(leave)
}

async function tellAll(ground: Ground, recipient: Recipient, notices: Notice[]): Promise<void> {
  let failures = 0
  for (let next = notices.shift(); next && failures < MOST_FAILURES; next = notices.shift())
    failures = (await deliver(ground, recipient, next)) ? 0 : failures + 1
  waiting.delete(recipient.endpoint)
}

/** True when the push service took it, or the Android app will find it. */
export async function deliver(ground: Ground, to: Subscription, notice: Notice): Promise<boolean> {
  const { endpoint, p256dh, auth } = to
  const { platformOwnerEmail } = ground.config
  const payload = { timestamp: Date.now(), ...shortened(notice) }
  try {
    if (!p256dh || !auth) return await keepForApp(ground.database, endpoint, payload)
    const vapidDetails = {
      subject: `mailto:${platformOwnerEmail || 'nobody@example.org'}`,
      ...(await readPushKeys(ground)),
    }
    const { headers, body } = await sealInTurn(async () => {
      await othersTurn()
      return generateRequestDetails({ endpoint, keys: { p256dh, auth } }, JSON.stringify(payload), {
        TTL: NEWS_FOR_MS / 1000,
        urgency: 'high',
        vapidDetails,
      })
    })
    const { status } = await (ground.fetchPublic ?? fetchPublic)(endpoint, { method: 'POST', headers, body })
    if (status === 404 || status === 410)
      await ground.database.query('delete from push_subscriptions where endpoint = $1', [endpoint])
    else if (status >= 300) warn(`${new URL(endpoint).host} refused a push message with ${status}`)
    return status < 300
  } catch (error) {
    // The rest of the address is the device's secret.
    warn(`No push message for ${new URL(endpoint).host}: ${error instanceof Error ? error.message : error}`)
    return false
  }
}

const WARN_EVERY_MS = 1000
let warnedAt = 0

/** Anybody may name addresses that take nothing, and nothing cuts the server's output while it runs. */
function warn(text: string): void {
  if (Date.now() - warnedAt < WARN_EVERY_MS) return
  warnedAt = Date.now()
  console.warn(text)
}
