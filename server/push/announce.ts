import { groupBy } from '../../common/groupBy'
import { formatRupeesCompact, readCents } from '../../common/money'
import { isServerId, LONGEST_ID } from '../../common/records/ids'
import { KINDS, type Kind, type ShopRecord } from '../../common/records/kinds'
import { extractRegisterNumber } from '../../common/register/registers'
import { isRefundReceipt } from '../../common/sale/classification'
import { shopMoney } from '../../common/shop/messages'
import type { PlacedOrder } from '../../common/shop/orders'
import { getEmployeeDisplayName } from '../../common/staff/employees'
import { firstText, plainText } from '../../common/text/cleanText'
import { getBusinessTimeZone, toEpochMs } from '../../common/time/time'
import type { Person } from '../accounts/people'
import { findMemberById } from '../accounts/rights'
import type { Session } from '../accounts/sessions'
import { presentAsker } from '../database/askers'
import type { Database, Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { pauses } from '../http/pauses'
import { fairTurns } from '../http/turns'
import { knowsCloses } from '../records/effects/bookedByClose'
import { findDebtor } from '../records/effects/debtors'
import type { Fields } from '../records/effects/effects'
import { tokensOn } from '../records/effects/exchangeTokens'
import { findPersonName } from '../records/effects/firstSum'
import { isUnpaidOrder, UNPAID_ORDER } from '../records/effects/intoDrawers'
import { isListed } from '../records/effects/listed'
import { resolveReferences } from '../records/localIds'
import { findRecord, listRecords, type RecordRow, toRecord } from '../records/read'
import type { Shop } from '../shopfront/shop'
import { changesPay, payNotices } from './attendance'
import { listRecipients, MORE, NEWS_FOR_MS, type Notice, type Recipient, tellRecipients } from './deliver'
import type { Names } from './moneyRecords'
import {
  cashierOf,
  type Happening,
  isToldLate,
  kindOf,
  mayBeNews,
  noticesOf,
  wordsOfGivenBack,
} from './notices'
import { LONGEST_BODY } from './shortened'
import { hold, letGo } from './untold'

const isLate = ({ at }: Happening) => Date.now() - toEpochMs(at) >= NEWS_FOR_MS
const isNews = (one: Happening) => mayBeNews(one) && (!isLate(one) || isToldLate(one))
const isToTell = (one: Happening) => changesPay(one) || isNews(one)
const isGone = ({ record, before }: Happening) => Boolean(before && !before.deleted_at && record.deleted_at)

/** What `announce` may need later of what has just been stored. */
export const keepToTell = (happenings: readonly Happening[]): Happening[] =>
  hold(happenings.filter(one => isToTell(one) || isGone(one) || (one.kind === 'employees' && one.before)))

/**
 * Called after the commit with what was really written by somebody's session, so never for a change that came again. No
 * till waits for it.
 */
export function announce(
  ground: Ground,
  businessId: number,
  senderId: number,
  happenings: Happening[],
): void {
  for (const one of happenings) {
    const { kind, record, before } = one
    if (kind === 'employees' && before) {
      const [name, was] = [record, before].map(getEmployeeDisplayName)
      announceRename(ground, businessId, senderId, name, was)
    }
    // No list has them any more, nor does a drawer expect their cash.
    if (!isGone(one)) continue
    const tell = (title: string, ...facts: string[]) =>
      announceDeed(ground, businessId, senderId, title, facts, 'reports')
    if (kind === 'sales')
      tell('Bill deleted', String(record.sale_number), formatRupeesCompact(record.total_amount))
    if (kind === 'cash_registers') tell('Drawer deleted', String(record.register_number))
  }
  const news = new Set(happenings.filter(isToTell))
  letGo(happenings.filter(one => !news.has(one)))
  if (news.size > 0)
    tellOwners(ground, businessId, senderId, [...news]).catch(error => console.error('notifications', error))
}

/** What somebody does in the office to money or people that no record of a till tells. Owners know their own. */
export function announceDeed(
  ground: Ground,
  businessId: number,
  personId: number,
  title: string,
  deed: string[] | Promise<string[] | undefined>,
  page: string,
  sender?: string,
): void {
  const { database } = ground
  const tell = async () => {
    const parts = await deed
    if (!parts) return
    if ((await findMemberById(database, personId, businessId))?.role === 'owner') return
    const by = `by ${firstText(sender ?? (await findPersonName(database, personId)), 'somebody')}`
    const notice = { title, body: [...parts, by].join(' · '), url: `?page=${page}` }
    await tellRecipients(ground, await listRecipients(database, businessId), [notice])
  }
  tell().catch(error => console.error('notifications', error))
}

/** With a letter that looks alike, somebody passes for a colleague in all that owners read of him. */
function announceRename(
  ground: Ground,
  businessId: number,
  senderId: number,
  name = '',
  was = '',
  sender?: string,
): void {
  if (name !== was)
    announceDeed(ground, businessId, senderId, 'Staff renamed', [name, `was ${was}`], 'staff', sender)
}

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
    for (const { business_id } of places) announceRename(ground, business_id, senderId, name, was, sender)
  }
  return () => void tell().catch(error => console.error('notifications', error))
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
    await tellRecipients(ground, recipients, [{ title: 'Sign-in changed', body, url: '?page=staff' }])
  }
  return () => void tell().catch(error => console.error('notifications', error))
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
  listRecipients(ground.database, businessId)
    .then(recipients => tellRecipients(ground, recipients, [notice]))
    .catch(error => console.error('notifications', error))
}

