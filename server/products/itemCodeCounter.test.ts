/*
 * Checks over HTTP that the counter is null before the first product, keeps its number after a
 * deletion and is refused to another shop's owner.
 */
import { expect, test } from 'vitest'
import { pushingShop } from '../sync/push/testing'

test('the latest item code is told to the shop alone, and outlives its product', async () => {
  const { owner, push, businessId: business_id, branchId: branch_id } = await pushingShop()
  const ask = (by = owner) =>
    by.call('GET', `/api/v1/products/item-code-counter?business_id=${business_id}&branch_id=${branch_id}`)
  expect((await ask()).body).toEqual({ business_id, branch_id, latest_item_code: null })

  const entity = 'product'
  const { new_ids } = await push(
    ['a', 'b'].map(local_id => ({ entity, action: 'create', local_id, data: { product_name: local_id } })),
  )
  // One of two products is left, so counting them would give 1, not 2.
  await push([{ entity, action: 'delete', entity_id: new_ids.b }])
  expect((await ask()).body.latest_item_code).toBe('2')
  expect((await ask((await pushingShop()).owner)).status).toBe(403)
})
