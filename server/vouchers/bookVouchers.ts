import { readCents, toRupees } from '../../common/money'
import type { ShopRecord } from '../../common/records/kinds'
import { readStoredList } from '../../common/text/storedJson'
import { compactVoucherCode } from '../../common/vouchers/codes'
import { applyVoucherMove, type VoucherMove, voucherMovesOf } from '../../common/vouchers/moves'
import { getGiftVoucherCodeFromLine } from '../../common/vouchers/saleLines'
import { formatVoucherMoney, type GiftVoucher } from '../../common/vouchers/voucher'
import type { Conflict, Fields } from '../records/effects/effects'
import type { RecordWriter } from '../records/write'
import { addMovements, findVouchersByCode, type Movement, readZone, storeVouchers } from './store'

type Bill = Pick<ShopRecord, 'business_id' | 'id' | 'local_id' | 'created_at'> & Fields

/**
 * Books the vouchers that new bills of one business sell and spend. The customer has left, so nothing is refused: what
 * should not have been possible is written onto the bill, which must not be stored before this.
 */
export async function bookVouchers(records: RecordWriter, bills: Bill[]): Promise<void> {
  const moves = bills.flatMap(bill => voucherMovesOf(bill).map(move => ({ bill, move })))
  const businessId = moves[0]?.bill.business_id
  if (!businessId) return
  const zone = await readZone(records, businessId)
  const codes = moves.map(({ move }) => move.code)
  const found = await findVouchersByCode(records, businessId, codes)
  const vouchers = new Map(found.map(voucher => [compactVoucherCode(voucher.code), voucher]))
  const movements: Movement[] = []
  const unspent = new Map(bills.map(bill => [bill, centsForVouchers(bill)]))

  for (const { bill, move } of moves) {
    const before = vouchers.get(move.code)
    const bill_number = String(bill.sale_number ?? '') || null
    const paidCents = Math.min(unspent.get(bill) ?? 0, readCents(before?.initial_value))
    const isReduced = before !== undefined && isReducedBy(bill, before, paidCents)
    const trouble = before ? troubleOf(before, move, paidCents, isReduced) : 'is not known'
    if (trouble) {
      const sentence = `Gift voucher ${before?.code ?? move.code} on bill ${bill_number} ${trouble}.`
      bill.gift_voucher_conflict = [bill.gift_voucher_conflict, sentence].filter(Boolean).join(' ')
    }
    if (!before) continue
    const isFirstSale = move.sold && !before.sold_at
    const isUnpaid = isFirstSale && !isReduced && paidCents < readCents(before.initial_value)
    const worth = isFirstSale ? toRupees(paidCents) : before.initial_value
    const voucher = isUnpaid
      ? withoutSale(before, move, paidCents)
      : {
          ...applyVoucherMove({ ...before, initial_value: worth }, move, zone),
          initial_value: before.initial_value,
          ...(isFirstSale && { sold_sale_id: bill.id }),
        }
    vouchers.set(move.code, voucher)
    if (isFirstSale) unspent.set(bill, (unspent.get(bill) ?? 0) - paidCents)
    movements.push({
      voucher,
      type: move.sold ? 'sale' : 'redeem',
      amount: isFirstSale
        ? toRupees(paidCents)
        : toRupees(Math.abs(readCents(voucher.movement_sum) - readCents(before.movement_sum))),
      bill_number,
      note: trouble && `The voucher ${trouble}`,
      created_at: move.at,
    })
  }
  await storeVouchers(records, [...vouchers.values()])
  await addMovements(records, movements)
}

/** What a bill leaves for the vouchers on it, once its goods are paid. */
function centsForVouchers(bill: Bill): number {
  let [goods, returned] = [0, 0]
  for (const line of readStoredList<Fields>(bill.items)) {
    const cents = readCents(line.line_total)
    if (cents < 0) returned -= cents
    else if (!getGiftVoucherCodeFromLine(line)) goods += cents
  }
  const goodsPaid = Math.max(0, goods - Math.max(0, readCents(bill.discount_amount)))
  return Math.max(0, readCents(bill.total_amount) + returned - goodsPaid)
}

/** Older tills take a discount on the bill off its vouchers too. The customer has paid the rest, and holds the card. */
const isReducedBy = (bill: Bill, voucher: GiftVoucher, paidCents: number): boolean => {
  const missing = readCents(voucher.initial_value) - paidCents
  return paidCents > 0 && missing > 0 && missing <= readCents(bill.discount_amount)
}

/** The bill did not pay for it, so it stays unsold. What was paid tells a later bill that no sale is on its way. */
const withoutSale = (voucher: GiftVoucher, { saleLocalId }: VoucherMove, paidCents: number): GiftVoucher => ({
  ...voucher,
  booked_sales: [...new Set([...voucher.booked_sales, saleLocalId])],
  sold_amount: toRupees(paidCents),
})

function troubleOf(
  voucher: GiftVoucher,
  move: VoucherMove,
  paidCents: number,
  isReduced: boolean,
): string | null {
  const worth = readCents(voucher.initial_value)
  if (voucher.status === 'cancelled') return 'had been cancelled'
  if (move.sold && voucher.sold_at) return 'had already been sold on another bill'
  if (move.sold && paidCents < worth) {
    const [paid, price] = [toRupees(paidCents), voucher.initial_value].map(formatVoucherMoney)
    return isReduced
      ? `is worth ${paid}, since a discount on the bill came off its price of ${price}`
      : `stays unsold, since ${paid} was paid for it in place of ${price}`
  }
  if (move.sold) return null
  const isSaleOnItsWay = !voucher.sold_at && voucher.sold_amount === null
  const left = readCents(voucher.movement_sum) + (isSaleOnItsWay ? worth : 0)
  const missing = move.spentCents - Math.max(0, left)
  return missing > 0 ? `was ${formatVoucherMoney(toRupees(missing))} short` : null
}

export async function findVoucherConflict(
  _records: unknown,
  sale: ShopRecord,
): Promise<Conflict | undefined> {
  const { gift_voucher_conflict: trouble, gift_vouchers, gift_voucher_sales } = sale
  if (!trouble) return undefined
  return {
    stored: { gift_voucher_conflict: trouble },
    wanted: { gift_vouchers, gift_voucher_sales },
    storedAt: sale.updated_at,
    message: `${trouble} The bill was kept: please check it.`,
  }
}