const UNREADABLE: Notice = {
  title: 'Please check',
  body: 'Something that a till has sent could not be read. Please tell support.',
  url: '?page=reports',
}

const PAY: readonly Kind[] = ['employees', 'employee_earnings_items']

/** What an owner need not hear of himself: whom he pays how much, and which cheques have cleared. */
const isSettled = ({ kind, record, before }: Happening) =>
  before && (PAY.includes(kind) || (record.cheq_status ?? null) !== (before.cheq_status ?? null))

/** Each looks through the names of all staff, who may be tens of thousands. */
const takeTurn = fairTurns(4)

async function tellOwners(
  ground: Ground,
  businessId: number,
  senderId: number,
  happenings: Happening[],
): Promise<void> {
  let [recipients, notices]: [Recipient[], Notice[]] = [[], []]
  try {
    await takeTurn(presentAsker(), async () => {
      recipients = await listRecipients(ground.database, businessId)
      if (recipients.length > 0)
        notices = await writeNotices(ground.database, businessId, senderId, happenings)
    })
  } finally {
    if (letGo(happenings)) notices.push(MORE)
  }
  await tellRecipients(ground, recipients, notices)
}

async function writeNotices(
  database: Database,
  businessId: number,
  senderId: number,
  happenings: Happening[],
): Promise<Notice[]> {
  const role = (await findMemberById(database, senderId, businessId))?.role
  const isOwner = role === 'owner'
  // What an owner gives back to a server that has lost it was told when it was new.
  const made = happenings.filter(one => !(isOwner && one.record.is_recovered && isLate(one)))
  // What staff are paid is the owner's to say.
  const ofPay = isOwner ? [] : made.filter(changesPay)
  const wordsOfUnpaid = knowsUnpaid(database)
  const news = await withoutTold(
    database,
    businessId,
    wordsOfUnpaid,
    made
      .filter(one => isNews(one) && (isOwner || !changesPay(one)))
      .filter(one => !(isOwner && isSettled(one))),
  )
  if (news.length + ofPay.length === 0) return []
  const [business] = await listRecords(database, 'businesses', businessId)
  const branches = await listRecords(database, 'branches', businessId)
  const timeZone = getBusinessTimeZone(business?.timezone || null)
  const sender = firstText(await findPersonName(database, senderId), 'somebody')
  const staff = await readStaff(database, businessId, senderId, news)
  const notices: Notice[] = []
  const late: Notice[] = []
  // A push may bring tens of thousands.
  const refunds = groupBy(
    news.flatMap(({ kind, record }) => (kind === 'refunds' ? record : [])),
    ({ local_id }) => local_id,
  )
  const receipts = new Map(news.map(one => [one.kind === 'sales' && String(one.record.refund_id), one]))
  const failed = new Set<Notice>()
  const isBookedByClose = knowsCloses(database)
  const unreadable = (error: unknown) => {
    console.error('notifications', error)
    failed.add(UNREADABLE)
    return []
  }
  const changedPay = payNotices(ofPay, {
    timeZone,
    sender,
    nameOf: async card =>
      firstText((await readNames(database, 'timecards', card)).employee_id, card.employee_name),
    placeOf: card => branches.find(({ id }) => id === card.branch_id)?.branch_name ?? '',
  })
  for (const notice of await changedPay.catch(unreadable)) gather(late, notice)
  const pause = pauses()
  for (const happening of news)
    try {
      // There may be tens of thousands, for which nothing is asked.
      await pause()
      const { record, before } = happening
      if (!before && happening.kind === 'transactions' && (await isBookedByClose(record))) continue
      const branch = branches.find(({ id }) => id === record.branch_id)
      const names = await readNames(database, happening.kind, record)
      const formerNames = before ? await readNames(database, happening.kind, before) : {}
      const linkedName =
        happening.kind === 'sales' && isRefundReceipt(record)
          ? firstText(takeRefundOf(record, refunds.get(String(record.refund_id)))?.refund_number)
          : `${firstText(names.bookedOn, ...NAMED_BY.map(field => names[field]))}${await wordsOfUnpaid(happening)}`
      const isInOtherName = namesOther(record, senderId, staff, isOwner)
      const tokens = readCents(record.total_amount) < 0 ? await readTokens(database, happening) : ''
      const receipt = happening.kind === 'refunds' ? receipts.get(String(record.local_id)) : undefined
      const givenBack =
        receipt && isReceiptOf(receipt.record, record)
          ? wordsOfGivenBack(receipt.record, await readNames(database, 'sales', receipt.record))
          : ''
      const holder = await findHolder(database, happening)
      const surroundings = {
        ...{ timeZone, linkedName, names, formerNames, tokens, givenBack, sender, isInOtherName },
        doer: holder && !staff.isSenders(holder) ? `${sender}, drawer of ${holder}` : sender,
        isOwn: staff.isSenders(linkedName),
      }
      const told = noticesOf(happening, surroundings, branch?.branch_name ?? '')
      if (isLate(happening)) for (const notice of told) gather(late, notice)
      else notices.push(...told)
    } catch (error) {
      // Nobody silences the others, nor this one.
      unreadable(error)
    }
  return [...notices, ...late, ...failed]
}

