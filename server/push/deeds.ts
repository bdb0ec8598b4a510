import { shopMoney } from '../../common/shop/messages'
import type { PlacedOrder } from '../../common/shop/orders'
import { firstText } from '../../common/text/cleanText'
import type { Person } from '../accounts/people'
import { findMemberById } from '../accounts/rights'
import type { Session } from '../accounts/sessions'
import type { Ground } from '../http/ground'
import { findPersonName } from '../records/effects/firstSum'
import type { Shop } from '../shopfront/shop'
import { forOwners, listRecipients, type Notice, noteFault, tellRecipients } from './deliver'

/** What somebody has done in the office to money or people that no record of a till tells. */
export interface Deed {
  title: string
  facts: string[]
  page: string
}

/** Owners know their own. */
export function announceDeed(
  ground: Ground,
  businessId: number,
  personId: number,
  title: string,
  deed: string[] | Promise<string[] | undefined>,
  page: string,
  sender?: string,
): void {
  const read = async () => {
    const facts = await deed
    return facts ? [{ title, facts, page }] : []
  }
  announceDeeds(ground, businessId, personId, read(), sender)
}

/** The same of a whole push, which may bring tens of thousands: each by itself would read all devices anew. */
export function announceDeeds(
  ground: Ground,
  businessId: number,
  personId: number,
  deeds: Deed[] | Promise<Deed[]>,
  sender?: string,
): void {
  const { database } = ground
  const tell = async (done: Deed[]) => {
    if ((await findMemberById(database, personId, businessId))?.role === 'owner') return
    const by = `by ${firstText(sender ?? (await findPersonName(database, personId)), 'somebody')}`
    const notices = done.map(({ title, facts, page }) => ({
      ...{ title, body: [...facts, by].join(' · ') },
      url: `?page=${page}`,
    }))
    return tellRecipients(ground, await listRecipients(database, businessId), notices)
  }
  // Whatever fails in reading them must find somebody who waits for it, or the server ends.
  const read = async () => {
    const done = await deeds
    return done.length > 0 ? forOwners(database, businessId, () => tell(done)) : undefined
  }
  read().catch(noteFault)
}

/** With a letter that looks alike, somebody passes for a colleague in all that owners read of him. */
export const renamed = (name = '', was = ''): Deed[] =>
  name === was ? [] : [{ title: 'Staff renamed', facts: [name, `was ${was}`], page: 'staff' }]

/** Looks how an account is called, and gives what tells its new name in every shop of that person. */
export async function noteName(ground: Ground, senderId: number, personId: number): Promise<() => void> {
  const { database } = ground
  const [was, sender] = await Promise.all([personId, senderId].map(id => findPersonName(database, id)))
  const tell = async () => {
    const name = await findPersonName(database, personId)
    const places = await database.query<{ business_id: number }>(
      `select business_id from business_users
        where (data->>'user_id')::bigint = $1 and deleted_at is null and (data->>'is_active')::boolean`,
      [personId],
    )
    // His own new name would say that a colleague has done it.
    for (const { business_id } of places)
      announceDeeds(ground, business_id, senderId, renamed(name, was), sender)
  }
  return () => void tell().catch(noteFault)
}

const SIGNS_IN_WITH = [
  ['username', 'username'],
  ['email', 'email'],
  ['phone', 'mobile number'],
] as const

/**
 * Gives what tells the owners what somebody signs in with now, after a session has changed it. A new password
 * signs their own devices out, so they are looked up before. What an owner gives his staff he knows.
 */
export async function noteSignIn(
  ground: Ground,
  businessId: number,
  { id, person }: Session,
  changedId: number,
  hasNewPassword: boolean,
): Promise<() => void> {
  const { database } = ground
  const isOwn = changedId === person.id
  const read = async () =>
    (await database.query<Person>('select * from people where id = $1', [changedId]))[0]
  const was = await read()
  const recipients = await listRecipients(database, businessId, id)
  const tell = async () => {
    const now = await read()
    if (!was || !now) return
    const news = hasNewPassword ? ['new password'] : []
    for (const [name, label] of SIGNS_IN_WITH)
      if (now[name] !== was[name]) news.push(`new ${label} ${now[name] ?? ''}`.trim())
    if (news.length === 0) return
    if (!isOwn && (await findMemberById(database, person.id, businessId))?.role === 'owner') return
    const by = !isOwn && `by ${firstText(await findPersonName(database, person.id))}`
    const body = [firstText(now.full_name, now.username), ...news, by].filter(Boolean).join(' · ')
    return tellRecipients(ground, recipients, [{ title: 'Sign-in changed', body, url: '?page=staff' }])
  }
  return () => void tell().catch(noteFault)
}

const ORDER_NEWS = {
  new: 'New online order',
  changed: 'Online order changed',
  cancelled: 'Online order cancelled',
  completed: 'Online order completed',
} as const

/**
 * Somebody has to confirm it, and a cancelled one takes its bill along. Whoever completes one may have been paid, which no
 * drawer shows. So all who get notifications hear of it.
 */
export function announceOrder(
  ground: Ground,
  { business_id, currency }: Pick<Shop, 'business_id' | 'currency'>,
  { order_number, total }: PlacedOrder,
  news: keyof typeof ORDER_NEWS,
  facts: string[] = [],
): void {
  const notice = {
    title: ORDER_NEWS[news],
    body: [`Order #${order_number}`, shopMoney(currency, total), ...facts].join(' · '),
    url: '?page=shopfront',
  }
  tellManagers(ground, business_id, notice)
}

/** Also what an owner has done himself: it may have been somebody at his till, and goes on when that is signed out. */
export function tellManagers(ground: Ground, businessId: number, notice: Notice): void {
  const tell = async () => tellRecipients(ground, await listRecipients(ground.database, businessId), [notice])
  forOwners(ground.database, businessId, tell).catch(noteFault)
}
