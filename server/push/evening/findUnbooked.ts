import { readCents, sumOf } from '../../../common/money'
import type { CountChange } from '../../../common/records/fields/registers'
import type { ShopRecord } from '../../../common/records/kinds'
import { floatCents } from '../../../common/register/planClose'
import { storedCashOf } from '../../../common/register/registerReport'
import { plainText } from '../../../common/text/cleanText'
import { readStoredList } from '../../../common/text/storedJson'
import { getApiDateTimeMs } from '../../../common/time/time'
import type { Queries } from '../../database/database'
import { readBooked } from '../../records/effects/bookedByClose'
import { DAY_MS, isClosed, isUncounted } from '../../records/effects/closeFigures'
import type { Fields } from '../../records/effects/effects'
import { isOfOtherBranch } from '../../records/effects/find'
import { isListed } from '../../records/effects/listed'
import { expenseOf, readPaid } from '../../records/effects/paidAtClose'
import { type FormerLinks, type Links, linksOf } from '../../records/effects/settings'
import { findRecord, findRecords, type RecordRow, toRecord, toRecords } from '../../records/read'
import { isWithin, type Span, type Stray, type Strays } from './strays'

const PARTS = ['cash', 'income', 'exp'] as const
type Part = (typeof PARTS)[number]

const partOf = (key: string) => PARTS.find(part => key.startsWith(`${part}:`) && !key.endsWith(':commission'))

/** Older tills write no key. What an account gets or gives beside a payment is none itself. */
function partOfRow({ posting_key, payment_method, ...row }: Fields): Part | undefined {
  const part = posting_key ? partOf(String(posting_key)) : expenseOf(row) ? 'exp' : undefined
  if (part === 'exp') return ['Salary', 'Payment'].includes(String(row.type)) ? part : undefined
  if (posting_key) return part
  return plainText(payment_method) === 'cash' ? 'cash' : 'income'
}

/** As its close has booked it: whoever has changed or deleted it since was told by himself. */
function bookedCents({ type, amount, first_sum, deleted_at, deleted_by }: ShopRecord): number {
  if (deleted_at && !deleted_by) return 0
  const sums = [amount, Object(first_sum).amount ?? amount].map(readCents)
  return type === 'Expense' ? -Math.min(...sums) : Math.max(...sums)
}

/** A till may not have heard for so long that its takings go elsewhere. */
const UNHEARD_MS = 7 * DAY_MS

/** The accounts of a way to pay when a drawer was closed, and before that as far as its till may have gone by them. */
function linksAt(method: ShopRecord, { closed_no, opened_at }: ShopRecord): [Links, ...Links[]] {
  const former = readStoredList<FormerLinks>(method.former_links)
  // By the order of arrival: the time of a close is the word of a device.
  const isBefore = ({ no }: FormerLinks) => no < Number(closed_no)
  const fromMs = getApiDateTimeMs(opened_at) - UNHEARD_MS
  return [
    former.find(one => !isBefore(one)) ?? linksOf(method),
    ...former.filter(one => isBefore(one) && getApiDateTimeMs(one.until) > fromMs),
  ]
}

/** Also those that were deleted since. The shop's own "cash" is there before anybody can call another one so. */
async function waysToPay(queries: Queries, { business_id, branch_id }: ShopRecord) {
  const rows = await queries.query<RecordRow>(
    `select * from pos_v3_payment_methods
      where business_id = $1 and ($2::bigint is null or branch_id = $2) order by id`,
    [business_id, branch_id],
  )
  const methods = await toRecords<'pos_v3_payment_methods'>(rows)
  return { methods, cash: methods.find(one => !one.deleted_at && plainText(one.method_code) === 'cash') }
}

/** What its account should have got: no close finds one that was taken off the lists while the drawer was open. */
async function countedCents(queries: Queries, drawer: ShopRecord): Promise<number> {
  const { cash } = await waysToPay(queries, drawer)
  const accountId = cash ? linksAt(cash, drawer)[0].main : 0
  if (!accountId) return 0
  const account = await findRecord(queries, 'accounts', drawer.business_id, accountId)
  const wasThere =
    account &&
    (isListed('accounts', account) ||
      getApiDateTimeMs(account.updated_at) > getApiDateTimeMs(drawer.opened_at))
  // A close that names no sum says that all is there.
  const { counted, expected } = storedCashOf(drawer)
  return wasThere ? readCents(isUncounted(drawer) ? expected : counted) - floatCents(drawer) : 0
}

