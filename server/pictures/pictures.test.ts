/*
 * Drives picture uploads and pushed records against running servers that share one database, and
 * reads the stored pictures back byte for byte. `uploading` gives a shop and a function that posts
 * multipart forms, while `pushingShop` sends records as a till does. The upload tests check
 * naming, sharing and refusals, and the record tests check that embedded pictures have become
 * files. People and records get unique names where they could clash with those of other tests.
 */
import { expect, test } from 'vitest'
import { UPLOAD_ROUTES } from '../../common/pictures/pictureKinds'
import { openSession } from '../accounts/sessions'
import { businessForm, callerOf, newShop } from '../accounts/testing'
import { countFile } from '../http/fileAllowance'
import { pushingShop, sale } from '../sync/push/testing'
import { testServer, unique } from '../testing'

const PNG_TEXT =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const PNG = Buffer.from(PNG_TEXT, 'base64')
/**
 * Text that browsers draw as a picture but that can carry script. The tests use it as the bad
 * picture, uploaded by itself and embedded in records.
 */
const SVG = '<svg xmlns="http://www.w3.org/2000/svg" onload="alert(1)"/>'

/**
 * Without options, `upload` posts to the product route as the owner of this new shop. A test that
 * needs another person passes his token as `by`.
 */
async function uploading() {
  const server = await testServer()
  const address = await server.listen()
  const { owner } = await newShop(server)
  async function upload(
    content: string | Buffer,
    { path = UPLOAD_ROUTES.product as string, by = owner.token } = {},
  ) {
    const body = new FormData()
    // The type and the file name both misstate what most callers send. Neither may show in the
    // result: a PNG still gets an address ending in `.png`, with nothing of this path in it.
    body.set('image', new Blob([content], { type: 'image/jpeg' }), '../../photo.jpg')
    const answer = await fetch(address + path, {
      method: 'POST',
      body,
      headers: { authorization: `Bearer ${by}` },
    })
    return { status: answer.status, body: (await answer.json()) as { url: string; detail: string } }
  }
  return { server, upload }
}

test('a picture is typed by its content, keeps its address, and any server shows it to anybody', async () => {
  const { server, upload } = await uploading()
  const { url } = (await upload(PNG)).body
  // The 32 hex digits are the 16 random bytes that `storeUpload` draws for a name.
  expect(url).toMatch(/^\/pos\/upload\/products\/[0-9a-f]{32}\.png$/)
  // Business, folder and digest are the same, so the insert meets the existing row and returns its
  // name. The newly drawn name is dropped.
  expect((await upload(PNG)).body.url).toBe(url)
  // The business is part of the key, so equal bytes from another shop get a row and an address of
  // their own.
  expect((await upload(PNG, { by: (await newShop(server)).owner.token })).body.url).not.toBe(url)
  expect((await upload(PNG, { path: UPLOAD_ROUTES.label })).body.url).toContain('/barcode-labels/')
  expect((await upload(PNG, { by: 'nobody' })).status).toBe(401)

  // A second server that never received the upload can show it, because the bytes lie in the
  // database.
  const { app } = await testServer()
  for (const path of [url, `${url.replace('/pos', '')}?v=1`]) {
    const shown = await app.inject(path)
    expect(shown.rawPayload).toEqual(PNG)
    expect(shown.headers).toMatchObject({ 'content-type': 'image/png', 'x-content-type-options': 'nosniff' })
  }
  // A name under the wrong folder matches no row. An encoded NUL may be refused before the route
  // or by it, hence two possible statuses.
  for (const path of [url.replace('products', 'expenses'), '/upload/products/%00'])
    expect((await app.inject(path)).statusCode).toBeOneOf([400, 404])
})

test('staff share the files and new businesses of a day with their founder; sales and other shops go on', async () => {
  const { upload } = await uploading()
  const { server, owner, push, businessId, branchId } = await pushingShop()
  const name = unique('ruwan')
  const data = { username: name, email: `${name}@example.lk`, password: 'secret-1' }
  // The membership names the person by the local id of the first entry, since the device knows no
  // server id yet. `new_ids` then translates it.
  const { new_ids } = await push([
    { entity: 'user', action: 'create', local_id: name, data },
    { entity: 'business_user', action: 'create', data: { user_local_id: name, role: 'owner' } },
  ])
  const by = await openSession(server.database, Number(new_ids[name]), { businessId, branchId })
  expect((await upload(PNG, { by })).status).toBe(200)
  // The call throws, yet the amount stays counted for the founder. That is why the next upload of
  // his staff is refused.
  expect(() => countFile(owner.person, 10e9)).toThrow('tomorrow')
  expect((await upload(PNG, { by })).status).toBe(429)
  // Without `by` this is the owner of the shop from `uploading`, a different founder with an
  // allowance of his own.
  expect((await upload(PNG)).status).toBe(200)
  expect((await push([sale(0, 1)])).errors).toEqual([])

  // Since then he has chosen a password of his own.
  await server.database.query('update people set opened_by = null where id = $1', [new_ids[name]])
  const { call } = callerOf(server, owner.person, by)
  const founded = []
  // One request after another, so the order of the statuses is certain: nine pass and the tenth is
  // refused.
  for (let count = 0; count < 10; count++)
    founded.push((await call('POST', '/api/v1/branches/businesses', businessForm(unique('shop')))).status)
  expect(founded).toEqual([...Array(9).fill(200), 429])
})

