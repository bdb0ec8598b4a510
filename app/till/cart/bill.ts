import { newLocalId } from '../../../common/ids'
import type { Id, SalePayment, StoredSale } from '../../../common/sale/records'
import type { CartLine } from './line'

/** The customer on the bill: a stored customer, or what of one is known so far. */
export interface BillCustomer {
  id?: Id | null
  server_id?: number | null
  local_id?: string | null
  customer_name?: string | null
  phone?: string | null
  [field: string]: unknown
}

/** Everything of the bill in progress. Changed only by functions that give a new one. */
export interface Bill {
  /** New for every customer: whatever waited for an answer checks by it that its bill is still there. */
  billId: string
  lines: readonly CartLine[]
  customer: BillCustomer | null
  /** Off the whole bill, beside the discounts of its lines. */
  discountCents: number
  taxCents: number
  notes: string
  /** What was paid so far of a bill that is split. */
  partialPayments: readonly SalePayment[]
  /** The saved sale that this bill changes. */
  editingSale: StoredSale | null
  /** The `cart_item_id` of the selected line. */
  selectedLine: string | null
  /** The highest discount percent on the whole bill that was approved. */
  approvedDiscountPct: number
}

export function emptyBill(): Bill {
  return {
    billId: newLocalId(),
    lines: [],
    customer: null,
    discountCents: 0,
    taxCents: 0,
    notes: '',
    partialPayments: [],
    editingSale: null,
    selectedLine: null,
    approvedDiscountPct: 0,
  }
}
