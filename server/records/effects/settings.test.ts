/*
 * Pushes edits as devices do and reads back the stored rows, to check the rules for default label
 * templates and for the limits on payment methods. Each test builds its own shop, so none sees the
 * rows of another. The answers to a push serve only for the new ids; what counts is what is
 * stored.
 */
import { expect, test } from 'vitest'
import { pushingShop } from '../../sync/push/testing'

test('of the label templates that two devices made their default, the last one stays it', async () => {
  const { push, stored } = await pushingShop()
  const entity = 'barcode_sticker_settings'
  const defaults = async () => (await stored(entity)).filter(one => one.is_default).map(one => one.local_id)
  const make = (device: string) =>
    push(
      [{ entity, action: 'create', local_id: device, data: { template_name: device, is_default: true } }],
      { device },
    )
  const { new_ids } = await make('a')
  await make('b')
  expect(await defaults()).toEqual(['b'])
  // Template a lost its mark when b was made, so this is a real change, and keepOneDefault must
  // now clear b.
  await push([{ entity, action: 'update', entity_id: new_ids.a, data: { is_default: true } }], {
    device: 'c',
  })
  expect(await defaults()).toEqual(['a'])
})

test('nobody fills the till with payment keys', async () => {
  const { push, stored } = await pushingShop()
  const entity = 'pos_v3_payment_methods'
  await push(
    Array.from({ length: 200 }, (_, n) => ({
      ...{ entity, action: 'create', local_id: `method ${n}` },
      data: { method_code: `method ${n}`, method_name: 'Card' },
    })),
  )
  const { length } = await stored(entity)
  // Above 20 shows that the limit does not turn away the whole push, at most 40 that MOST_METHODS
  // holds.
  expect([length > 20, length <= 40]).toEqual([true, true])
})

test('however often the code of a payment method is corrected, sales go through few former ones', async () => {
  const { push, stored } = await pushingShop()
  const entity = 'pos_v3_payment_methods'
  const former_codes = Array.from({ length: 20_000 }, (_, n) => `code ${n}`)
  const data = { method_code: 'wallet', method_name: 'Wallet', former_codes }
  const { new_ids } = await push([{ entity, action: 'create', local_id: 'wallet', data }])
  const edit = { entity, action: 'update', entity_id: new_ids.wallet } as const
  const wallet = async () => (await stored(entity)).find(({ id }) => id === new_ids.wallet)
  expect((await wallet())?.former_codes).toEqual(former_codes.slice(-50))
  await push([{ ...edit, data: { former_codes } }])
  await push([{ ...edit, data: { method_code: 'purse' } }])
  // The 50 kept codes and wallet make 51, so code 19950 drops out and 19951 to 19999 stay before
  // wallet.
  expect((await wallet())?.former_codes).toEqual([...former_codes.slice(-49), 'wallet'])
})
