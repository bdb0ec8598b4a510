/*
 * Checks that giving up a drawer signs the cashier out only when it names the same employee:
 * number 3 matches text '3', while 4 and null leave her signed in.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { setTillCashierSource, signOutOfDrawer } from './session'

test('with her drawer a cashier is signed out, with that of a colleague not', () => {
  const signOut = vi.fn()
  setTillCashierSource(() => ({ employee_id: '3' }), signOut)
  onTestFinished(() => setTillCashierSource(() => null))
  for (const employee_id of [4, null]) signOutOfDrawer({ employee_id })
  expect(signOut).not.toHaveBeenCalled()
  signOutOfDrawer({ employee_id: 3 })
  expect(signOut).toHaveBeenCalledOnce()
})
