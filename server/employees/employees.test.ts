/*
 * Tests what guards the staff records of a shop: cashier PINs, the codes on staff cards, and who
 * may make or change an approver. Each test starts with its own `pushingShop`, changes employees
 * through sync pushes, and then looks at the HTTP answers and at the stored records. Hired members
 * play those with fewer rights than the owner.
 */
import { expect, test } from 'vitest'
import type { ShopRecord } from '../../common/records/kinds'
import { generateEmployeeQrCode, isCardOf } from '../../common/staff/cardCodes'
import { hire } from '../accounts/testing'
import { writeRecords } from '../records/write'
import { pushingShop } from '../sync/push/testing'
import { unique } from '../testing'

test('a PIN opens the till, approves what its owner may do, and cannot be guessed', async () => {
  const { owner, server, push, businessId, branchId } = await pushingShop()
  // The caller's fields come last and so override the defaults. The push answers with the server's
  // id for the local one, which the PIN route needs.
  const addCashier = async (fields: object) => {
    const local_id = unique('employee')
    const data = { name: 'Asha', is_pos_cashier: true, pos_cashier_pin: '4711', ...fields }
    const answer = await push([{ entity: 'employee', action: 'create', local_id, data }])
    return answer.new_ids[local_id] as number
  }
  const staff = await hire(server, businessId, branchId, 'cashier')
  // Without `required_action` only the PIN is checked. With it, the employee must also be allowed
  // to approve that action.
  const check = (employee_id: number, pin: string, required_action?: string) =>
    staff.call('POST', '/api/v1/employees/verify-cashier-pin', { employee_id, pin, required_action })
  const asha = await addCashier({ pos_allow_refund: true, linked_user_id: owner.person.id })

  expect(await check(asha, '4711')).toMatchObject({
    status: 200,
    body: { success: true, employee_id: asha, linked_user_id: owner.person.id, name: 'Asha' },
  })
  // Asha was given `pos_allow_refund` and nothing else, so one action passes. The made-up
  // 'anything' shows that an unknown action is refused, not waved through.
  const approvals = ['refund', 'exchange', 'discount', 'employees_admin', 'anything']
  const answers = await Promise.all(approvals.map(action => check(asha, '4711', action)))
  expect(answers.map(({ status }) => status)).toEqual([200, 403, 403, 403, 403])

  // Both new employees have the PIN 4711 that is entered here, so a refusal can only come from the
  // status or from the missing cashier flag.
  for (const others of [{ status: 'INACTIVE' }, { is_pos_cashier: false }]) {
    expect((await check(await addCashier(others), '4711')).status).toBeGreaterThan(400)
  }

  // Fifteen right entries at once outnumber the ten misses that close the PIN below, so this would
  // fail if right entries counted towards the limit.
  const right = await Promise.all(Array.from({ length: 15 }, () => check(asha, '4711')))
  expect(right.filter(({ status }) => status !== 200)).toEqual([])
  for (let misses = 0; misses < 10; misses++)
    expect(await check(asha, '0000')).toMatchObject({ status: 403, body: { detail: 'Invalid PIN' } })
  // Even the right PIN is now answered with 429, so the answer no longer tells whether a guess was
  // right.
  expect(await check(asha, '4711')).toMatchObject({ status: 429 })
})

test('the code of a card that approves is read by staff managers alone, and lies on no other device', async () => {
  const { owner, server, push, stored, businessId, branchId } = await pushingShop()
  const clerk = await hire(server, businessId, branchId, 'cashier')
  // The clerk's membership is found by the user's id, but the permissions below are addressed by
  // the id of the membership itself.
  const member = (await stored('business_users')).find(({ user_id }) => user_id === clerk.person.id)
  // Emptied before the clerk asks for the card, so that the 403 at the end is tested for a member
  // without any permission items.
  await writeRecords(server.database, businessId, records =>
    records.update('user_permissions', { business_id: businessId, id: Number(member?.id) }, { items: [] }),
  )
  const [code, local_id] = [generateEmployeeQrCode(), unique('employee')]
  const data = { name: 'Asha', is_pos_cashier: true, is_cashier_admin: true, qr_code: code }
  const { new_ids } = await push([{ entity: 'employee', action: 'create', local_id, data }])
  const [asha] = await stored('employees')
  // The whole record is searched as text, so the code may not turn up under any field. The next
  // check shows that what is stored still suffices to recognize the card.
  expect(JSON.stringify(asha)).not.toContain(code)
  expect(isCardOf(asha ?? {}, code)).toBe(true)

  const path = `/api/v1/employees/${new_ids[local_id]}/card`
  expect(await owner.call('GET', path)).toMatchObject({ status: 200, body: { code } })
  expect((await clerk.call('GET', path)).status).toBe(403)
})

