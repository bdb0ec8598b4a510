import { readNumber } from '../../../../common/text/numbers'
import { readStoredJson } from '../../../../common/text/storedJson'
import { isRecord } from '../../../storage/outbox/payloadTimes'
import type { Row } from '../browse/viewerCells'

const OF_THE_DEVICE = /^(_.*|pk|id|server_id|table|entity|snapshot_epoch|updated_at|deleted_at)$/

/** All that the record says, so that nothing is lost that the server once had. */
export const contentOf = (row: Row): Record<string, unknown> =>
  Object.fromEntries(Object.entries(row).filter(([field]) => !OF_THE_DEVICE.test(field)))

/** The server gives a new item code. Labels with the old one go on scanning, unless the product has a bar code. */
export function productPayload(product: Row, opening: Row | undefined): Row {
  const { stock, ...fields } = contentOf(product)
  const code = String(product.item_code ?? '').trim()
  const takesCode = code !== '' && !String(product.barcode ?? '').trim()
  return {
    ...fields,
    ...(takesCode && { barcode: code }),
    _recover_preserve_item_code_as_barcode: takesCode,
    // Not what is in stock now: its deliveries and sales are booked again too.
    initial_stock: readNumber(opening?.quantity) ?? 0,
    ...(opening && {
      average_cost: opening.cost,
      supplier_bill_numeric_id: opening.bill_id,
      supplier_bill_local_id: opening.supplier_bill_local_id,
    }),
  }
}

export const supplierPayload = (supplier: Row): Row => ({
  ...contentOf(supplier),
  supplier_name: supplier.supplier_name || supplier.name || 'Recovered supplier',
  is_active: supplier.is_active !== false,
})

/** Goods that were sold and later refunded, as against the line of a refund's receipt. */
export const wasRefunded = (line: Row) => Boolean(line.is_refund) && line.item_code !== 'REFUND'

export function salePayload(sale: Row, lines: readonly Row[]): Row {
  const { partial_payments, cart, cart_data, ...fields } = contentOf(sale)
  // A line marked as refunded would take no goods, while the refund's own movement brings them back.
  const items = lines.map(line => ({ ...contentOf(line), ...(wasRefunded(line) && { is_refund: false }) }))
  return {
    ...fields,
    status: sale.status || 'completed',
    is_recovered: true,
    items,
    // The receipt of a refund names by what was paid back. Nothing came in.
    payments: sale.refund_id ? null : paymentsOf(sale),
  }
}

function paymentsOf({ payments, partial_payments, payment_method, paid_amount }: Row): Row[] | null {
  const list = [payments, partial_payments].find(one => Array.isArray(one) && one.length > 0)
  const isPaid = payment_method && Number(paid_amount) > 0
  const given = Array.isArray(list) ? list : isPaid && readMethods(String(payment_method), paid_amount)
  if (!Array.isArray(given)) return null
  return given
    .map(({ method, amount, amount_applied, voucher_code }: Row) => ({
      method: method || 'cash',
      amount: readNumber(amount_applied ?? amount) ?? 0,
      ...(Boolean(voucher_code) && { voucher_code }),
    }))
    .filter(({ amount }) => amount > 0)
}

/** A bill that was paid in several ways names them as JSON, each with its amount. */
function readMethods(text: string, paid: unknown): Row[] {
  const amounts = readStoredJson(text)
  if (isRecord(amounts)) return Object.entries(amounts).map(([method, amount]) => ({ method, amount }))
  return [{ method: text.toLowerCase(), amount: paid }]
}
