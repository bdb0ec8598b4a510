/*
 * Tests searching, filtering, sorting and the counting of suppliers on three small bills that have
 * gone through `withSuppliers` first.
 */
import { expect, test } from 'vitest'
import type { Bill } from '../billTexts'
import type { Supplier } from '../form/billValues'
import { arrangeBills, countSuppliers, type Filters, NO_FILTERS, withSuppliers } from './billList'

// Only the fields that the list reads.
const bill = (id: number, bill_amount: number, more: Partial<Bill>) =>
  ({
    id,
    bill_amount,
    bill_date: `2026-08-0${id}`,
    created_at: `2026-08-0${id}T08:00:00.000Z`,
    ...more,
  }) as Bill
/**
 * Bills 1 and 2 name the same supplier, one by `id` and one by `local_id`. The supplier of bill 3
 * is not in the list. Bills 2 and 3 share an amount, so that sorting by amount has a tie to break.
 */
const bills = withSuppliers(
  [
    bill(1, 750.5, { supplier_id: 7, description: 'Soap' }),
    bill(2, 100, { supplier_local_id: 'acme', bill_images: ['/a.jpg'], description: ' ' }),
    bill(3, 100, { supplier_id: 8, bill_number: 'Bill-03' }),
  ],
  [{ id: 7, local_id: 'acme', supplier_name: 'Acme' } as Supplier],
)

// Each row holds the search, the changes to `NO_FILTERS` and the ids in the expected order.
test.each<[string, Partial<Filters>, number[]]>([
  ['', {}, [3, 2, 1]],
  ['75', {}, [1]],
  [' ACME ', { order: 'oldest' }, [1, 2]],
  ['bill-03', {}, [3]],
  ['', { supplier: 'acme', order: 'amountHigh' }, [1, 2]],
  ['', { order: 'amountLow' }, [3, 2, 1]],
  ['', { least: 100, most: 100 }, [3, 2]],
  ['', { from: '2026-08-02', to: '2026-08-02' }, [2]],
  ['', { hasPhotos: true }, [2]],
  ['', { hasNote: true }, [1]],
])('searching "%s" with %o', (search, filters, ids) => {
  expect(arrangeBills(bills, search, { ...NO_FILTERS, ...filters }).map(({ id }) => id)).toEqual(ids)
})

test('a supplier counts once, by whichever id his bills name him', () => {
  // Acme is one; the unlisted supplier 8 of bill 3 is the other.
  expect(countSuppliers(bills)).toBe(2)
})
