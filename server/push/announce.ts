import { groupBy } from '../../common/groupBy'
import { formatRupeesCompact, readCents } from '../../common/money'
import type { Kind } from '../../common/records/kinds'
import { extractRegisterNumber } from '../../common/register/registers'
import { isRefundReceipt } from '../../common/sale/classification'
import { getEmployeeDisplayName } from '../../common/staff/employees'
import { firstText, plainText } from '../../common/text/cleanText'
import { getBusinessTimeZone, toEpochMs } from '../../common/time/time'
import { findMemberById } from '../accounts/rights'
import { presentAsker } from '../database/askers'
import type { Database, Queries } from '../database/database'
import type { Ground } from '../http/ground'
import { pauses } from '../http/pauses'
import { fairTurns } from '../http/turns'
import { knowsCloses } from '../records/effects/bookedByClose'
import { tokensOn } from '../records/effects/exchangeTokens'
import { findPersonName } from '../records/effects/firstSum'
import { listRecords, type RecordRow, toRecord } from '../records/read'
import { changesPay, payNotices } from './attendance'
import { announceDeeds, type Deed, renamed, tellManagers } from './deeds'
import {
  forOwners,
  listRecipients,
  MORE,
  MOST_WAITING,
  NEWS_FOR_MS,
  type Notice,
  noteFault,
  type Recipient,
  tellRecipients,
} from './deliver'
import { NAMED_BY, namesOther, readNames, readStaff } from './named'
import { cashierOf, type Happening, isToldLate, mayBeNews, noticesOf, wordsOfGivenBack } from './notices'
import { isReceiptOf, knowsUnpaid, takeRefundOf, withoutTold } from './refunds'
import { LONGEST_BODY } from './shortened'
import { hadMore, hold, letGo } from './untold'

const isLate = ({ at }: Happening) => Date.now() - toEpochMs(at) >= NEWS_FOR_MS
const isNews = (one: Happening) => mayBeNews(one) && (!isLate(one) || isToldLate(one))
const isToTell = (one: Happening) => changesPay(one) || isNews(one)
const isGone = ({ record, before }: Happening) => Boolean(before && !before.deleted_at && record.deleted_at)

/** What `announce` may need later of what has just been stored. */
export const keepToTell = (happenings: readonly Happening[]): Happening[] =>
  hold(happenings.filter(one => isToTell(one) || isGone(one) || (one.kind === 'employees' && one.before)))

/** What no list shows any more, nor the cash of it that a drawer expects; and who has another name. */
function deedsOf(one: Happening): Deed[] {
  const { kind, record, before } = one
  if (kind === 'employees' && before) return renamed(...[record, before].map(getEmployeeDisplayName))
  const gone = (title: string, ...facts: string[]) => (isGone(one) ? [{ title, facts, page: 'reports' }] : [])
  if (kind === 'cash_registers') return gone('Drawer deleted', String(record.register_number))
  return kind === 'sales'
    ? gone('Bill deleted', String(record.sale_number), formatRupeesCompact(record.total_amount))
    : []
}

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
  // As many as devices keep: the others are gone before somebody has told of them.
  const deeds = happenings.flatMap(deedsOf).slice(0, MOST_WAITING + 1)
  announceDeeds(ground, businessId, senderId, deeds)
  const news = new Set(happenings.filter(isToTell))
  letGo(happenings.filter(one => !news.has(one)))
  if (hadMore(businessId)) tellManagers(ground, businessId, MORE)
  if (news.size > 0) tellOwners(ground, businessId, senderId, [...news]).catch(noteFault)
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
): Promise<unknown> {
  let [recipients, notices]: [Recipient[], Notice[]] = [[], []]
  try {
    const write = async () => {
      recipients = await listRecipients(ground.database, businessId)
      if (recipients.length > 0)
        notices = await writeNotices(ground.database, businessId, senderId, happenings)
    }
    await forOwners(ground.database, businessId, () => takeTurn(presentAsker(), write))
  } finally {
    letGo(happenings)
  }
  return tellRecipients(ground, recipients, notices)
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
