import { readCents, toRupees } from '../../common/money'
import type { ShopRecord } from '../../common/records/kinds'
import { compactVoucherCode } from '../../common/vouchers/codes'
import { applyVoucherMove, type VoucherMove, voucherMovesOf } from '../../common/vouchers/moves'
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

  for (const { bill, move } of moves) {
    const before = vouchers.get(move.code)
    const bill_number = String(bill.sale_number ?? '') || null
    const trouble = before ? troubleOf(before, move) : 'is not known'
    if (trouble) {
      const sentence = `Gift voucher ${before?.code ?? move.code} on bill ${bill_number} ${trouble}.`
      bill.gift_voucher_conflict = [bill.gift_voucher_conflict, sentence].filter(Boolean).join(' ')
    }
    if (!before) continue
    const isFirstSale = move.sold && !before.sold_at
    const voucher = { ...applyVoucherMove(before, move, zone), ...(isFirstSale && { sold_sale_id: bill.id }) }
    vouchers.set(move.code, voucher)
    movements.push({
      voucher,
      type: move.sold ? 'sale' : 'redeem',
      amount: toRupees(Math.abs(readCents(voucher.movement_sum) - readCents(before.movement_sum))),
      bill_number,
      note: trouble && `The voucher ${trouble}`,
      created_at: move.at,
    })
  }
  await storeVouchers(records, [...vouchers.values()])
  await addMovements(records, movements)
}

function troubleOf(voucher: GiftVoucher, move: VoucherMove): string | null {
  if (voucher.status === 'cancelled') return 'had been cancelled'
  if (move.sold) return voucher.sold_at ? 'had already been sold on another bill' : null
  // The bill that sold it may still be on its way.
  const left = readCents(voucher.movement_sum) + (voucher.sold_at ? 0 : readCents(voucher.initial_value))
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
