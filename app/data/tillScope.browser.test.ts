/*
 * Checks that work at the till stays with the user, business and branch it was started for. The
 * drafts are written to localStorage and read back under changed scopes, after a simulated power
 * cut and after damage to the stored text. The write guard and the selected cashier are then
 * tested for the same separation. Storage is emptied before each test, so no draft carries over.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { onAppEvent } from '../foundation/events'
import { lsColon } from '../foundation/slot'
import { restoreSettings } from '../storage/database/settingsCopy'
import { cutPowerAfter } from '../storage/testing'
import { readPosDraft, savePosDraft } from './cartDraft'
import {
  clearSelectedCashier,
  getSelectedCashierId,
  getSelectedCashRegisterNumber,
  setSelectedCashierFromSession,
} from './selectedCashier'
import { posScopeKey, requirePosWriteScope } from './tillScope'

const scope = { id: 7, business_id: 3, branch_id: 12 }

beforeEach(() => localStorage.clear())

test('a draft comes back to its own user and branch only', () => {
  savePosDraft(scope, { cart: [{ name: 'Soap' } as object], discountAmount: 50, notes: 'Gift' })
  // The branch given as text still finds the draft, because the scope key turns its parts into
  // strings. The line was saved without a business or branch and comes back with both.
  expect(readPosDraft({ ...scope, branch_id: '12' })).toMatchObject({
    cart: [{ name: 'Soap', business_id: 3, branch_id: 12 }],
    discountAmount: 50,
    notes: 'Gift',
  })
  expect(readPosDraft({ ...scope, id: 8 })).toBeNull()
  expect(readPosDraft({ ...scope, branch_id: 13 })).toBeNull()

  expect(() => savePosDraft(scope, { cart: [{ branch_id: 13 }] })).toThrow('another business or branch')
  // The refused save left the earlier draft in place.
  expect(readPosDraft(scope)?.cart).toHaveLength(1)

  // Without lines the discount and notes fall away, but the chosen customer stays.
  savePosDraft(scope, { cart: [], discountAmount: 50, notes: 'Gift', customer: { id: 1 } })
  expect(readPosDraft(scope)).toMatchObject({ discountAmount: 0, notes: '', customer: { id: 1 } })
  savePosDraft(scope, {})
  expect(readPosDraft(scope)?.customer).toBeNull()
})

test('a power cut loses nothing of the bill in progress, and what was emptied on purpose stays empty', async () => {
  const cart: object[] = [{ name: 'Soap' }]
  savePosDraft(scope, { cart })
  await cutPowerAfter(() => savePosDraft(scope, { cart: [...cart, { name: 'Rice' }] }))
  // The second save is missing from localStorage after the cut; restoreSettings brings its two
  // lines back.
  expect(readPosDraft(scope)?.cart).toHaveLength(1)
  await restoreSettings()
  expect(readPosDraft(scope)?.cart).toHaveLength(2)

  localStorage.clear()
  await restoreSettings()
  expect(readPosDraft(scope)).toBeNull()
})

test('a draft that was damaged, or holds a line of another branch, reads as none', () => {
  const key = lsColon(`pos:draft:${posScopeKey(scope)}`)
  savePosDraft(scope, { cart: [{}] })
  const stored = localStorage.getItem(key) ?? ''
  // The pattern ends with the bracket that closes the cart, so it changes the branch of the line
  // and not that of the scope.
  localStorage.setItem(key, stored.replace('"branch_id":12}],', '"branch_id":13}],'))
  expect(readPosDraft(scope)).toBeNull()
  // Text that is cut off is no valid JSON, and reading it must give null instead of throwing.
  localStorage.setItem(key, '{"scope"')
  expect(readPosDraft(scope)).toBeNull()
})

test('a write for another scope is refused; ids compare as text, and 0 is an id', () => {
  const context = { user_id: 7, business_id: 3, branch_id: 12 }
  // With no expected scope there is nothing to compare, and the same context object comes back.
  expect(requirePosWriteScope(context, null)).toBe(context)
  expect(requirePosWriteScope(context, { ...scope, branch_id: '12' })).toBe(context)
  expect(() => requirePosWriteScope(context, { ...scope, branch_id: 13 })).toThrow(
    'The business or branch changed. Reopen POS before saving.',
  )
  // A missing branch gives no scope key, so it cannot equal a complete scope.
  expect(() => requirePosWriteScope({ ...context, branch_id: null }, scope)).toThrow('Reopen POS')
  expect(posScopeKey({ ...scope, branch_id: 0 })).toBe('["7","3","0"]')
})

test('the cashier is selected for one branch, with the register he opened', () => {
  const heard = vi.fn()
  const stop = onAppEvent('selectedCashierChanged', heard)
  clearSelectedCashier()
  // Clearing when nobody is selected announces nothing.
  expect(heard).not.toHaveBeenCalled()

  const session = { cashier_id: 5, branch_id: 2, register_number: 'REG-1' }
  setSelectedCashierFromSession(session)
  expect([getSelectedCashierId(2), getSelectedCashierId(3)]).toEqual(['5', null])
  expect(getSelectedCashRegisterNumber(2)).toBe('REG-1')
  clearSelectedCashier()
  expect(getSelectedCashRegisterNumber(2)).toBeNull()
  expect(heard).toHaveBeenLastCalledWith({ cashierId: null, branchId: null })
  stop()
})
