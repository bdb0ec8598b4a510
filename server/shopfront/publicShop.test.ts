/*
 * Opens online shops and asks them over their routes what strangers, shoppers and staff may see
 * and change. It covers the catalogue, the accounts of shoppers, the addresses of shops and the
 * counted size of an order. The steps within a test build on each other, so their order matters.
 * The last test needs no shop, as it calls goodsOf directly.
 */
import { expect, test } from 'vitest'
import { hire } from '../accounts/testing'
import { readConfig } from '../config'
import { unique } from '../testing'
import { goodsOf } from './publicRoutes'
import { openOnlineShop, orderOf } from './testing'

// Two of the four products may be seen. The other two are both called secret: one was added
// without being shown, the other is shown but not active.
test('shoppers find the shown products, and nothing of what the shop keeps to itself', async () => {
  const { ask, show, addProduct, push, manage } = await openOnlineShop()
  const made = await push([
    { entity: 'category', action: 'create', local_id: 'bath', data: { category_name: 'Bath' } },
  ])
  const bath = made.new_ids.bath
  const photo = 'https://example.lk/soap.jpg'
  await show({ brand: 'Lotus', category_id: bath, tags: ['Gift'], product_images: [photo], notes: 'secret' })
  await show({ product_name: 'apple 100%', selling_price: 900, tags: '["gift", "New"]', cost_price: 98765 })
  await addProduct({ product_name: 'secret', brand: 'secret', tags: ['secret'], category_id: bath })
  await show({ product_name: 'secret', is_active: false })

  // The search for %25 arrives as a percent sign and must be taken literally: as a wildcard it
  // would find both products. Both carry the tag gift, so there it is the category that leaves the
  // soap alone.
  const found: [query: string, names: string[]][] = [
    ['', ['apple 100%', 'Soap']],
    ['sort=price_asc', ['Soap', 'apple 100%']],
    ['limit=1&skip=1', ['Soap']],
    ['search=LOT', ['Soap']],
    ['search=%25', ['apple 100%']],
    ['brand=lotus', ['Soap']],
    ['tag=new', ['apple 100%']],
    [`tag=gift&category_id=${bath}`, ['Soap']],
  ]
  // An array in toMatchObject must have the same length, so one product too many fails as well.
  // The query is passed along to name the row that failed.
  for (const [query, names] of found)
    expect((await ask(`/products?${query}`)).body.products, query).toMatchObject(
      names.map(name => ({ name })),
    )
  const answers = await Promise.all(
    ['', '/products', '/categories', '/collections', '/homepage'].map(path => ask(path)),
  )
  // The answers are searched as text, which catches the names of private fields as well as their
  // values.
  expect(JSON.stringify(answers)).not.toMatch(/secret|cost|98765|notes|supplier/)
  // The category counts 1 although a hidden product is in it too, and it borrows the soap's photo.
  // Gift and gift make one tag, in either spelling.
  expect(answers.map(({ body }) => body)).toMatchObject([
    { packing_charge: 50, email: '' },
    {
      total: 2,
      products: [{ thumbnail: null }, { thumbnail: photo, category_name: 'Bath', in_stock: true }],
    },
    [{ id: bath, product_count: 1, image_url: photo }],
    { brand: [{ id: 'Lotus' }], tag: [{ id: expect.stringMatching(/gift/i) }, { id: 'New' }] },
    { categories: [{ name: 'Bath' }] },
  ])

  await manage('PATCH', 'settings', { shopfront_enabled: false })
  expect(await ask('/products')).toMatchObject({
    status: 404,
    body: { detail: 'This store is closed at the moment.' },
  })
})

test('an account is of one shop and shows its own orders only', async () => {
  const { ask, show, addProduct } = await openOnlineShop()
  const [soap, hidden] = [await show(), await addProduct()]
  const register = (phone: string) => ask('/customer/register', { name: 'Nimal', phone, password: 'secret1' })
  const { token } = (await register('077 123 4567')).body
  const other = (await register('0719999999')).body.token
  // The same number as 077 123 4567, with 94 in place of the leading 0. The logins below leave out
  // the plus sign and still find the account, which keeps the number as it was first typed.
  expect((await register('+94771234567')).status).toBe(409)
  expect((await ask('/customer/login', { identifier: '94771234567', password: 'wrong!' })).status).toBe(401)
  expect((await ask('/customer/login', { identifier: '94771234567', password: 'secret1' })).body).toEqual({
    token: expect.any(String),
    customer: { name: 'Nimal', phone: '077 123 4567', email: null, address: null },
  })
  expect((await ask('/customer/update-profile', { token, name: 'N', phone: '0719999999' })).status).toBe(409)

  // The first order carries the token, the second is a guest's. Only the first may appear in the
  // account.
  await ask('/orders', orderOf(soap, 1, { customer_token: token }))
  await ask('/orders', orderOf(soap, 2))
  const orders = (await ask('/customer/orders', { token })).body
  expect(orders).toMatchObject([{ order_number: 1 }])
  expect((await ask('/customer/order-detail', { token: other, order_id: orders[0].id })).status).toBe(404)
  expect((await (await openOnlineShop()).ask('/customer/orders', { token })).status).toBe(401)

  // The call sends the wanted state, so repeating true does not take the favourite away again.
  for (const [product_id, favourite] of [
    [soap, true],
    [soap, true],
    [hidden, false],
  ])
    await ask('/customer/favourites/toggle', { token, product_id, favourite })
  expect((await ask('/customer/favourites', { token })).body).toEqual({ product_ids: [soap] })
  // The product that is not shown is sent first, yet the cart comes back with the soap alone.
  await ask('/customer/cart/sync', {
    token,
    items: [hidden, soap].map(product_id => ({ product_id, quantity: 2 })),
  })
  expect((await ask('/customer/cart', { token })).body).toMatchObject([{ id: soap, price: 150, qty: 2 }])
})

