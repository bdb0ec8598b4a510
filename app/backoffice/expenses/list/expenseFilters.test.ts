/*
 * Checks which days a preset stands for, and which expenses a set of filters lets through, in what
 * order. Today is passed in, so the results don't depend on the clock. Expenses 1 and 2 lie one
 * millisecond apart across midnight in Colombo, so a day border that is off by one shows up.
 */
import { expect, test } from 'vitest'
import type { Expense } from '../../../data/expenses/expenses'
import { daysOf, type Filters, filterExpenses, type Preset, thisMonth } from './expenseFilters'

test.each<[Preset, string, string, string]>([
  ['week', '2026-07-01', '2026-06-29', '2026-07-05'],
  ['week', '2026-06-29', '2026-06-29', '2026-07-05'],
  ['yesterday', '2026-07-01', '2026-06-30', '2026-06-30'],
  ['month', '2026-06-01', '2026-06-01', '2026-06-30'],
])('%s on %s', (preset, today, start, end) => {
  expect(daysOf(preset, today)).toEqual({ preset, start, end })
})

// Only the fields that are filtered by. The day in Colombo ends at 18:30 UTC.
const expenses = [
  {
    id: 1,
    amount: 250,
    expense_date: '2026-06-30T18:29:59.999Z',
    category: 'Others',
    register_number: 'REG-1',
  },
  {
    id: 2,
    amount: 90.5,
    expense_date: '2026-06-30T18:30:00.000Z',
    vendor_name: 'Silva',
    payment_method: 'Card',
  },
  { id: 3, amount: 10 },
  { id: 4, amount: 20, expense_date: 'some day' },
] as Expense[]

// Ids are compared in order, so sorting is checked too. Expense 3 has no time and drops out once a
// start or end is set; expense 4 has a time that cannot be read and stays.
test.each<[Partial<Filters>, number[]]>([
  [{}, [2, 1, 3, 4]],
  [{ sort: 'amount_asc' }, [3, 4, 2, 1]],
  [{ start: '2026-06-30', end: '2026-06-30' }, [1, 4]],
  [{ start: '2026-07-01' }, [2, 4]],
  [{ search: ' SILVA' }, [2]],
  [{ search: '90.5' }, [2]],
  [{ method: 'cash' }, [1, 3, 4]],
  [{ category: 'Others', register: 'REG-1' }, [1]],
])('%o shows %o', (filters, ids) => {
  const shown = filterExpenses(expenses, { ...thisMonth(), ...daysOf('all'), ...filters })
  expect(shown.map(({ id }) => id)).toEqual(ids)
})
