/*
 * Checks in a browser that a manager can save an edit of an employee whose PIN is left over from
 * his time as a cashier.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { signIn } from '../../../../auth/testing'
import { getLocalEmployees } from '../../../../data/employees/employees'
import { fill, row } from '../../../../storage/commits/testing'
import { withoutOfflineDB } from '../../../../storage/testing'
import { show } from '../../../../ui/testing'
import { EmployeeFormWizard } from './EmployeeFormWizard'

test('whoever is neither owner nor admin edits a former cashier who still has a PIN', async () => {
  await withoutOfflineDB()
  signIn({ role: 'manager' })
  // No longer a cashier, yet the hash is still there: an owner's save would take the PIN away
  // here, and a manager's must go through without trying to.
  const former = { name: 'Sunil', gender: 'male', is_pos_cashier: 0, pos_cashier_pin_hash: 'hash' }
  await fill({ tables: [row('employees', 7, former)] })
  const [sunil] = await getLocalEmployees()
  const onClose = vi.fn()
  show(<EmployeeFormWizard employee={sunil} onClose={onClose} />)
  await userEvent.click(page.getByLabelText('Home phone number'))
  await userEvent.keyboard('0812345678')
  await userEvent.click(page.getByRole('button', { name: 'Save changes' }))
  // Saving is asynchronous, so the closing is waited for, up to 10 seconds.
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled(), 10_000)
})