interface Account {
  /** Null for staff who have none, and work with a PIN under that of somebody else. */
  id: number | null
  name: string
  is_employee: boolean
}

/** Longer ones differ in what nobody reads. */
const LETTERS_OF_A_NAME = 200
const comparedName = (name: unknown) => plainText(name).slice(0, LETTERS_OF_A_NAME)

const makersOf = ({ cashier_id, created_by }: ShopRecord) => [cashier_id, created_by].map(Number)

/** Whom these records name of a business, which may have tens of thousands, by each name that tills may print of them. */
async function readStaff(queries: Queries, businessId: number, senderId: number, news: readonly Happening[]) {
  const records = news.map(({ record }) => record)
  const accounts = await queries.query<Account>(
    `with accounts as (
       select people.id, left(lower(trim(name)), $2) as name, false as is_employee
         from people, unnest(array[full_name, username]) as name
        where people.id in (select (data->>'user_id')::bigint from business_users where business_id = $1)
        union
       select case when data->>'linked_user_id' ~ '^[1-9][0-9]{0,15}$' then (data->>'linked_user_id')::bigint end,
              left(lower(trim(coalesce(data->>'full_name', data->>'name'))), $2), true
         from employees where business_id = $1 and deleted_at is null)
     select * from accounts where id in (select unnest($3::bigint[])) or name in (select unnest($4::text[]))`,
    [
      businessId,
      LETTERS_OF_A_NAME,
      [...new Set([senderId, ...records.flatMap(makersOf).filter(isServerId)])],
      [...new Set(records.map(record => comparedName(cashierOf(record))))],
    ],
  )
  const own = accounts.filter(({ id }) => id === senderId)
  // An account that several share is nobody's name.
  const isShared = own.filter(one => one.is_employee).length > 1
  const senders = new Set(own.filter(one => !(isShared && one.is_employee)).map(({ name }) => name))
  return {
    isSenders: (name: string) => senders.has(comparedName(name)),
    ownNames: new Set(own.map(({ name }) => name)),
    names: new Set(accounts.map(({ name }) => name)),
    /** Of those who have no account. */
    pinNames: new Set(accounts.flatMap(({ id, name }) => (id === null ? name : []))),
    ids: new Set(accounts.map(({ id }) => id)),
  }
}

