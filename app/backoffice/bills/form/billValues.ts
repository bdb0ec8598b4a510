/*
 * Gives the bill forms their values, checks and supplier choices. A form carries a supplier as his
 * `keyOf`: `supplierOptions` puts it into the choices, and `requireSupplier` turns the chosen one
 * back into a record. `failingAs` goes around the saving and turns each failure into a `Refusal`.
 */
import { Refusal } from '../../../../common/refusal'
import { keyOf } from '../../../data/records/links'
import { listRecords, type RecordOf } from '../../../data/records/listRecords'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import type { Faults } from '../../../ui/form/useForm'

export type Supplier = RecordOf<'suppliers'>

export interface BillValues {
  /** His `keyOf`. */
  supplier: string
  bill_date: string
  bill_amount: number | null
  description: string
  bill_images: string[]
}

export function checkBill(
  values: BillValues,
  missing: { supplier: string; date: string },
): Faults<BillValues> {
  // False stands for no fault. An empty amount counts as 0 and fails like a negative one; the
  // negated `> 0` also catches NaN, which `<= 0` would let through.
  return {
    supplier: !values.supplier && missing.supplier,
    bill_date: !values.bill_date && missing.date,
    bill_amount: !(Number(values.bill_amount) > 0) && 'Please enter a valid bill amount',
  }
}

/** Those that a bill can be given to, by name. */
export async function listBillSuppliers(): Promise<Supplier[]> {
  const suppliers = await listRecords('suppliers')
  // Only an explicit false shuts a supplier out; one without the field stays.
  return suppliers
    .filter(supplier => supplier.is_active !== false)
    .sort((a, b) => (a.supplier_name ?? '').localeCompare(b.supplier_name ?? ''))
}

export const supplierOptions = (suppliers: readonly Supplier[]) =>
  suppliers.map(supplier => ({ value: keyOf(supplier), label: supplier.supplier_name }))

/** Another device may have deleted him while the form was open. */
export function requireSupplier(suppliers: readonly Supplier[], key: string): Supplier {
  const supplier = suppliers.find(one => keyOf(one) === key)
  if (!supplier) throw new Refusal('Supplier is missing')
  return supplier
}

/** Says what failed in front of why. */
export async function failingAs<Result>(what: string, work: () => Promise<Result>): Promise<Result> {
  try {
    // Without `await` a rejected promise would leave the `try` before `catch` could see it.
    return await work()
  } catch (cause) {
    // A `Refusal` is an expected answer and is not logged; anything else is.
    if (!(cause instanceof Refusal)) console.error(`${what}:`, cause)
    throw new Refusal(`${what}: ${errorMessage(cause) || 'Unknown error'}`, { cause })
  }
}
