import { readCents, toCents, toRupees } from '../money'
import { isCharge, isExchangeReturn, isQuickItem, isRefundLine } from '../sale/lineKinds'
import type { StoredSaleLine } from '../sale/records'
import { readNumber } from '../text/numbers'
import { describeVoucherLineValidity, stripVoucherValiditySuffix } from '../vouchers/saleLines'
import type { ReceiptItem } from './receiptPayload'

const textOf = (value: unknown) => String(value ?? '').trim()

/** The lines of the bill in its order, none left out: equal lines are sold twice. `soldOn`: the bill's business day. */
export function toReceiptItem(line: StoredSaleLine, soldOn: string): ReceiptItem {
  const quantity = readNumber(line.quantity ?? line.qty) ?? 1
  const price = readNumber(line.unit_price ?? line.price) ?? 0
  const discount = readCents(line.discount_amount)
  // Other lines carry the word for their kind in place of a code.
  const isGoods = ![isCharge, isExchangeReturn, isQuickItem, isRefundLine].some(isKind => isKind(line))
  const total = readCents(line.line_total) || toCents(quantity * price) - discount
  const name = textOf(line.product_name || line.name)
  const validity_note = describeVoucherLineValidity(line, soldOn)
  return {
    name,
    ...(validity_note && { name: stripVoucherValiditySuffix(name), validity_note }),
    variant_name: textOf(line.variant_name || line.variantName || line.variant),
    item_code: isGoods ? textOf(line.item_code || line.code) : '',
    quantity,
    price,
    total: toRupees(total),
    discount: toRupees(discount),
    warranty: textOf(line.warranty) || null,
    is_exchange: Boolean(line.is_exchange),
    is_exchange_return: isExchangeReturn(line),
  }
}
