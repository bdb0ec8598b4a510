/*
 * Checks whether an expense may be booked on the open register of a cashier, depending on who is
 * signed in and whether the till is locked. Each row sets up an account, an employee and the state
 * of the window, then writes one expense of 50. It either lands on REG-1 or is refused with the
 * cashier's name.
 */
import { expect, test } from 'vitest'
import { authService } from '../../auth/authService'
import { newToken, person } from '../../auth/testing'
import { createExpense } from '../../data/expenses/expenseWrites'
import { listRecords } from '../../data/records/listRecords'
import { setTillCashierSource } from '../../data/registers/session'
import { fill, row, shop } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import {
  isDrawerLocked,
  readPosCashierSession,
  setPosCashierSession,
  temporaryLogoffPosCashier,
} from './cashierSession'

const staff = { role: 'cashier', is_owner: false }
/**
 * The last row takes away only the flag and keeps the hash: compared with the fourth, the flag
 * alone turns the refusal into a booking.
 */
const bina = row('employees', 31, { name: 'Bina', is_pos_cashier: true, pos_cashier_pin_hash: 'a hash' })

test.each([
  ['she is signed in', staff, bina, 'signedIn', true],
  ['she has locked the till', staff, bina, 'locked', false],
  ['she has locked the till of the owner', {}, bina, 'locked', false],
  ['staff open another window', staff, bina, 'new', false],
  ['the owner is in the office', {}, bina, 'new', true],
  ['nobody has a PIN any more', staff, { ...bina, is_pos_cashier: false }, 'new', true],
])(
  'an expense comes out of the drawer of a cashier, or not, when %s',
  async (_when, role, cashier, window, may) => {
    sessionStorage.clear()
    localStorage.clear()
    await withoutOfflineDB()
    setTillCashierSource(readPosCashierSession, undefined, isDrawerLocked)
    const user = person({ id: 7, ...shop, ...role })
    await authService.signIn({ token: newToken(), user })
    // It lies under account 7, which is signed in, but belongs to employee 31, so the account
    // alone cannot settle the outcome.
    const drawer = {
      register_number: 'REG-1',
      status: 'open',
      cashier_id: 7,
      opened_at: '2026-03-01T09:00:00Z',
    }
    await fill({
      tables: [cashier, row('cash_registers', 1, { ...drawer, employee_id: 31, employee_name: 'Bina' })],
    })
    const [employee] = await listRecords('employees')
    // A lock needs a cashier who signed in first; "new" has neither.
    if (employee && window !== 'new') setPosCashierSession(employee, user)
    if (window === 'locked') temporaryLogoffPosCashier()

    // Not awaited yet, so that either outcome can be checked below.
    const expense = createExpense({ category: 'Others', amount: 50, notes: 'Tea' })
    if (may) expect(await expense).toMatchObject({ register_number: 'REG-1' })
    else await expect(expense).rejects.toThrow('The register of Bina is locked.')
  },
)
