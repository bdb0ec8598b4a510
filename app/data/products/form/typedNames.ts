import { isServerId } from '../../../../common/records/ids'
import { plainText } from '../../../../common/text/cleanText'
import type { TableRow } from '../../../storage/database/schema'
import { entityRefId, matchesEntityRef } from '../../records/shopRows'
import { type Category, findCategoryByName } from '../../suppliers/categories'

// What a name typed into the product form means: the record chosen before, another one, or one still to be made.

type Reference = string | number | null | undefined
type Supplier = Partial<TableRow> & { supplier_name?: string | null }

export function resolveSupplierInput({
  resolvedSupplierId,
  supplierQuery,
  suppliers,
  optsSupplierName,
  skipNewSupplierConfirm,
}: {
  resolvedSupplierId: Reference
  supplierQuery?: string
  suppliers: readonly Supplier[]
  optsSupplierName?: string
  skipNewSupplierConfirm?: boolean
}) {
  const typedName = (optsSupplierName || supplierQuery || '').trim()
  const key = plainText(typedName)
  const chosen = suppliers.find(supplier => matchesEntityRef(supplier, resolvedSupplierId))
  if (skipNewSupplierConfirm || !key || plainText(chosen?.supplier_name) === key) {
    return { kind: 'keep', resolvedSupplierId, typedName } as const
  }
  const named = suppliers.find(supplier => plainText(supplier.supplier_name) === key)
  if (!named) return { kind: 'needs_create', resolvedSupplierId, typedName } as const
  const matchedName = named.supplier_name?.trim()
  return { kind: 'match', resolvedSupplierId: entityRefId(named), typedName, matchedName } as const
}

/** A category that the server does not know yet must be synced before a product can name it. */
export function resolveCategoryInput({
  categoryId,
  categoryQuery,
  categories,
}: {
  categoryId: Reference
  categoryQuery?: string
  categories: readonly Category[]
}) {
  const typedName = (categoryQuery ?? '').trim()
  if (!typedName) return { kind: 'keep', resolvedCategoryId: categoryId, typedName } as const
  const named = findCategoryByName(categories, typedName)
  if (!named) return { kind: 'needs_create', resolvedCategoryId: '', typedName } as const
  const namedId = entityRefId(named)
  if (!isServerId(namedId))
    return { kind: 'needs_server_id', resolvedCategoryId: namedId, typedName } as const
  const chosen = categories.find(category => matchesEntityRef(category, categoryId))
  const isChosen = isServerId(categoryId) && plainText(chosen?.category_name) === plainText(typedName)
  return { kind: 'match', resolvedCategoryId: isChosen ? categoryId : namedId, typedName } as const
}

type Bill = Partial<TableRow>

export function resolveSupplierBillRef({
  supplierBillNumericId,
  selectedBill,
  supplierBillStringId,
  supplierBillRowStableKey,
}: {
  supplierBillNumericId?: Reference
  selectedBill?: Bill | null
  supplierBillStringId?: string | null
  supplierBillRowStableKey: (bill: Bill) => string
}): string {
  return String(
    supplierBillNumericId ||
      (selectedBill && supplierBillRowStableKey(selectedBill)) ||
      supplierBillStringId ||
      '',
  )
}
