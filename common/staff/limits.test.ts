/*
 * Tests the limits on changing a colleague's role, place and rights, and the permission list on
 * which they rest. The same four people serve most cases, and refusals are recognised by a part of
 * their sentence.
 */
import { expect, test } from 'vitest'
import type { Role } from '../records/kinds'
import { mergeGrants, type PlaceChanges, whyNotGrants, whyNotPlace } from './limits'
import { newStaffGrants, PAIRS, toGrantSet } from './permissions'

/**
 * All start at branch 1 with a new cashier's rights, so the cases of place differ only by role and
 * change.
 */
const person = (user_id: number, role: Role) => ({
  user_id,
  role,
  branch_id: 1,
  permissions: {},
  grants: newStaffGrants(),
})
const [owner, admin, cashier, other] = [
  person(1, 'owner'),
  person(2, 'admin'),
  person(3, 'cashier'),
  person(4, 'staff'),
]
const business = { members: [owner, admin, cashier, other], branchIds: [1, 2] }

// The order of the checks shows here: rank, own role, last owner, branches. A manager enters every
// branch, so that role would open branch 2, which the cashier cannot enter; a viewer stays in
// branch 1.
test.each<[typeof owner, typeof owner, PlaceChanges, string | null]>([
  [owner, owner, { role: 'admin' }, 'only owner'],
  [owner, owner, { is_active: false }, 'only owner'],
  [admin, owner, { is_active: false }, 'Only an owner'],
  [cashier, cashier, { role: 'staff' }, 'your own role'],
  [cashier, other, { role: 'admin' }, 'Only the owner or an admin'],
  [cashier, other, { role: 'manager' }, 'not open to you'],
  [cashier, other, { role: 'viewer' }, null],
  [admin, cashier, { role: 'admin' }, null],
])('a change of place, case %#', (actor, member, changes, refusal) => {
  // A null refusal stays null, so the allowed changes are compared with null itself.
  expect(whyNotPlace(actor, member, changes, business)).toEqual(refusal && expect.stringContaining(refusal))
})

test('nobody opens branches to come that will be closed to him', () => {
  const oneBranch = { ...business, branchIds: [1] }
  expect(whyNotPlace(cashier, other, { role: 'manager' }, oneBranch)).toContain('not open to you')
  expect(whyNotPlace(cashier, other, { role: 'viewer' }, oneBranch)).toBeNull()
})

test('nobody hands out more than he has', () => {
  const restriction = { module: 'pos', action: 'supervisor_refund', is_granted: true }
  const view = { module: 'products', action: 'view', is_granted: true }
  const actor = { ...cashier, grants: [view, restriction] }
  // Only the first is taken: the cashier lacks `edit`, `unknown` is not in PAIRS, and null is
  // skipped. The restriction was not sent but stays, because it binds him too.
  const wanted = [view, { ...view, action: 'edit' }, { ...view, action: 'unknown' }, null]
  expect(mergeGrants(actor, [restriction], wanted)).toEqual([view, restriction])
  expect(whyNotGrants(actor, cashier)).toBe('You cannot change your own rights.')
})

test('the right that needs no grant is withdrawn in so many words', () => {
  expect(toGrantSet(({ action }) => action === 'refund')).toEqual([
    { module: 'pos', action: 'refund', is_granted: true },
    { module: 'cash_registry', action: 'view_sales_summary', is_granted: false },
  ])
  // withGrantIds builds row ids from positions in PAIRS, so an entry put in the middle shifts
  // later ids. The 63 are 66 less the three withheld.
  expect(PAIRS).toHaveLength(66)
  expect(newStaffGrants()).toHaveLength(63)
})
