import { readCents, toCents, toRupees } from '../money'
import { isCharge, isExchangeReturn, isQuickItem } from '../sale/lineKinds'
import type { StoredSaleLine } from '../sale/records'
import { readNumber } from '../text/numbers'
import { describeVoucherLineValidity, stripVoucherValiditySuffix } from '../vouchers/saleLines'
import type { ReceiptItem } from './receiptPayload'

const textOf = (value: unknown) => String(value ?? '').trim()

/** The lines of the bill in its order, none left out: equal lines are sold twice. `soldOn`: the bill's business day. */
export function toReceiptItem(line: StoredSaleLine, soldOn: string): ReceiptItem {
  const quantity = readNumber(line.quantity ?? line.qty) ?? 1
  const price = readNumber(line.unit_price ?? line.price) ?? 0
  // Goods of a bill that came back later are marked too, but keep their code and their discount.
  const isPaidBack = line.item_code === 'REFUND'
  // Other lines carry the word for their kind in place of a code.
  const isGoods = !isPaidBack && ![isCharge, isExchangeReturn, isQuickItem].some(isKind => isKind(line))
  const gross = toCents(quantity * price)
  const stored = readCents(line.line_total)
  // What is paid back names no discount, and is less than the price all the same.
  const discount = isPaidBack ? -Math.abs(gross) - stored : readCents(line.discount_amount)
  const total = stored || gross - discount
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
