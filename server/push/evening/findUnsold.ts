/*
 * Adds up, for each bill of the span, what it says was paid by vouchers that are known but not
 * sold. The codes of all the bills are looked up in one go, and unsoldCents judges each bill
 * against that map, with codes compacted on both sides so that they match. findUnseen takes the
 * same sum off its own, so that this money is not told twice.
 */
import { readCents, sumOf } from '../../../common/money'
import { splitPaymentAmount } from '../../../common/sale/classification'
import { readStoredList } from '../../../common/text/storedJson'
import { compactVoucherCode } from '../../../common/vouchers/codes'
import type { GiftVoucher } from '../../../common/vouchers/voucher'
import type { Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import { isVoucherMethod } from '../../records/effects/paidBy'
import { findVouchersByCode } from '../../vouchers/store'
import { addedIn, isWithin, type Row, type Span, type Strays, WITH_CHANGES, wasEdited } from './strays'

/** What was paid by gift vouchers whose sale has not come since. */
export async function findUnsold(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<Row>(
    `select ${WITH_CHANGES}, data->'gift_vouchers' as gift_vouchers from sales
      where business_id = $1 and deleted_at is null and change_no > $2
        and (created_no > $2 and created_no <= $3 or ${wasEdited('$2', '$3')})
        and length(data->>'gift_vouchers') > 2
      order by id`,
    span,
  )
  const codes = rows.flatMap(spentOn).map(({ code }) => compactVoucherCode(code))
  const vouchers = codes.length > 0 ? await findVouchersByCode(queries, span[0], codes) : []
  const byCode = vouchersByCode(vouchers)
  // Infinity never wins the Math.min below, so a new bill counts in full. An older one counts at
  // most what addedIn finds: with 500 unsold and 200 added, 200.
  const newCents = (row: Row) =>
    isWithin(span, row.created_no) ? Number.POSITIVE_INFINITY : addedIn(span, row, byVoucherCents)
  return {
    title: 'Paid by a voucher whose sale has not come',
    taken: rows.map(row => ({ ...row, cents: Math.min(unsoldCents(row, byCode), newCents(row)) })),
  }
}

const spentOn = ({ gift_vouchers }: Fields) => readStoredList<Fields>(gift_vouchers)

const byVoucherCents = ({ payment_method, total_amount }: Fields) =>
  sumOf(Object.entries(splitPaymentAmount(payment_method, total_amount)), ([method, amount]) =>
    isVoucherMethod(method) ? readCents(amount) : 0,
  )

export const vouchersByCode = (vouchers: readonly GiftVoucher[]) =>
  new Map(vouchers.map(voucher => [compactVoucherCode(voucher.code), voucher]))

/** What a bill says was paid by those of its vouchers that nobody has bought. */
export const unsoldCents = (bill: Fields, vouchers: ReturnType<typeof vouchersByCode>) =>
  sumOf(spentOn(bill), ({ code, amount }) => {
    const voucher = vouchers.get(compactVoucherCode(code))
    if (!voucher || voucher.sold_at) return 0
    // An edit books nothing. What the shop has put on a voucher may be spent.
    const isBooked = voucher.booked_sales.includes(String(bill.local_id))
    // A booked bill is in the movements already and must not come off twice. Unbooked, 300 on a
    // voucher whose movements sum to 500 leaves 200 and counts nothing; with 100 it leaves -200,
    // and the whole 300 counts.
    const leftCents = readCents(voucher.movement_sum) - (isBooked ? 0 : readCents(amount))
    return leftCents < 0 ? readCents(amount) : 0
  })
