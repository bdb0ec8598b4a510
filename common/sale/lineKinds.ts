import { isServerId } from '../records/ids'

/** Any line, as a form, a payload or a store holds it. */
interface Line {
  product_id?: unknown
  item_code?: unknown
  is_exchange_return?: unknown
  is_charge?: unknown
  is_quick_item?: unknown
  is_refund?: unknown
  _local_product_unresolved?: unknown
}

/** Gives back goods of an earlier bill, through an exchange token. */
export const isExchangeReturn = (line: Line) =>
  Boolean(line.is_exchange_return) || line.item_code === 'EXCH-RETURN'

/** Adds a named amount to the bill. */
export const isCharge = (line: Line) => Boolean(line.is_charge) || line.item_code === 'CHARGE'

/** Sells something that was entered by name and price. */
export const isQuickItem = (line: Line) => Boolean(line.is_quick_item) || line.item_code === 'QUICK-ITEM'

/** Belongs to the receipt of a refund. */
export const isRefundLine = (line: Line) => Boolean(line.is_refund) || line.item_code === 'REFUND'

/** The server can book a sale only once it knows every product sold; until then the sale waits on the device. */
export function shouldHoldSaleSync(lines: readonly Line[] | null | undefined): boolean {
  return (lines ?? []).some(line => {
    if (isServerId(line.product_id)) return false
    const needsNoProduct = isExchangeReturn(line) || isCharge(line) || isQuickItem(line) || isRefundLine(line)
    return Boolean(line._local_product_unresolved) || !needsNoProduct
  })
}