type Staff = Awaited<ReturnType<typeof readStaff>>

/** Or somebody whom nobody knows: only an owner may call his staff as he likes. */
function namesOther(record: ShopRecord, senderId: number, staff: Staff, isOwner: boolean): boolean {
  const name = comparedName(cashierOf(record))
  if (staff.ownNames.has(name)) return false
  const isFree = staff.pinNames.has(name) || (isOwner && !staff.names.has(name))
  return !isFree || makersOf(record).some(id => id !== senderId && staff.ids.has(id))
}

/**
 * A drawer may give back for an online order what none has taken, and so may a token. All drawers of a branch are read for a
 * bill, and one push may give back thousands of times for it.
 */
function knowsUnpaid(queries: Queries): (happening: Happening) => Promise<string> {
  const bills = new Map<number, Promise<string>>()
  async function wordsOf(businessId: number, id: number) {
    const bill = await findRecord(queries, 'sales', businessId, id)
    return bill && (await isUnpaidOrder(queries, bill)) ? UNPAID_ORDER : ''
  }
  return async ({ kind, record }) => {
    if (!['refunds', 'exchange_tokens'].includes(kind) || !isServerId(record.sale_id)) return ''
    const id = Number(record.sale_id)
    const words = bills.get(id) ?? wordsOf(record.business_id, id)
    bills.set(id, words)
    return words
  }
}

/** Whoever sells with a PIN has a drawer of his own, under the account of somebody else. */
async function findHolder(queries: Queries, { kind, record }: Happening): Promise<string> {
  if (kind === 'cash_registers') return cashierOf(record)
  const number = kind !== 'sales' && extractRegisterNumber(record)
  if (!number) return ''
  const [row] = await queries.query<RecordRow>(
    `select * from cash_registers
      where business_id = $1 and branch_id = $2 and lower(data->>'register_number') = $3 order by id desc limit 1`,
    [record.business_id, record.branch_id, plainText(number)],
  )
  return row ? cashierOf(toRecord<'cash_registers'>(row)) : ''
}

type Receipt = Pick<ShopRecord, 'id' | 'local_id'> & Fields

const isReceiptOf = (receipt: Fields, { local_id, amount }: ShopRecord) =>
  local_id === String(receipt.refund_id) && readCents(amount) === -readCents(receipt.total_amount)

/**
 * A refund of a bill that was sold without a network waits for that bill, and owners have heard of its receipt, which does
 * not. Nobody hears of what an owner gives back, one that was edited may have been told with another sum, and that nobody
 * was paid for an order only the refund tells.
 */
async function withoutTold(
  queries: Queries,
  businessId: number,
  wordsOfUnpaid: ReturnType<typeof knowsUnpaid>,
  news: Happening[],
): Promise<Happening[]> {
  const receiptOf = ({ kind, record, before }: Happening) =>
    kind === 'refunds' && !before ? `${record.local_id}-receipt` : ''
  const ids = news.map(receiptOf).filter(Boolean)
  // Not whole: tens of thousands of refunds may have long ones, and what cannot be read would silence all of the push.
  const receipts = await queries.query<Receipt>(
    `select id, local_id, left(data->>'refund_id', ${LONGEST_ID}) as refund_id, left(data->>'total_amount', 100) as total_amount
       from sales
      where business_id = $1 and local_id = any($2) and deleted_at is null
        and coalesce(data->'is_recovered', 'null') in ('null', 'false', '0', '""')
        and coalesce(data->'original_bill_data', 'null') in ('null', '""')`,
    [businessId, ids],
  )
  const known = new Map(receipts.map(one => [one.local_id, one]))
  const isNew = new Set(news.map(({ kind, record, before }) => kind === 'sales' && !before && record.id))
  const left: Happening[] = []
  const pause = pauses()
  for (const one of news) {
    await pause()
    const receipt = known.get(receiptOf(one))
    const isTold =
      receipt && !isNew.has(receipt.id) && isReceiptOf(receipt, one.record) && !(await wordsOfUnpaid(one))
    if (!isTold) left.push(one)
  }
  return left
}