/** What its close has booked into the accounts of its ways to pay, cash into those of "cash". Nobody looks for it elsewhere. */
async function bookedFor(queries: Queries, drawer: ShopRecord) {
  const rows = await readBooked(queries, drawer)
  const accountOf = (row: ShopRecord) =>
    Number(row.type === 'Expense' ? row.from_account_id : row.to_account_id) || 0
  const accounts = await findRecords(queries, 'accounts', drawer.business_id, rows.map(accountOf))
  const here = new Set(accounts.flatMap(one => (isOfOtherBranch(one, drawer) ? [] : one.id)))
  const { methods, cash } = await waysToPay(queries, drawer)
  const accountsOf = (method: ShopRecord) =>
    linksAt(method, drawer).flatMap(({ main, extra }) => [main, ...extra])
  const ofCash = new Set(cash ? accountsOf(cash) : [])
  const ofAny = new Set(methods.flatMap(accountsOf))
  return rows.filter(row => {
    const part = partOfRow(row)
    // What comes out of another account, or out of the same one, no drawer has brought.
    if (part !== 'exp' && row.type !== 'Expense' && row.from_account_id) return false
    const known = part === 'cash' ? ofCash : ofAny
    return part === 'exp' || (here.has(accountOf(row)) && known.has(accountOf(row)))
  })
}

const recallsOf = ({ count_changes }: ShopRecord) =>
  readStoredList<CountChange>(count_changes).filter(({ right }) => right === 'recall')

/** Of one close, after the recall before it: its time is the word of a device, which may name that of a former one. */
const ofClose = (
  rows: Awaited<ReturnType<typeof bookedFor>>,
  { closed_at }: ShopRecord,
  recall?: CountChange,
) => rows.filter(row => row.register_closed_at === closed_at && row.created_no > Number(recall?.no ?? 0))

async function missingCents(queries: Queries, drawer: ShopRecord): Promise<number> {
  const booked = await bookedFor(queries, drawer)
  const claims = Object.entries<unknown>(Object(drawer.close_postings))
  const isInPart = claims.some(([key]) => key.includes('-overflow:'))
  const paid = new Map(isInPart ? [] : (await readPaid(queries, drawer)).map(one => [one.id, one.paid.cents]))
  const counted = await countedCents(queries, drawer)
  return sumOf(PARTS, part => {
    const claimed = sumOf(
      claims.filter(([key]) => partOf(key) === part),
      ([key, rupees]) => Math.max(readCents(rupees), paid.get(key.replace(/^exp:/, '')) ?? readCents(rupees)),
    )
    const rows = booked.filter(row => partOfRow(row) === part)
    // A recalled drawer has booked the rest at its closes before, and claims the sum of them all.
    const now = drawer.recalled_at ? ofClose(rows, drawer, recallsOf(drawer).at(-1)) : rows
    const countedOf = part === 'cash' ? counted - sumOf(now, bookedCents) : 0
    return Math.max(0, claimed - sumOf(rows, bookedCents), countedOf)
  })
}

/** What the earlier closes of a drawer that was taken up again have not brought into its account. */
async function missingBeforeRecalls(queries: Queries, drawer: ShopRecord, span: Span): Promise<Stray[]> {
  const rows = (await bookedFor(queries, drawer)).filter(row => partOfRow(row) === 'cash')
  const missing: Stray[] = []
  const recalls = recallsOf(drawer)
  for (const [index, { before, counted_by }] of recalls.entries()) {
    const closed: ShopRecord = { ...drawer, ...Object(before) }
    if (!isClosed(closed) || !isWithin(span, closed.closed_no)) continue
    const booked = ofClose(rows, closed, recalls[index - 1])
    const cents = (await countedCents(queries, closed)) - sumOf(booked, bookedCents)
    if (cents > 0) missing.push({ ...drawer, kind: 'cash_registers', cents, sent_by: counted_by })
  }
  return missing
}

/** Closes say what they have booked. Where the ledger has not got it a day later, an account holds less than it should. */
export async function findUnbooked(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<RecordRow>(
    `select * from cash_registers
      where business_id = $1 and change_no > $2 and deleted_at is null and data ? 'closed_no' order by id`,
    span.slice(0, 2),
  )
  const taken: Stray[] = []
  for (const row of rows) {
    const drawer = toRecord<'cash_registers'>(row)
    if (drawer.recalled_at) taken.push(...(await missingBeforeRecalls(queries, drawer, span)))
    if (!isClosed(drawer) || !isWithin(span, drawer.closed_no)) continue
    const cents = await missingCents(queries, drawer)
    if (cents > 0) taken.push({ ...drawer, kind: 'cash_registers', cents, sent_by: drawer.closed_by })
  }
  return { title: 'Not in the accounts', done: 'closed', taken }
}
