import { isServerId } from '../../../common/records/ids'
import { overlay, type Row, type Waiting } from './overlay'

const isTrue = (value: unknown) => value === true || value === 1 || /^(1|true)$/i.test(String(value))

/** A refund known here is never forgotten: a late copy from before it would let the goods be refunded twice. */
const keptRefund = (stored: Row | null) => (isTrue(stored?.is_refund) ? { is_refund: true } : {})

const editTimeOf = (sale: Row) => Object(sale.original_bill_data).edited_at

export function mergeSale(stored: Row | null, incoming: Row, waiting: Waiting): Row {
  // Lines lie in rows of their own, and what was kept for sending the sale has served its purpose.
  const { items, cart, cart_data, _sale_sync_payload, _server_sync_hold, _peer_received, ...kept } =
    stored ?? {}
  const customer = incoming.customer_local_id
  const isCustomerKnownHere = !incoming.customer_id && !!customer && customer === kept.customer_local_id
  const merged = overlay(kept, incoming, waiting)
  // What only the selling till has noted is no longer true once another one has edited the bill.
  const isEditedElsewhere = stored && editTimeOf(merged) !== editTimeOf(stored)
  return {
    ...merged,
    ...(isEditedElsewhere && { partial_payments: null }),
    ...(isCustomerKnownHere && { customer_id: kept.customer_id }),
    // Another window or till may tell of a sale that waits here. Unmarked, it would be sent without its products.
    ...(Boolean(_server_sync_hold) && !isServerId(incoming.id) && { _server_sync_hold }),
    ...keptRefund(stored),
  }
}

export function mergeSaleLine(stored: Row | null, incoming: Row, waiting: Waiting): Row {
  const { _pending_server_sync, _local_deleted, status, ...kept } = stored ?? {}
  return { ...overlay(kept, incoming, waiting), ...keptRefund(stored) }
}

const COMPLETION = ['new_bill_number', 'completed_at', 'cash_register_id', 'register_number']

/** A token that paid for a bill can never pay again. */
export function mergeExchangeToken(stored: Row | null, incoming: Row, waiting: Waiting): Row {
  const merged = overlay(stored, incoming, waiting)
  const isCompleted = (row: Row | null) => String(row?.status).toLowerCase() === 'completed'
  if (!stored || !isCompleted(stored) || isCompleted(merged)) return merged
  const kept = COMPLETION.filter(field => !merged[field] && stored[field])
  return {
    ...merged,
    status: stored.status,
    ...Object.fromEntries(kept.map(field => [field, stored[field]])),
  }
}
