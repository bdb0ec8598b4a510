/*
 * Compares the typed name with the chosen supplier first, then with the whole list, and answers
 * with a `kind` for the caller to branch on.
 */
import { plainText } from '../../../../common/text/cleanText'
import { entityRefId, matchesEntityRef } from '../../records/shopRows'
import type { Supplier } from '../../suppliers/suppliers'

// What a name typed into the product form means: the record chosen before, another one, or one still to be made.

type Reference = string | number | null | undefined

export function resolveSupplierInput({
  resolvedSupplierId,
  supplierQuery,
  suppliers,
}: {
  resolvedSupplierId: Reference
  supplierQuery?: string
  suppliers: readonly Partial<Supplier>[]
}) {
  const typedName = (supplierQuery || '').trim()
  const key = plainText(typedName)
  // Looked up before the search by name: where two suppliers share a name, that search would
  // switch to the first of them.
  const chosen = suppliers.find(supplier => matchesEntityRef(supplier, resolvedSupplierId))
  if (!key || plainText(chosen?.supplier_name) === key) {
    return { kind: 'keep', resolvedSupplierId, typedName } as const
  }
  const named = suppliers.find(supplier => plainText(supplier.supplier_name) === key)
  // The id is still that of the supplier chosen before.
  if (!named) return { kind: 'needs_create', resolvedSupplierId, typedName } as const
  const matchedName = named.supplier_name?.trim()
  return { kind: 'match', resolvedSupplierId: entityRefId(named), typedName, matchedName } as const
}
