/*
 * Checks what happens when two devices or two people of one shop push changes that meet in the
 * same record. Each test makes its own shop and sends its pushes one after another, so the order
 * of the calls decides which change is already stored when the next one comes. `conflicts` in the
 * answer shows what a till is told, and stored and stockOf show what has remained.
 */
import { expect, test } from 'vitest'
import type { Kind } from '../../../common/records/kinds'
import { hire } from '../../accounts/testing'
import { unique } from '../../testing'
import { bringing, pushingShop, type Sent, sale } from './testing'

test('of two edits of one bill the stock follows the one that stands, and its till is told', async () => {
  const { push, addProduct, stockOf, stored } = await pushingShop()
  const [soap, tea] = [await addProduct(), await addProduct({ product_name: 'Tea' })]
  const bill = sale(soap, 3)
  const entity_id = (await push([bill])).new_ids[bill.local_id ?? '']
  // An edit is the changed bill together with one stock movement for each product in
  // `moved_stock`, where a positive number is taken out and a negative one put back. `known` is
  // the edit that the till had seen before its own.
  const edit = (lines: Record<number, number>, moved_stock: Record<number, number>, known = {}): Sent[] => [
    {
      entity: 'sales',
      action: 'update',
      entity_id,
      data: {
        items: Object.entries(lines).map(([product_id, quantity]) => ({
          product_id,
          quantity,
          local_id: unique('line'),
        })),
        moved_stock,
        original_bill_data: { edited_at: unique('time'), original_bill_data: known },
      },
    },
    ...Object.entries(moved_stock).map(
      ([product_id, taken]): Sent => ({
        entity: 'stock_movement',
        action: 'create',
        local_id: unique('move'),
        data: { product_id, movement_type: taken > 0 ? 'out' : 'in', quantity: Math.abs(taken) },
      }),
    ),
  ]
  // The sale of 3 left 7 soaps. Two come back, which makes 9, and 4 of the 10 teas go out, which
  // leaves 6.
  expect((await push(edit({ [soap]: 1, [tea]: 4 }, { [soap]: -2, [tea]: 4 }))).conflicts).toEqual([])
  expect([await stockOf(soap), await stockOf(tea)]).toEqual([9, 6])

  // This till still counts from the first bill, 3 soaps down to 2, and knows nothing of the tea.
  const second = edit({ [soap]: 2 }, { [soap]: -1 })
  const { conflicts } = await push(second, { device: 'till-2' })
  expect(conflicts[0]?.message).toContain('edited at two tills')
  // The same objects go out again with the same local ids, so the stock must not move twice. The
  // standing bill has 2 soaps and no tea: 10 - 2 = 8, and all 10 teas are back.
  await push(second, { device: 'till-2' })
  expect([await stockOf(soap), await stockOf(tea)]).toEqual([8, 10])

  const [standing] = await stored('sales')
  // Built on the stored edit, this one follows it and does not compete with it, hence no conflict.
  const third = edit({ [soap]: 1 }, { [soap]: -1 }, Object(standing?.original_bill_data))
  expect((await push(third)).conflicts).toEqual([])
})

test.each([
  ['held_bill', 'delete', (till: string) => ({ status: 'retrieved', close_id: till }), 'already retrieved'],
  [
    'exchange_token',
    'update',
    (till: string) => ({ status: 'completed', new_bill_number: till }),
    'used again',
  ],
] as const)(
  'the second till that uses a %s is told, however often it asks',
  async (entity, action, use, told) => {
    const { push } = await pushingShop()
    const local_id = unique('once')
    const { new_ids } = await push([{ entity, action: 'create', local_id, data: { token_id: local_id } }])
    // All four pushes share one time, so only the device and the data made from its name tell the
    // tills apart.
    const client_timestamp = new Date().toISOString()
    const messages = []
    for (const device of ['A', 'A', 'B', 'B']) {
      const change = { entity, action, entity_id: new_ids[local_id], client_timestamp, data: use(device) }
      // The bill with the goods goes ahead of the change in the same push, because an exchange
      // token waits for its goods. Without a conflict the message is undefined.
      messages.push((await push([bringing(local_id, device), change], { device })).conflicts[0]?.message)
    }
    expect(messages).toEqual([
      undefined,
      undefined,
      expect.stringContaining(told),
      expect.stringContaining(told),
    ])
  },
)

