import { expect, test } from 'vitest'
import type { TableRow } from '../../../storage/database/schema'
import { resolveCategoryInput, resolveSupplierInput } from './typedNames'

const row = (fields: object): TableRow => ({ pk: '', ...fields })
const suppliers = [
  row({ server_id: 3, supplier_name: 'Lanka Traders' }),
  row({ local_id: 'a', supplier_name: 'New' }),
]

test.each([
  ['lanka traders ', {}, { kind: 'keep', resolvedSupplierId: 3 }],
  ['', {}, { kind: 'keep', resolvedSupplierId: 3 }],
  ['New', {}, { kind: 'match', resolvedSupplierId: 'a', matchedName: 'New' }],
  ['Other', {}, { kind: 'needs_create', resolvedSupplierId: 3, typedName: 'Other' }],
  ['Other', { skipNewSupplierConfirm: true }, { kind: 'keep', resolvedSupplierId: 3 }],
  ['New', { optsSupplierName: 'Other' }, { kind: 'needs_create', typedName: 'Other' }],
])('the supplier "%s" %o means %o', (supplierQuery, options, meaning) => {
  const typed = { resolvedSupplierId: 3, supplierQuery, suppliers, ...options }
  expect(resolveSupplierInput(typed)).toMatchObject(meaning)
})

const categories = [
  row({ server_id: 1, category_name: 'Drinks' }),
  row({ server_id: 2, category_name: 'drinks' }),
  row({ local_id: 'a', category_name: 'Soap' }),
]

test.each([
  ['', 2, { kind: 'keep', resolvedCategoryId: 2 }],
  ['DRINKS', 2, { kind: 'match', resolvedCategoryId: 2 }],
  ['Drinks', 'a', { kind: 'match', resolvedCategoryId: '1' }],
  ['soap', 2, { kind: 'needs_server_id', resolvedCategoryId: 'a' }],
  ['Tea', 2, { kind: 'needs_create', resolvedCategoryId: '' }],
])('the category "%s" after %s means %o', (categoryQuery, categoryId, meaning) => {
  expect(resolveCategoryInput({ categoryId, categoryQuery, categories })).toMatchObject(meaning)
})