test('a card that others could read approves nothing once its owner does', async () => {
  const { owner, push, stored } = await pushingShop()
  const [open, own] = [generateEmployeeQrCode(), generateEmployeeQrCode()]
  const local_id = unique('employee')
  // All changes share one `local_id`, so each update reaches the employee that the first call
  // creates.
  const change = (data: Record<string, unknown>, action: 'create' | 'update' = 'update') =>
    push([{ entity: 'employee', action, local_id, data }])
  const { new_ids } = await change({ name: 'Asha', qr_code: open }, 'create')
  // An edit that has nothing to do with the card leaves it valid while Asha approves nothing.
  await change({ position: 'Cook' })
  expect(isCardOf((await stored('employees'))[0] ?? {}, open)).toBe(true)

  // The step that makes her an approver must drop the old card in both forms, the code and its
  // hash, or whoever had read the code could approve with it.
  await change({ is_pos_cashier: true, is_cashier_admin: true })
  expect((await stored('employees'))[0]).toMatchObject({ qr_code: null, qr_code_hash: null })
  await change({ qr_code: own })
  // A further edit of an approver must not drop the card again: only the change into an approver
  // does, and `own` was set after it.
  await change({ position: 'Manager' })
  expect(isCardOf((await stored('employees'))[0] ?? {}, own)).toBe(true)
  expect((await owner.call('GET', `/api/v1/employees/${new_ids[local_id]}/card`)).body).toEqual({ code: own })
})

test('whoever edits staff makes nobody an approver, and takes no place of one', async () => {
  const { server, push, stored, businessId, branchId } = await pushingShop()
  const by = await hire(server, businessId, branchId, 'manager')
  // The local id doubles as the name, which makes every employee distinct. The entry is only built
  // here, so that several can go into one push.
  const employee = (action: 'create' | 'update', fields: object) => {
    const local_id = unique('employee')
    return { entity: 'employee', action, local_id, data: { name: local_id, ...fields } }
  }
  const cashier = { is_pos_cashier: 1, pos_cashier_pin: '4711', pos_allow_refund: 0 }
  // Asha is a cashier admin with a card, while Bina is a plain cashier with a PIN. The refused
  // edits try to lift Bina up or to take Asha away.
  const [asha, bina] = [
    employee('create', { ...cashier, is_cashier_admin: 1, qr_code: generateEmployeeQrCode() }),
    employee('create', cashier),
  ]
  const { new_ids } = await push([asha, bina])
  // Kept to prove later that nothing changed. `before[1]` also serves as Bina's whole record,
  // which relies on the records coming in the order of their creation.
  const before = await stored('employees')
  const card = await by.call('GET', `/api/v1/employees/${new_ids[asha.local_id]}/card`)
  expect(card.status).toBe(403)

  // Each would let the manager act through Bina: by knowing or removing her PIN, holding her card,
  // raising her rights, or linking her to the manager's own account.
  const edits = [
    { pos_cashier_pin: '0000' },
    { clear_pos_cashier_pin: true },
    { qr_code: generateEmployeeQrCode() },
    { is_cashier_admin: true },
    { is_employees_admin: 1 },
    { linked_user_local_id: `recover_users_${by.person.id}` },
    { pos_allow_refund: 1 },
    { pos_allow_discount: 1, pos_max_discount_percent: 100 },
  ]
  // Twelve entries: eight edits of Bina, three that would put Asha out of action, and one new
  // cashier admin. Spreading `bina` or `asha` keeps the local id, while `data` is replaced whole.
  const refused = [
    ...edits.map(data => ({ ...bina, action: 'update' as const, data })),
    // Without any cashier admin, nobody would have to ask.
    ...[{ status: 'inactive' }, { is_pos_cashier: 0 }, { deleted_at: '2026-01-01' }].map(data => ({
      ...asha,
      action: 'update' as const,
      data,
    })),
    employee('create', { is_pos_cashier: 1, is_cashier_admin: 1, pos_cashier_pin: '0000' }),
  ]
  expect((await push(refused, { by })).errors).toHaveLength(refused.length)
  // Leaves out `updated_at`, so the comparison is about content alone. As the lists must also be
  // equally long, the refused new admin cannot have been stored.
  const told = ({ updated_at, ...fields }: ShopRecord) => fields
  expect((await stored('employees')).map(told)).toEqual(before.map(told))

  // The form sends its whole section for a new employee, and older devices send whole records.
  const nobody = {
    is_cashier_admin: 0,
    is_pos_cashier: 0,
    linked_user_id: null,
    pos_max_discount_percent: 15,
  }
  // These must pass although they name guarded fields. The new employee gets a card but no rights,
  // and Bina's record repeats her present values. Setting her inactive is allowed, as she is no
  // cashier admin.
  const usual = [
    employee('create', { ...nobody, qr_code: generateEmployeeQrCode() }),
    { ...bina, action: 'update' as const, data: { ...before[1], position: 'Cook', status: 'inactive' } },
  ]
  expect((await push(usual, { by })).errors).toEqual([])
  // The empty object matches any record, so Asha's is only counted here.
  expect(await stored('employees')).toMatchObject([{}, { position: 'Cook', status: 'inactive' }, nobody])
})
