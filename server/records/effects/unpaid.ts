import { creditCentsOf } from '../../../common/customers/credit'
import { readCents, sumOf } from '../../../common/money'
import type { ShopRecord } from '../../../common/records/kinds'
import { splitPaymentAmount } from '../../../common/sale/classification'
import { normalizeGiftVoucherSales } from '../../../common/sale/vouchers'
import { isFullRole } from '../../../common/staff/permissions'
import { compactVoucherCode } from '../../../common/vouchers/codes'
import { voucherMovesOf } from '../../../common/vouchers/moves'
import { findMemberById } from '../../accounts/rights'
import type { Queries } from '../../database/database'
import { pauses } from '../../http/pauses'
import { unpaidCents } from '../../vouchers/bookVouchers'
import { findVouchersByCode } from '../../vouchers/store'
import type { RecordWriter } from '../write'
import { onCreditCents } from './debtors'
import type { Fields } from './effects'
import { isOfOrder } from './intoDrawers'
import { awaitPayment, isVoucherMethod, methodKeyOf, unknownMethods } from './paidBy'
import { ROUNDED_CENTS } from './returns'

type Bill = Parameters<typeof unpaidCents>[1]

/** Stands for what no voucher has paid of a bill and nobody owes. */
const NO_CODE = ''

const codesOf = (bill: Fields) => voucherMovesOf(bill).flatMap(({ code, sold }) => (sold ? [] : code))

const partsOf = (bill: Fields) => Object.entries(splitPaymentAmount(bill.payment_method, bill.total_amount))

/** What a bill puts on credit and adds to no debt. */
const owedByNobody = (bill: Fields) => Math.max(0, onCreditCents(bill) - creditCentsOf(bill))

/** What its vouchers have not paid, and nobody owes, of what the bill puts on them and on credit. */
export async function missingCents(records: Queries, bill: Bill): Promise<number> {
  const found = await findVouchersByCode(records, bill.business_id, codesOf(bill))
  const spent = found.filter(voucher => voucher.booked_sales.includes(String(bill.local_id)))
  return unpaidCents(records, bill, new Map(spent.map(one => [compactVoucherCode(one.code), one])))
}

/**
 * Remembers what a bill, or an edit of one, says has paid for it and is not here. That is asked when it comes: a receipt of
 * former days may bear a method that no list has any more, or a voucher that was cancelled since. Owners and admins are
 * believed, who also give back what a server has lost.
 */
export async function noteUnpaid(
  records: RecordWriter,
  bill: Bill,
  senderId: unknown,
  before: Fields = {},
): Promise<void> {
  if (readCents(bill.total_amount) <= 0) return
  const earlier = splitPaymentAmount(before.payment_method, before.total_amount)
  const added = partsOf(bill).flatMap(([method, amount]) => (amount > (earlier[method] ?? 0) ? method : []))
  const missing = await unknownMethods(records, bill.business_id, added)
  const mayBeShort = added.some(isVoucherMethod) || owedByNobody(bill) > owedByNobody(before) + ROUNDED_CENTS
  const isShort = mayBeShort && (await missingCents(records, bill)) > ROUNDED_CENTS
  if (missing.length === 0 && !isShort) return
  const sender = await findMemberById(records, Number(senderId) || 0, bill.business_id)
  if (isFullRole(sender?.role)) return
  await awaitPayment(records, bill, 'pos_v3_payment_methods', missing)
  if (isShort) await awaitPayment(records, bill, 'gift_vouchers', [NO_CODE, ...codesOf(bill)])
}

/** What has not been paid of a bill so far. */
export async function readUnpaidCents(records: RecordWriter, sale: ShopRecord): Promise<number> {
  // It names its own way of payment.
  if (!sale.original_bill_data && (await isOfOrder(records, sale))) return 0
  const parts = partsOf(sale)
  const waiting = await records.query<{ local_id: string }>(
    `select local_id from waiting_references
      where business_id = $1 and id = $2 and refers_to in ('pos_v3_payment_methods', 'gift_vouchers')
        and local_id = any($3)`,
    [sale.business_id, sale.id, [NO_CODE, ...parts.map(([method]) => methodKeyOf(method))]],
  )
  const names = waiting.map(({ local_id }) => local_id)
  return (
    sumOf(parts, ([method, amount]) => (names.includes(methodKeyOf(method)) ? readCents(amount) : 0)) +
    (names.includes(NO_CODE) ? await missingCents(records, sale) : 0)
  )
}

/** The bills that were short of a voucher which one of these has sold. */
export async function findPaidByVouchersOf(
  records: RecordWriter,
  sales: readonly ShopRecord[],
): Promise<number[]> {
  const codes: string[] = []
  const pause = pauses()
  for (const { gift_voucher_sales } of sales) {
    for (const { code } of normalizeGiftVoucherSales(gift_voucher_sales)) codes.push(compactVoucherCode(code))
    await pause()
  }
  if (codes.length === 0) return []
  const rows = await records.query<{ id: number }>(
    `select id from waiting_references where business_id = $1 and refers_to = 'gift_vouchers' and local_id = any($2)`,
    [sales[0]?.business_id, codes],
  )
  return rows.map(({ id }) => id)
}
