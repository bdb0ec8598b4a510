import { expect, test } from 'vitest'
import { normalizeRegisterSessionStatus } from './registerSessions'
import { preserveTransactionPrintFields } from './transactions'

test.each([
  { row: { status: 'open', closed_at: 'null' }, status: 'open', closed_at: null },
  { row: { status: 'closed', updated_at: 'then' }, status: 'closed', closed_at: 'then' },
  { row: { status: 'open', closed_at: 'then' }, status: 'closed', closed_at: 'then' },
])('a register session $row', ({ row, ...expected }) => {
  expect(normalizeRegisterSessionStatus(row)).toMatchObject(expected)
})

test('a printed cheque stays printed when the server does not know it', () => {
  const stored = { cheque_print_status: 'printed', bank_name: 'A', pictures: '["a.jpg"]', notes: '' }
  const incoming = { amount: 5, cheque_print_status: null, bank_name: 'B', pictures: [] }
  expect(preserveTransactionPrintFields(stored, incoming)).toEqual({
    amount: 5,
    cheque_print_status: 'printed',
    bank_name: 'B',
    pictures: '["a.jpg"]',
  })
})
