import { resolveSupplierInput } from '../../../data/products/form/typedNames'
import { isLinked } from '../../../data/records/links'
import { listRecords } from '../../../data/records/listRecords'
import { entityRefId, matchesEntityRef } from '../../../data/records/shopRows'
import { type SupplierBill, supplierBillRowStableKey } from '../../../data/suppliers/billNumbers'
import { listLocalSupplierBills } from '../../../data/suppliers/bills'
import { listLocalSuppliers, type Supplier } from '../../../data/suppliers/suppliers'
import type { ProductFormStore } from '../state/store'

export const NO_BILL = { supplierBillNumericId: '', supplierBillStringId: '' }

/** Also by the key that it had before the server gave it a number. */
export const findBill = (bills: readonly Partial<SupplierBill>[], key: string) =>
  bills.find(bill => matchesEntityRef(bill, key))

export function chooseBill(form: ProductFormStore, bill: Partial<SupplierBill> | undefined): void {
  form.setState({
    supplierBillNumericId: supplierBillRowStableKey(bill),
    supplierBillStringId: bill?.bill_id ?? '',
  })
}

/** The chosen bill was given to another supplier meanwhile. The next goods on it come from the same one. */
export async function followBill(form: ProductFormStore): Promise<void> {
  const { supplierId, supplierBillNumericId: key } = form.getState()
  const [bills, suppliers] = await Promise.all([listRecords('supplier_bills'), listLocalSuppliers()])
  const bill = bills.find(one => matchesEntityRef(one, key))
  const supplier = bill && suppliers.find(one => isLinked(bill, 'supplier_id', one))
  if (!supplier || matchesEntityRef(supplier, supplierId)) return
  if (form.getState().supplierBillNumericId === key)
    form.setState({ supplierId: entityRefId(supplier), supplierQuery: supplier.supplier_name ?? '' })
}

/** His newest bill comes with him: that of the supplier before must not take his goods. */
export async function chooseSupplier(form: ProductFormStore, supplier: Partial<Supplier>): Promise<void> {
  const isSame = matchesEntityRef(supplier, form.getState().supplierId)
  const supplierId = entityRefId(supplier)
  form.setState({ supplierId, supplierQuery: supplier.supplier_name ?? '', ...(!isSame && NO_BILL) })
  if (isSame) return
  const [newest] = await listLocalSupplierBills(supplier).catch(() => [])
  const now = form.getState()
  if (now.supplierId === supplierId && !now.supplierBillNumericId) chooseBill(form, newest)
}

/**
 * Chooses whom the typed name means, before goods are booked on a bill. Null when nobody has it: the form then asks
 * whether to add him, and goes on with `goOn`.
 */
export async function settleSupplier(
  form: ProductFormStore,
  goOn: () => unknown,
): Promise<{ supplier?: Partial<Supplier> } | null> {
  const suppliers = await listLocalSuppliers()
  const { supplierId, supplierQuery } = form.getState()
  const typed = resolveSupplierInput({ resolvedSupplierId: supplierId, supplierQuery, suppliers })
  if (typed.kind === 'needs_create') {
    form.setState({ question: { about: 'supplier', name: typed.typedName, goOn } })
    return null
  }
  const supplier = suppliers.find(one => matchesEntityRef(one, typed.resolvedSupplierId))
  if (supplier) await chooseSupplier(form, supplier)
  return { supplier }
}
