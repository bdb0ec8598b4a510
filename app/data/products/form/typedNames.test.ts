import { expect, test } from 'vitest'
import type { TableRow } from '../../../storage/database/schema'
import { resolveSupplierInput } from './typedNames'

const row = (fields: object): TableRow => ({ pk: '', ...fields })
const suppliers = [
  row({ server_id: 3, supplier_name: 'Lanka Traders' }),
  row({ local_id: 'a', supplier_name: 'New' }),
]

test.each([
  ['lanka traders ', { kind: 'keep', resolvedSupplierId: 3 }],
  ['', { kind: 'keep', resolvedSupplierId: 3 }],
  ['New', { kind: 'match', resolvedSupplierId: 'a', matchedName: 'New' }],
  ['Other', { kind: 'needs_create', resolvedSupplierId: 3, typedName: 'Other' }],
])('the supplier "%s" means %o', (supplierQuery, meaning) => {
  const typed = { resolvedSupplierId: 3, supplierQuery, suppliers }
  expect(resolveSupplierInput(typed)).toMatchObject(meaning)
})
