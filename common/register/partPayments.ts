import type { CashEntry } from '../records/fields/registers'
import { normalizePaymentMethod } from '../sale/classification'
import type { SalePayment } from '../sale/records'
import { PART_PAYMENT } from './registerCash'

/** What was paid towards a bill that is not finished. */
export type PartPayment = SalePayment & { local_id: string }

export const isPartPayment = (payment: SalePayment): payment is PartPayment =>
  Boolean(payment.local_id && payment.register_number)

/** How the drawer that has taken it lists it. */
export const partEntryOf = ({ local_id, amount, method, created_at }: PartPayment) =>
  ({
    ...{ local_id, amount, created_at, reason: PART_PAYMENT },
    method: normalizePaymentMethod(method),
  }) satisfies CashEntry
