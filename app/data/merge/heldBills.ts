import { plainText } from '../../../common/text/cleanText'
import { isRecord } from '../../storage/outbox/payloadTimes'
import { overlay, type Row, type Waiting } from './overlay'

const isEmpty = (value: unknown) => value === null || value === undefined || value === ''

export function isClosedHeldBill(bill: Row | null | undefined): boolean {
  return (
    Boolean(bill) && (Boolean(bill?.deleted_at) || ['deleted', 'retrieved'].includes(plainText(bill?.status)))
  )
}

/** Whether a closed bill went on at a till or was thrown away. */
export function resolveHeldBillDisposition(bill: Row): 'retrieved' | 'deleted' {
  const payments = paymentsOf(bill)
  const said = [bill.status, bill.held_disposition, payments.held_disposition, payments.status].map(plainText)
  return said.some(word => word === 'retrieved' || word === 'recovered') ? 'retrieved' : 'deleted'
}

function paymentsOf(bill: Row): Row {
  const payments = bill.payments ?? bill.payments_data
  return isRecord(payments) ? payments : {}
}

/**
 * A bill as the till reads it: the server keeps its lines and its discount under other names. What the row doesn't say
 * stays out, as it may be a part of a bill that is stored.
 */
export function normaliseHeldBillRow(bill: Row): Row {
  const cart = bill.cart ?? bill.cart_data
  const payments = paymentsOf(bill)
  const besides = isRecord(bill.payments_data) ? bill.payments_data : {}
  const given = {
    cart,
    items: cart,
    payments: bill.payments ?? bill.payments_data,
    discount_amount: payments.discount_amount ?? besides.discount_amount,
    tax_amount: payments.tax_amount ?? besides.tax_amount,
    customer: payments.customer ?? besides.customer,
    local_id: payments.local_id,
    client_created_at: payments.client_created_at,
  }
  const missing = Object.entries(given).filter(
    ([field, value]) => isEmpty(bill[field]) && value !== undefined,
  )
  return { ...bill, ...Object.fromEntries(missing) }
}

/** A bill that was closed stays closed: reopened by a late copy it could be paid twice. */
export function mergeHeldBill(stored: Row | null, incoming: Row, waiting: Waiting): Row {
  if (stored && isClosedHeldBill(stored) && !isClosedHeldBill(incoming)) return stored
  const bill = normaliseHeldBillRow(incoming)
  if (!isClosedHeldBill(bill)) return overlay(stored, bill, waiting)

  const hasLines = Array.isArray(bill.items) && bill.items.length > 0
  const lines = hasLines ? bill.items : (stored?.items ?? bill.items)
  const disposition = resolveHeldBillDisposition({
    ...bill,
    payments: { ...paymentsOf(stored ?? {}), ...paymentsOf(bill) },
  })
  return {
    ...stored,
    ...bill,
    items: lines,
    cart: lines,
    cart_data: lines,
    status: disposition,
    held_disposition: disposition,
    deleted_at: bill.deleted_at ?? stored?.deleted_at ?? bill.updated_at,
  }
}
