import { readCents, toRupees } from '../../../common/money'
import type { ShopRecord } from '../../../common/records/kinds'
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

/**
 * A close says what its device knew. Where more cash has come into the drawer by the bills that are here, that much must
 * have been in it: otherwise money could be taken and nothing would be missing. What it has paid out is what its expenses
 * say, whichever device made them. What a till that did not know of the close has moved after it lay in no count, and
 * stands by itself.
 */
export async function figuresOfClose(
  records: RecordWriter,
  closed: ShopRecord,
  { isLate = false } = {},
): Promise<Fields> {
  const [sales, customerPayments, expenses] = await Promise.all([
    readTakings(records, 'sales', closed),
    readTakings(records, 'customer_payments', closed),
    readTakings(records, 'expenses', closed),
  ])
  const closedMs = getApiDateTimeMs(closed.closed_at) || Number.POSITIVE_INFINITY
  const counted = (rows: ShopRecord[]) => rows.filter(row => getApiDateTimeMs(row.created_at) <= closedMs)
  const [all, known] = [
    summarizeRegister(closed, { sales, customerPayments, expenses }),
    summarizeRegister(closed, {
      sales: counted(sales),
      customerPayments: counted(customerPayments),
      expenses: counted(expenses),
    }),
  ]

  const { expected, counted: cash } = storedCashOf(closed)
  const paidOut = readCents(known.totalExpenses)
  const knownIn = readCents(known.expectedBalance) + paidOut
  // Some of the bills that the device has counted may still be on their way.
  const cameIn =
    !isLate && hasItsBills(closed, counted(sales))
      ? knownIn
      : Math.max(knownIn, readCents(expected) + readCents(closed.total_expenses))
  const difference = toRupees(readCents(cash) - (cameIn - paidOut))
  return {
    cash_after_close: toRupees(readCents(all.expectedBalance) - readCents(known.expectedBalance)),
    ...(cameIn - paidOut !== readCents(expected) && {
      expected_balance: toRupees(cameIn - paidOut),
      expected_cash: toRupees(cameIn - paidOut),
      cash_from_sales: known.cashFromSales,
      total_cash_sales: known.cashFromSales,
      total_sales_amount: known.totalSalesAmount,
      sales_amount: known.totalSalesAmount,
      customer_cash_payments_total: known.customerCashPaymentsTotal,
      cash_refund_amount: known.cashRefundAmount,
      total_expenses: known.totalExpenses,
      expenses_total: known.totalExpenses,
      salary_expenses_total: known.salaryExpenses,
      supplier_payment_expenses_total: known.supplierPaymentExpenses,
      other_expenses_total: known.otherExpenses,
    }),
    ...(cash !== null && { difference, cash_difference: difference }),
  }
}
