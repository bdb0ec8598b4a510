import { groupBy } from '../../../common/groupBy'
import { formatRupeesCompact, readCents, sumOf, toRupees } from '../../../common/money'
import type { CountChange } from '../../../common/records/fields/registers'
import type { ShopRecord } from '../../../common/records/kinds'
import type { PartPayment } from '../../../common/register/partPayments'
import { cashCentsOf, countedEntries, movedUntil, PART_PAYMENT } from '../../../common/register/registerCash'
import { firstText, plainText } from '../../../common/text/cleanText'
import { readStoredList } from '../../../common/text/storedJson'
import type { Queries } from '../../database/database'
import { countedMs, isClosed, isUncounted, missingBetween } from '../../records/effects/closeFigures'
import { findPersonName } from '../../records/effects/firstSum'
import { findPartPayments } from '../../records/effects/heldBills'
import { findLatest, keysOf } from './findUncounted'
import {
  COLUMNS,
  isCounting,
  isWithin,
  nameOf,
  type Row,
  type Span,
  type Stray,
  type Strays,
  withCash,
} from './strays'

/**
 * What others have put under a drawer may never have been there, or whoever closed it may have kept it: where much was
 * missing the owner has to know of both.
 */
export async function findShort(queries: Queries, span: Span): Promise<Strays[]> {
  const found: Strays[] = []
  for (const drawer of await findLatest(queries, span))
    for (const { closed, cents } of closesOf(drawer, span))
      if (isWithin(span, closed.closed_no) && isMuch(cents, closed) && (await isCounting(queries, drawer)))
        found.push(...(await sentInto(queries, closed, cents)))
  return found
}

/**
 * A drawer as each of its closes has left it, also where it was taken up again, with what was missing then. What the office
 * has found since is told by itself, or puts right what was mistyped.
 */
function closesOf(drawer: ShopRecord, [, afterNo, untilNo]: Span) {
  const closes = new Map<unknown, { closed: ShopRecord; cents: number }>()
  if (isClosed(drawer)) {
    const cents = isUncounted(drawer) ? 0 : missingBetween(drawer, afterNo, untilNo)
    closes.set(drawer.closed_no, { closed: drawer, cents })
  }
  const changes = readStoredList<CountChange>(drawer.count_changes)
  for (const { before, missing, counted_by } of changes.toReversed()) {
    if (missing === undefined) continue
    const { cents = Number.POSITIVE_INFINITY } = closes.get(before?.closed_no) ?? {}
    closes.set(before?.closed_no, {
      closed: { ...drawer, ...Object(before), closed_by: counted_by },
      cents: Math.min(cents, readCents(missing)),
    })
  }
  return closes.values()
}

/** A little that is missing of all that a drawer has had may be wrong change. */
function isMuch(cents: number, { expected_balance, ...drawer }: ShopRecord): boolean {
  const { cash_out_total, total_expenses, cash_refund_amount } = drawer
  const hadCents = sumOf([expected_balance, cash_out_total, total_expenses, cash_refund_amount], readCents)
  return cents > Math.max(0, 0.03 * hadCents)
}

/** Who else has sent the cash that a close has lacked. */
async function sentInto(queries: Queries, drawer: ShopRecord, missingCents: number): Promise<Strays[]> {
  const rows = await queries.query<Row>(
    `select ${COLUMNS} from records
      where business_id = $1 and branch_id = $2 and kind in ('sales', 'customer_payments') and deleted_at is null
        and lower(data->>'cash_register_id') = $3 and created_at >= $4 and created_no <= $5
      order by id`,
    [...keysOf(drawer), drawer.closed_no ?? 0],
  )
  const { closed_by = drawer.created_by } = drawer
  const senderOf = (one: Stray) => Number(one.sent_by ?? one.created_by)
  const sent = [...rows.map(withCash), ...(await paidIn(queries, drawer))]
    .filter(one => one.cents > 0 && senderOf(one) !== Number(closed_by))
    .sort((one, other) => other.cents - one.cents)
  if (sent.length === 0) return []
  const words: string[] = []
  for (const [personId, own] of groupBy(sent, senderOf)) {
    const sum = formatRupeesCompact(toRupees(sumOf(own, one => one.cents)))
    const name = (await findPersonName(queries, personId)) ?? 'somebody'
    const largest = own.slice(0, 3).map(one => one.trouble ?? nameOf(one))
    words.push(`${sum} by ${name} (${largest.join(', ')})`)
  }
  const trouble = `into which others have sent ${words.join(', ')}`
  const short: Stray = { ...drawer, kind: 'cash_registers', cents: missingCents, sent_by: closed_by, trouble }
  return [
    { title: 'Missing at a close', drawer: String(drawer.register_number), done: 'closed', taken: [short] },
  ]
}

/** The cash that its close has found was put in, by whoever told of it first: the till that closes it lists deposits of all. */
async function paidIn(queries: Queries, drawer: ShopRecord): Promise<Stray[]> {
  const found = { ...drawer, ...movedUntil(drawer, countedMs(drawer)) }
  const entries = countedEntries(found, 'cash_ins').filter(
    ({ late_no }) => !(Number(late_no) > Number(drawer.closed_no ?? 0)),
  )
  const keys = entries.flatMap(({ reason, local_id }) => (reason === PART_PAYMENT && local_id) || [])
  const parts = groupBy(await findPartPayments(queries, drawer, keys), ({ local_id }) => local_id)
  return entries.map(entry => {
    // Anybody may list one with another sum, or in another drawer.
    const isSame = ({ amount, register_number }: PartPayment) =>
      readCents(amount) === readCents(entry.amount) &&
      plainText(register_number) === plainText(drawer.register_number)
    const { sent_by } = parts.get(String(entry.local_id))?.find(isSame) ?? entry
    const trouble = `"${firstText(entry.reason, 'cash in')}"`
    const sender = sent_by ?? drawer.sent_by
    return { ...drawer, kind: 'cash_registers', cents: cashCentsOf([entry]), sent_by: sender, trouble }
  })
}