test.each([
  ['an SVG', SVG, 415, /not a photo/],
  ['a page', '<!doctype html><script>alert(1)</script>', 415, /not a photo/],
  ['a text that begins as a bitmap does', 'BM<script>alert(document.cookie)</script>', 415, /not a photo/],
  ['nothing', '', 415, /not a photo/],
  ['17 MB', 17, 413, /larger than 16 MB/],
  ['100 MB', 100, 413, /large/],
])('%s is refused in one sentence', async (_, content, status, sentence) => {
  const { upload } = await uploading()
  // A number means megabytes. `Buffer.concat` fills up with zeros to that length, so 17 gives
  // 17,825,792 bytes that still begin as a PNG, and only the size can be the reason for the
  // refusal.
  const answer = await upload(typeof content === 'number' ? Buffer.concat([PNG], content * 2 ** 20) : content)
  expect(answer).toMatchObject({ status, body: { detail: expect.stringMatching(sentence) } })
})

test('pictures inside a record of an older device become files, also in an edit, and a bad one is left out', async () => {
  const { server, push, stored } = await pushingShop()
  const photo = Buffer.concat([PNG, Buffer.alloc(200_000)])
  const picture = `data:image/png;base64,${photo.toString('base64')}`
  const local_id = unique('record')
  // Entity as pushed, kind as stored, field and value. The values cover a plain string, a list as
  // JSON text with a bad second picture, and a list of objects.
  const cases = [
    ['product', 'products', 'image_url', picture],
    ['employee', 'employees', 'nic_front', picture],
    ['expense', 'expenses', 'photo_urls', JSON.stringify([picture, `data:image/png;base64,${btoa(SVG)}`])],
    ['transaction', 'transactions', 'pictures', [{ url: picture }]],
  ] as const
  for (const [entity, kind, field, value] of cases) {
    const names = { product_name: 'Soap', full_name: 'Asha', amount: 5 }
    const entry = { type: 'Expense', date: '2026-01-02', status: 'Pending', from_account_local_id: 'cash' }
    await push([{ entity, action: 'create', local_id, data: { ...names, ...entry, [field]: value } }])
    // The first round reads what the create stored and then pushes the embedded picture again. The
    // second round reads what that update stored; its own push at the end is not looked at.
    for (const action of ['create', 'update'] as const) {
      const [record] = await stored(kind)
      const text = JSON.stringify(record?.[field])
      expect(text, `${kind} ${action}`).not.toContain('data:')
      // Stops at a quote or a backslash, because a list kept as JSON text has its quotes escaped
      // once more by `stringify`.
      const [file = ''] = /\/pos\/upload\/[^"\\]+/.exec(text) ?? []
      expect((await server.app.inject(file)).rawPayload.equals(photo), `${kind} ${action}`).toBe(true)
      await push([{ entity, action: 'update', local_id, entity_id: record?.id, data: { [field]: value } }])
    }
  }
})

test('a product keeps own paths and https, its embedded picture becomes a file, and the rest is left out', async () => {
  const { server, addProduct, push, stored } = await pushingShop()
  const good = ['/pos/upload/products/a.jpg', 'https://example.com/b.jpg']
  const bad = [
    'javascript:alert(1)',
    '//example.com/c.jpg',
    '/api/v1/auth/me',
    7,
    `data:image/png;base64,${btoa(SVG)}`,
  ]
  const id = await addProduct({ product_images: [...good, ...bad, `data:image/png;base64,${PNG_TEXT}`] })
  const pictures = async () => (await stored('products'))[0]?.product_images as string[]
  // The bad ones leave no gap, so the file made from the last entry comes third, right after the
  // two good addresses.
  const [first, second, file = '', ...more] = await pictures()
  expect([first, second, ...more]).toEqual(good)
  expect((await server.app.inject(file)).rawPayload).toEqual(PNG)

  // The file's own address is sent back as a device would after reading the product, and must stay
  // as it is.
  await push([
    { entity: 'product', action: 'update', entity_id: id, data: { product_images: [...bad, file] } },
  ])
  // An update that does not mention the pictures must not empty them.
  await push([{ entity: 'product', action: 'update', entity_id: id, data: { brand: 'Lux' } }])
  expect(await pictures()).toEqual([file])
})