test.each([
  [[{ method: 'cash', amount: 40 }], expect.stringContaining('given back')],
  [[], undefined],
])('deleting a held bill that another till took is reported where it was paid on: %j', async (paid, told) => {
  const { push } = await pushingShop()
  const [entity, local_id] = ['held_bill', unique('held')]
  const data = { payments: { partial_payments: paid } }
  const entity_id = (await push([{ entity, action: 'create', local_id, data }])).new_ids[local_id]
  const close = (status: string, device: string) =>
    push([{ entity, action: 'delete', entity_id, data: { status, close_id: device } }], { device })
  // The first till must come first: the second deletion then finds the record already deleted.
  // updateRecord changes nothing more in that case, but its answer still carries a conflict if
  // there is a message, here only where 40 had been paid.
  await close('retrieved', 'A')
  expect((await close('deleted', 'B')).conflicts[0]?.message).toEqual(told)
})

test.each<[Kind, string, object]>([
  ['categories', 'category', { category_name: 'Food' }],
  ['cash_registers', 'cash_register', { register_number: 'REG-1', opened_at: '2026-01-02T03:04:05.000Z' }],
  ['pos_v3_payment_methods', 'pos_v3_payment_methods', { method_code: 'wallet' }],
])('%s: one that two tills make is stored once, for both of them', async (kind, entity, data) => {
  const { push, stored } = await pushingShop()
  const create = (local_id: string): Sent => ({ entity, action: 'create', local_id, data: { ...data } })
  const [first, second] = [unique('a'), unique('b')]
  const id = (await push([create(first)])).new_ids[first]
  // The second round stands for a till that missed the answer. It must get the id of the first
  // record again, not a new one.
  for (const _ of ['sent', 'sent again'])
    expect((await push([create(second)], { device: 'till-2' })).new_ids[second]).toBe(id)
  // A list must match in length too, so this also proves that there is no second record. The
  // payment methods that a branch starts with are already filtered out by `stored`.
  expect(await stored(kind)).toMatchObject([{ id, local_id: first }])
})

test('a sale whose id somebody else has used for another sum is told to its till', async () => {
  const { push, server, businessId, branchId, owner, place } = await pushingShop()
  const by = await hire(server, businessId, branchId, 'cashier')
  const [bill, planted] = [sale(0, 2), sale(0, 1)]
  // The cashier's bill of 150 takes the local id of the owner's bill of 300.
  const sendPlanted = () => push([{ ...planted, local_id: bill.local_id }], { by })
  await sendPlanted()
  // A till that did not hear the answer sends its bill again.
  const items = [{ ...bill, data: place }]
  // The lookup must not pass the cashier's bill off as the owner's, or the till would take its own
  // as stored.
  expect((await owner.call('POST', '/api/v1/sync/push_ack_lookup', { items })).body.matches).toEqual([])
  const { conflicts } = await push([bill])
  expect(conflicts).toMatchObject([
    { message: expect.stringContaining('Rs. 150 in place of Rs. 300'), local_data: { total_amount: 300 } },
  ])
  // For the cashier the stored bill is his own, so sending it again is no conflict.
  expect((await sendPlanted()).conflicts).toEqual([])
})

test('returned goods whose id somebody else has used for fewer are told to their till', async () => {
  const { push, server, businessId, branchId, addProduct } = await pushingShop()
  const by = await hire(server, businessId, branchId, 'cashier')
  // The fixed local id makes both pushes claim the same record. `product_id` is assigned further
  // down, which works because `back` is first called after that.
  const back = (quantity: number): Sent => ({
    ...{ entity: 'stock_movement', action: 'create', local_id: 'refund-return-0' },
    data: { product_id, movement_type: 'in', quantity },
  })
  const product_id = await addProduct()
  await push([back(0.001)], { by })
  const { conflicts } = await push([back(2)])
  expect(conflicts).toMatchObject([{ message: expect.stringContaining('0.001 in place of 2') }])
})

test('a payment method that two tills add has the name and key that were typed last, and is on', async () => {
  const { push, stored } = await pushingShop()
  const add = (method_name: string, shortcut: string, is_active: boolean): Sent => {
    const data = { method_code: 'wallet', method_name, shortcut, is_active }
    return { entity: 'pos_v3_payment_methods', action: 'create', local_id: unique('wallet'), data }
  }
  const [early, late] = [add('Wallet', 'w', false), add('Phone wallet', 'p', true)]
  // The early one comes once more at the end, as from a till that repeats itself, and must not
  // undo the later name, key and state. Both share a method_code, so one record is left.
  for (const sent of [early, late, early]) await push([sent])
  expect(await stored('pos_v3_payment_methods')).toMatchObject([late.data])
})
