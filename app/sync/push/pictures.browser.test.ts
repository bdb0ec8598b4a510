/*
 * Follows embedded photos from a local write through `pushOutbox` to a fake server, and checks
 * what arrives there and what stays in the outbox. Each test sets the reply to uploads, queues a
 * change and pushes it, then reads `received`, which gathers the changes of all pushes in the
 * order they came. Changes and photos travel by separate routes, so that one can succeed while the
 * other fails.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeServer, type Reply } from '../../auth/testing'
import { createProduct, updateLocalProduct } from '../../data/products/productWrites'
import { createSale } from '../../data/sales/createSale'
import { openShop } from '../../data/sales/testing'
import { onAppEvent } from '../../foundation/events'
import { shop } from '../../storage/commits/testing'
import { setScopeSource } from '../../storage/database/scope'
import { writeTogether } from '../../storage/database/writeTogether'
import { listOutbox } from '../../storage/outbox/outbox'
import { queueChange } from '../../storage/outbox/queueChange'
import { pushOutbox } from './pushOutbox'
import type { PushChange } from './wire'

const PHOTO = 'data:image/jpeg;base64,/9j/AA=='
const ADDRESS = '/pos/upload/products/a.jpg'
const UPLOADED = { body: { url: ADDRESS, filename: 'a.jpg' } }

let server: ReturnType<typeof fakeServer>
let received: PushChange[]

beforeEach(async () => {
  await openShop()
  setScopeSource(() => ({ ...shop, user_id: 6 }))
  server = fakeServer()
  received = []
  server.routes['sync/push'] = ({ body }) => {
    const changes = body.changes as PushChange[] // as this device has sent it
    received.push(...changes)
    // Every record gets the id 100, which is enough to have creates acknowledged and to recognise
    // the product in a later edit.
    const new_ids = Object.fromEntries(changes.map(({ local_id }) => [local_id, 100]))
    return { body: { success: true, new_ids, errors: [] } }
  }
})
afterEach(() => vi.restoreAllMocks())

const onUpload = (reply: Reply | Promise<Reply>) => {
  // The reply stays in force until the next call replaces it; a promise keeps the upload open
  // until it is resolved.
  server.routes['products/upload-image'] = () => reply
}
/**
 * One picture already has an address and one is embedded, which shows that only the latter is
 * replaced or left out, and that the order is kept.
 */
const addTea = () =>
  createProduct(
    { product_name: 'Tea', selling_price: 50, product_images: ['/old.jpg', PHOTO] },
    { ...shop, user_id: 6, email: null },
  )

// A refusal is final: the product goes without the photo, nothing stays queued and one toast
// appears. The next test covers a failure with status 500, after which the photo is kept.
test.each([
  ['is uploaded goes with its product', UPLOADED, ['/old.jpg', ADDRESS], 0],
  [
    'is refused is left out, and staff are told',
    { status: 415, body: { detail: 'No photo.' } },
    ['/old.jpg'],
    1,
  ],
])('a photo that %s', async (_, reply, product_images, toasts) => {
  const told = vi.fn()
  const stop = onAppEvent('appToast', told)
  onUpload(reply)
  await addTea()
  await pushOutbox()
  stop()
  expect(received).toMatchObject([{ action: 'create', data: { product_images } }])
  expect(await listOutbox('pending')).toEqual([])
  expect(told).toHaveBeenCalledTimes(toasts)
})

test.each(['fails', 'hangs'])(
  'while an upload %s, product and sale go ahead, and the photo follows',
  async fault => {
    // It does nothing at first, so that the call further down is harmless when the upload failed
    // instead of hanging.
    let finish = (_: Reply) => {}
    onUpload(fault === 'fails' ? { status: 500 } : new Promise(resolve => (finish = resolve)))
    await addTea()
    await pushOutbox()
    await createSale({ items: [{ product_id: 7, quantity: 2, unit_price: 100 }] })
    await pushOutbox()
    expect(received).toMatchObject([
      { data: { product_name: 'Tea' } },
      { entity: expect.stringMatching(/^sale/) },
    ])
    expect(JSON.stringify(received)).not.toContain('data:image')
    // Only the photo is left waiting, apart from the product that has already been sent.
    expect(await listOutbox('pending')).toMatchObject([{ reason: 'Waiting for product image upload' }])

    // The new reply serves uploads that start from now on, while `finish` ends the one still
    // hanging.
    onUpload(UPLOADED)
    finish(UPLOADED)
    // The upload ends at a moment the test cannot know, so each attempt pushes again and looks for
    // a third change, after product and sale. It is an update, because the product has had its
    // server id since the first push.
    await expect
      .poll(() => pushOutbox().then(() => received.at(2)))
      .toMatchObject({
        action: 'update',
        entity_id: 100,
        data: { product_images: ['/old.jpg', ADDRESS] },
      })
    expect(await listOutbox('pending')).toEqual([])
  },
)

test('a photo that was removed while it waited does not come back', async () => {
  onUpload({ status: 500 })
  await updateLocalProduct(7, { selling_price: 70, product_images: [PHOTO] })
  await pushOutbox()
  expect(received).toMatchObject([{ data: { selling_price: 70 } }])
  await updateLocalProduct(7, { product_images: [] })
  await pushOutbox()
  onUpload(UPLOADED)
  await pushOutbox()
  // An empty list is truthy, so the filter drops just the changes that name no pictures. The
  // single `[]` left proves that the removal was sent and that no photo followed it.
  expect(received.map(({ data }) => data.product_images).filter(Boolean)).toEqual([[]])
})

// The route need not bear the name of the entity: bills upload through products, transactions
// through expenses. `fieldsWith` builds both the queued and the expected fields, so only the
// address may differ.
test.each([
  ['supplier_bills', 'products', (url: string) => ({ bill_images: [url] })],
  ['expenses', 'expenses', (url: string) => ({ photo_url: url, photo_urls: [url] })],
  ['employees', 'employees', (url: string) => ({ employee_photo: url })],
  ['transactions', 'expenses', (url: string) => ({ pictures: [{ url, uploaded_at: 'then' }] })],
])('photos of %s go up the same way', async (entity, route, fieldsWith) => {
  server.routes[`${route}/upload-image`] = () => UPLOADED
  const change = {
    entity,
    action: 'create',
    local_id: 'new',
    data: { ...shop, ...fieldsWith(PHOTO) },
  } as const
  await writeTogether(['outbox'], tx => queueChange(tx, shop, change, new Date().toISOString()))
  await pushOutbox()
  expect(received).toMatchObject([{ data: fieldsWith(ADDRESS) }])
  // An expense names the same photo in two fields, yet one upload has to serve both.
  expect(server.count(`${route}/upload-image`)).toBe(1)
})
