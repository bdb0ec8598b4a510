import { compactVoucherCode } from '../../../common/vouchers/codes'
import type { VoucherMove } from '../../../common/vouchers/moves'
import type { GiftVoucher } from '../../../common/vouchers/voucher'
import { GIFT_VOUCHERS, makePk } from '../database/schema'
import type { WriteTransaction } from '../database/writeTogether'

/** One voucher on this device. What it is worth is the server's record with `own` laid on top. */
export interface VoucherRow {
  pk: string
  table: typeof GIFT_VOUCHERS
  business_id: number
  /** Null while only a bill has named it, such as one that was held at another till. */
  voucher: GiftVoucher | null
  /** What bills of this device did to it and the server's record does not hold yet. */
  own: VoucherMove[]
}

export const voucherKey = (code: string) => makePk(GIFT_VOUCHERS, compactVoucherCode(code))

export async function readVoucherRow(
  tx: WriteTransaction,
  code: string,
  businessId: number,
): Promise<VoucherRow> {
  const pk = voucherKey(code)
  const stored = await tx.get<VoucherRow>('tables', pk)
  return stored ?? { pk, table: GIFT_VOUCHERS, business_id: businessId, voucher: null, own: [] }
}

/** In the commit of their sale: no crash leaves a voucher that has paid with its full balance. */
export async function noteVoucherMoves(
  tx: WriteTransaction,
  businessId: number,
  moves: readonly VoucherMove[],
) {
  for (const move of moves) {
    const row = await readVoucherRow(tx, move.code, businessId)
    tx.put('tables', { ...row, own: [...row.own, move] })
  }
}