/** Of the refunds that came with them, each speaks for the one receipt of its sum. */
function takeRefundOf(receipt: ShopRecord, refunds: ShopRecord[] = []): ShopRecord | undefined {
  const place = refunds.findIndex(refund => isReceiptOf(receipt, refund))
  return place < 0 ? undefined : refunds.splice(place, 1)[0]
}

/** A device that was away for long brings many at once. Those that no message has room for go into the next. */
function gather(late: Notice[], { body, ...notice }: Notice): void {
  const known = late.findLast(({ title }) => title === notice.title)
  if (known && known.body.length + body.length < LONGEST_BODY) known.body += `, ${body}`
  else late.push({ ...notice, body, timestamp: Date.now() })
}

/** As they stand on the papers of the customers. */
async function readTokens(queries: Queries, { record, sent }: Happening): Promise<string> {
  const rows = await queries.query<{ number: string | null }>(
    `select data->>'token_number' as number from exchange_tokens
      where business_id = $1 and lower(data->>'token_id') = any($2) and deleted_at is null order by id`,
    [record.business_id, tokensOn(sent.items)],
  )
  return rows.map(({ number }) => number).join(', ')
}

/** A record is known by the first of these that it refers to. */
const NAMED_BY = [
  ...['supplier_id', 'employee_id', 'customer_id', 'sale_id'],
  ...['account_id', 'from_account_id', 'to_account_id', 'ledger_account_id'],
]
/** As devices show it. */
const NAMES: Partial<Record<Kind, readonly string[]>> = {
  suppliers: ['supplier_name'],
  employees: ['name', 'full_name'],
  customers: ['customer_name', 'name'],
  sales: ['sale_number'],
  accounts: ['account_name'],
}
const ARE_PAID: readonly Kind[] = ['accounts', 'suppliers', 'employees']
const nameOf = (kind: Kind, record: ShopRecord) => firstText(...(NAMES[kind] ?? []).map(name => record[name]))

/** By what the server knows them, whatever the record says itself; and on whom of them it is booked. */
async function readNames(queries: Queries, kind: Kind, stored: ShopRecord): Promise<Names> {
  const names: Record<string, string> = {}
  const record = { ...stored }
  // What it names by a local id may have come behind it.
  await resolveReferences(queries, record.business_id, [{ kind, fields: record }])
  for (const field of NAMED_BY) {
    const [referred, id] = [KINDS[kind].refersTo?.[field], record[field]]
    if (!referred || !isServerId(id)) continue
    // These are all records of a shop, which have this form.
    const found = await findRecord(queries, referred as 'customers', record.business_id, Number(id))
    if (!found) continue
    // Anybody can make a second "Bank" or "Lanka Goods" that no list shows.
    const isHidden = ARE_PAID.includes(referred) && !isListed(referred, found)
    names[field] = `${nameOf(referred, found)}${isHidden ? ' (on no list)' : ''}`
  }
  const { employee_name, customer_name, category } = record
  const debtor = kind === 'sales' && (await findDebtor(queries, record))
  if (debtor) {
    // No list or total shows what he owes.
    const inactive = !isListed(debtor.kind, debtor) && 'who is inactive'
    names.bookedOn = [nameOf(debtor.kind, debtor), inactive].filter(Boolean).join(' ')
    names.bookedOnId = String(debtor.id)
  }
  if (kindOf({ kind, record }) === 'customer_payments')
    names.bookedOn = firstText(names.customer_id, customer_name)
  if (kind === 'expenses' && plainText(category) === 'salary')
    names.bookedOn = firstText(names.employee_id, employee_name)
  return names
}