test("nobody takes another's address or the platform's, and a shop's host serves no back office", async () => {
  const { shops } = readConfig({ SHOP_PLATFORM_DOMAIN: 'shops.lk', SERVER_HOSTS: 'pos.lk, office.shops.lk' })
  const domain = `${unique('own')}.lk`
  let proof = ''
  // Stands in for DNS and reads `proof` at each call, so assigning a new text below hands the
  // domain to another shop.
  const resolveTxt = async (name: string) => (name === `_tavro.${domain}` ? [[proof]] : [])
  const [first, second] = [
    await openOnlineShop({ shops }, { resolveTxt }),
    await openOnlineShop({ shops }, { resolveTxt }),
  ]
  // The proof is still empty, so the claim fails, and the answer tells the shop which text to
  // publish.
  expect((await second.manage('PATCH', 'settings', { custom_domain: domain })).body.detail).toContain(
    `tavro-shop=${second.businessId}`,
  )
  proof = `tavro-shop=${first.businessId}`
  // Scheme, www and path are stripped, whatever the case of the scheme.
  const saved = await first.manage('PATCH', 'settings', { custom_domain: `HTTPS://www.${domain}/x` })
  expect(saved.body).toMatchObject({ store_url: `https://${domain}`, packing_charge: 50 })

  // The first is taken, and office would give office.shops.lk, which is among the server's own
  // hosts.
  for (const slug of [first.slug, 'admin', 'office', '-ab']) {
    expect((await second.manage('GET', `slug-check?slug=${slug}`)).body, slug).toEqual({ available: false })
    expect((await second.manage('PATCH', 'settings', { shopfront_slug: slug })).status).toBeGreaterThan(400)
  }
  // The first name comes down to the domain that the other shop holds: it is well formed but
  // taken, hence no reason. toEqual treats an undefined reason like a missing one.
  for (const [name, reason] of [
    [`www.www.${domain}.`, undefined],
    ['pos.lk', 'Invalid domain'],
    ['a.shops.lk', 'Invalid domain'],
    ['10.0.0.1', 'Invalid format'],
    ['nodot', 'Invalid format'],
  ]) {
    expect((await second.manage('GET', `domain-check?domain=${name}`)).body).toEqual({
      available: false,
      reason,
    })
    expect((await second.manage('PATCH', 'settings', { custom_domain: name })).status).toBeGreaterThan(400)
  }
  const cashier = await hire(first.server, first.businessId, first.branchId, 'cashier')
  expect((await first.manage('PATCH', 'settings', { shop_name: 'Mine' }, cashier)).status).toBe(403)

  const statusAt = async (host: string, url: string) =>
    (await first.server.app.inject({ url, headers: { host } })).statusCode
  // On its own hosts a shop answers for itself only: the other shop and the back office are both
  // 404. The 401 further down shows that the same path does exist on an office host and asks for a
  // login.
  for (const host of [`www.${domain}`, `${first.slug}.shops.lk`]) {
    expect(await statusAt(host, `/api/v1/shopfront/${first.slug}`)).toBe(200)
    expect(await statusAt(host, `/api/v1/shopfront/${second.slug}`)).toBe(404)
    expect(await statusAt(host, '/api/v1/shopfront-manage/settings')).toBe(404)
  }
  expect(await statusAt('office.shops.lk', '/api/v1/shopfront-manage/settings')).toBe(401)

  // Sold to somebody else.
  proof = `tavro-shop=${second.businessId}`
  // The second shop now has the proof, so the domain moves to it and the first shop loses it
  // without doing anything.
  expect((await second.manage('PATCH', 'settings', { custom_domain: domain })).status).toBe(200)
  expect(await statusAt(domain, `/api/v1/shopfront/${second.slug}`)).toBe(200)
  expect((await first.manage('GET', 'settings')).body.custom_domain).toBeNull()
})

test('an address that a shop has left stays its own, for whoever scans an old code', async () => {
  const [first, second] = [await openOnlineShop(), await openOnlineShop()]
  const takes = async ({ manage }: typeof first, shopfront_slug: string) =>
    (await manage('PATCH', 'settings', { shopfront_slug })).status
  // `first.slug` remains the slug from the opening, so after two changes it is an address left
  // behind twice over.
  expect(await takes(first, unique('new'))).toBe(200)
  expect(await takes(first, unique('newer'))).toBe(200)
  expect((await second.manage('GET', `slug-check?slug=${first.slug}`)).body).toEqual({ available: false })
  expect(await takes(second, first.slug)).toBe(409)
  // The refused change has not cost the second shop its own address.
  expect((await second.ask('')).status).toBe(200)
  // The shop that left the address may return to it.
  expect(await takes(first, first.slug)).toBe(200)
})

test('the words of an order count with its goods once they are long, also where few letters take many bytes', () => {
  // The Sinhala word has 7 code points of 3 bytes and a space, 22 bytes in all. Repeated 200 times
  // that is 4400 bytes, which adds 4 to the one item and gives 5. Counted in characters it would
  // be 1600 and add only 1.
  const notes = ['Ring twice', 'කරුණාකර '.repeat(200)]
  expect(notes.map(text => goodsOf(orderOf(1, 1, { notes: text })))).toEqual([1, 5])
})
