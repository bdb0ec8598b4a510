/*
 * Checks who is asked for an approval and which cards may give one, against the browser's own
 * storage. The questions are answered straight through the request in the till's approval layer,
 * without drawing the dialog.
 */
import { beforeEach, expect, test } from 'vitest'
import { signIn } from '../../auth/testing'
import { fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { createTillStore, type Till } from '../screen/tillStore'
import { checkPosActionAllowed } from './approval'
import { approvePosActionByEmployeeCard } from './approvers'

let till: Till
beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
  till = createTillStore({ id: 7, business_id: 1, branch_id: 2 })
})

/**
 * Undefined when no approval is being asked for.
 */
const asked = () => till.getState().layers.find(layer => layer.name === 'approval')?.data
const owner = { type: 'owner_admin', approver_type: 'owner_admin', approver_name: 'owner' } as const

test('without a cashier admin nobody is asked', async () => {
  expect(await checkPosActionAllowed(till, 'refund')).toBe(true)
})

test('a newer question refuses the older one, whose late answer approves nothing', async () => {
  till.setState({ hasCashierAdmin: true })
  const refund = checkPosActionAllowed(till, 'refund')
  // Taken before the second question opens, because from then on the approval layer holds the
  // newer request.
  const older = asked()
  const edit = checkPosActionAllowed(till, 'edit_bill')
  older?.approve(owner)
  expect([await refund, asked()?.action]).toEqual([false, 'edit_bill'])
  asked()?.approve(owner)
  expect([await edit, asked()]).toEqual([true, undefined])
})

// The rows fail at different steps: without the admin flag the employee lacks the right itself,
// while the inactive one passes that check and is turned down for not being among the current
// approvers.
test.each([
  [{}, 'Only a Cashier Admin can approve discounts'],
  [{ is_cashier_admin: 1, status: 'inactive' }, 'This employee cannot approve this action'],
  [{ is_cashier_admin: 1 }, 'Bina'],
])('the ID card of a cashier with %j', async (rights, answer) => {
  const qr_code = `&${'b'.repeat(19)}`
  await fill({ tables: [row('employees', 1, { name: 'Bina', is_pos_cashier: 1, qr_code, ...rights })] })
  // Both outcomes become one string, so a name and a refusal fit the same column.
  const outcome = approvePosActionByEmployeeCard(qr_code, 'discount')
  expect(
    await outcome.then(
      one => one.approver_name,
      error => error.message,
    ),
  ).toBe(answer)
})
