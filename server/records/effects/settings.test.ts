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
  expect([length > 20, length <= 40]).toEqual([true, true])
})
