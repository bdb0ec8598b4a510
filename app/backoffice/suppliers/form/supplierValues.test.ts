/*
 * Checks that a line break inside a saved address becomes a comma and a space when the form's
 * values are built.
 */
import { expect, test } from 'vitest'
import type { RecordOf } from '../../../data/records/listRecords'
import { valuesOf } from './supplierValues'

test('an address that was entered in two lines keeps its words apart in one', () => {
  const supplier = { supplier_name: 'Lanka Soap', address: '12 Main Street\nKandy' } as RecordOf<'suppliers'>
  expect(valuesOf(supplier, undefined, []).address).toBe('12 Main Street, Kandy')
})
