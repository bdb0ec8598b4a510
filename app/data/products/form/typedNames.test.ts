/*
 * Types supplier names while supplier 3 is already chosen and checks which of the three kinds
 * comes back.
 */
import { expect, test } from 'vitest'
import { resolveSupplierInput } from './typedNames'

const suppliers = [
  { server_id: 3, supplier_name: 'Lanka Traders' },
  { local_id: 'a', supplier_name: 'New' },
]

test.each([
  ['lanka traders ', { kind: 'keep', resolvedSupplierId: 3 }],
  ['', { kind: 'keep', resolvedSupplierId: 3 }],
  ['New', { kind: 'match', resolvedSupplierId: 'a', matchedName: 'New' }],
  ['Other', { kind: 'needs_create', resolvedSupplierId: 3, typedName: 'Other' }],
])('the supplier "%s" means %o', (supplierQuery, meaning) => {
  const typed = { resolvedSupplierId: 3, supplierQuery, suppliers }
  // Only the fields named in a row are compared, so `typedName` goes unchecked for the kept ones.
  expect(resolveSupplierInput(typed)).toMatchObject(meaning)
})
