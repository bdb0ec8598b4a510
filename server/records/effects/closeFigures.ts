import { readCents, toRupees } from '../../../common/money'
import type { ShopRecord } from '../../../common/records/kinds'
import { named, sumFieldsOf } from '../../../common/register/closeFields'
import { storedCashOf } from '../../../common/register/registerReport'
import { summarizeRegister } from '../../../common/register/registerSummary'
import { plainText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { getApiDateTimeMs } from '../../../common/time/time'
import { type RecordRow, toRecord } from '../read'
import type { RecordWriter } from '../write'
import type { Fields } from './effects'

const DAY_MS = 86_400_000

/** What was paid at a register, as far as it is here, deleted or not: in all, or from a moment on. */
export async function readTakings(
  records: RecordWriter,
  kind: 'sales' | 'customer_payments' | 'expenses',
  { business_id, branch_id, opened_at, register_number }: ShopRecord,
  from?: unknown,
): Promise<ShopRecord[]> {
  // The opening has the time of its till, whose clock may run ahead of that of the bills.
  const fromMs = getApiDateTimeMs(from) || getApiDateTimeMs(opened_at) - DAY_MS
  const rows = await records.query<RecordRow>(
    `select * from ${kind}
      where business_id = $1 and branch_id = $2 and created_at >= $3
        and lower(data->>'cash_register_id') = $4`,
    [business_id, branch_id, new Date(Math.max(0, fromMs)), plainText(register_number)],
  )
  return rows.map(row => toRecord<'sales'>(row))
}

export function hasItsBills(closed: ShopRecord, sales: readonly ShopRecord[] = []): boolean {
  const counted = readNumber(closed.total_sales_count)
  return counted !== null && sales.length >= counted + Number(closed.refunds_count ?? 0)
}

/** An edit that was made after the count was paid elsewhere. */
function asCounted(sale: ShopRecord, closedMs: number): ShopRecord {
  const former = Object(sale.original_bill_data)
  const { total_amount = sale.total_amount, payment_method = sale.payment_method } = former
  return getApiDateTimeMs(former.edited_at) > closedMs ? { ...sale, total_amount, payment_method } : sale
}

/**
 * A close says what its device knew, and its sums follow the bills and expenses that are here: otherwise money could be
 * taken and nothing would be missing. Some of the bills that the device has counted may still be on their way; until then
 * what it says has come in stands. What a till that did not know of the close has moved after it lay in no count.
 */
export async function figuresOfClose(records: RecordWriter, closed: ShopRecord): Promise<Fields> {
  const [sales, customerPayments, expenses] = await Promise.all([
    readTakings(records, 'sales', closed),
    readTakings(records, 'customer_payments', closed),
    readTakings(records, 'expenses', closed),
  ])
  const closedMs = getApiDateTimeMs(closed.closed_at) || Number.POSITIVE_INFINITY
  const counted = (rows: ShopRecord[]) => rows.filter(row => getApiDateTimeMs(row.created_at) <= closedMs)
  const { expected, counted: cash } = storedCashOf(closed)
  const all = summarizeRegister(closed, { sales, customerPayments, expenses })
  // Clocks differ: where the device has counted just what is here, nothing came after it.
  const isAll = expected === all.expectedBalance
  const ofClose = isAll ? sales : counted(sales).map(sale => asCounted(sale, closedMs))
  const known = isAll
    ? all
    : summarizeRegister(closed, {
        sales: ofClose,
        customerPayments: counted(customerPayments),
        expenses: counted(expenses),
      })

  const paidOut = readCents(known.totalExpenses)
  const saidIn = readCents(expected) + readCents(closed.total_expenses)
  const isComplete = hasItsBills(closed, ofClose)
  const expectedCents = isComplete
    ? readCents(known.expectedBalance)
    : Math.max(readCents(known.expectedBalance), saidIn - paidOut)
  const difference = toRupees(readCents(cash) - expectedCents)
  return {
    cash_after_close: toRupees(readCents(all.expectedBalance) - readCents(known.expectedBalance)),
    ...(isComplete && sumFieldsOf(known)),
    ...named(toRupees(expectedCents), 'expected_balance', 'expected_cash'),
    ...(cash !== null && named(difference, 'difference', 'cash_difference')),
  }
}
