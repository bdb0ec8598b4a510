/*
 * Checks who may bring a product before shoppers and when, through the server's routes and through
 * pushes as devices send them. The first test goes through the refusals one by one and then sends
 * an older change late. The second pushes the same product before and after a cashier loses his
 * rights.
 */
import { expect, test } from 'vitest'
import { NO_PHOTO_TO_PUBLISH } from '../../common/products/publishing'
import { hire } from '../accounts/testing'
import { pushingShop } from '../sync/push/testing'
import { openOnlineShop } from './testing'

test('publishing needs the right, a photo and a known product, and a late push does not undo hiding', async () => {
  const { server, owner, businessId, branchId, addProduct, push, stored } = await pushingShop()
  const publish = (id: unknown, published: boolean, by = owner) =>
    by.call('PATCH', `/api/v1/shopfront-manage/products/${id}/publish?published=${published}`)
  // Reads the first stored product, so soap has to be added before bare.
  const isPublished = async () => (await stored('products'))[0]?.shopfront_published
  const soap = await addProduct({ product_images: ['https://example.lk/soap.jpg'] })
  const bare = await addProduct()
  // Comes from a second shop: the id is well formed but belongs to another business, hence the 404
  // below.
  const foreign = await (await pushingShop()).addProduct()

  const cashier = await hire(server, businessId, branchId, 'cashier')
  const membership = (await stored('business_users')).find(one => one.user_id === cashier.person.id)
  // An empty list of items takes the cashier's rights away, which the 403 below depends on.
  await push([
    { entity: 'user_permission', action: 'update', entity_id: membership?.id, data: { items: [] } },
  ])

  expect((await publish(soap, true, cashier)).status).toBe(403)
  // Without a photo, publishing gives 422, while hiding the same product gives 200.
  expect(await publish(bare, true)).toMatchObject({ status: 422, body: { detail: NO_PHOTO_TO_PUBLISH } })
  expect((await publish(bare, false)).status).toBe(200)
  expect((await publish(crypto.randomUUID(), true)).body.detail).toMatch(/not saved on the server yet/)
  expect((await publish(foreign, false)).status).toBe(404)

  // Dated five seconds back, so the pushed choice is older than both calls that follow, although
  // it is sent after them.
  const client_timestamp = new Date(Date.now() - 5_000).toISOString()
  await publish(soap, true)
  expect(await isPublished()).toBe(true)
  await publish(soap, false)
  const data = { shopfront_published: true }
  await push([{ entity: 'product', action: 'update', entity_id: soap, data, client_timestamp }], {
    sent_at: new Date().toISOString(),
  })
  expect(await isPublished()).toBe(false)
})

test('a new product of somebody who may not publish is not before shoppers', async () => {
  const { server, businessId, branchId, push, stored, ask, show } = await openOnlineShop()
  const by = await hire(server, businessId, branchId, 'cashier')
  const membership = (await stored('business_users')).find(one => one.user_id === by.person.id)
  const cheap = {
    entity: 'product',
    action: 'create',
    data: {
      product_name: 'Cheap TV',
      selling_price: 1,
      shopfront_published: true,
      meta_catalog_published: true,
    },
  } as const
  const countShown = async () => (await ask('/products')).body.products.length
  await show()
  await push([{ ...cheap, local_id: 'permitted' }], { by })
  // One product comes from show() and one from the permitted push.
  expect(await countShown()).toBe(2)
  const rights = { entity: 'user_permission', action: 'update', entity_id: membership?.id } as const
  await push([{ ...rights, data: { items: [] } }])
  // The push reports no error: the product is stored with its price, but its publishing flags do
  // not take effect.
  expect((await push([{ ...cheap, local_id: 'refused' }], { by })).errors).toEqual([])
  expect(await countShown()).toBe(2)
  expect((await stored('products')).at(-1)).toMatchObject({ selling_price: 1, meta_catalog_published: false })
})
