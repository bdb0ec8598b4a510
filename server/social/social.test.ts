/*
 * Runs the social routes against a local Meta service and a fresh shop for each test. socialShop
 * builds both and returns helpers that sign in, link the shop, deliver webhook messages and read
 * stored products. The tests then walk through sign-in, inbox, orders, catalog, posts and rights.
 * They steer the outside service through meta.behaviour, which stays set until it is changed, so
 * the order of steps within a test matters.
 */
import { expect, onTestFinished, test } from 'vitest'
import { NOT_SWITCHED_ON } from '../../common/social/answers'
import { startMetaService } from '../../outside/metaService'
import { type Caller, hire, newPerson, newShop } from '../accounts/testing'
import { readConfig } from '../config'
import { pushingShop } from '../sync/push/testing'

const PHOTOS = ['/upload/products/a.jpg', '/upload/products/b.jpg']
const PUBLIC = 'https://pos.example'

/** Every answer of the server is searched for the secrets of the outside service. */
async function socialShop() {
  const meta = await startMetaService()
  // Registered right after the start, so the service is closed even when a later step or the test
  // fails.
  onTestFinished(meta.close)
  // The fixed public address makes redirects and photo links predictable; comeBack removes it
  // again.
  const { social } = readConfig({ ...meta.settings, META_PUBLIC_URL: PUBLIC })
  const shop = await pushingShop({ social })
  const { app } = shop.server

  // The line is a method and a path: "GET status" calls /api/v1/meta/status. The shop's owner asks
  // unless another caller is given.
  async function ask(line: string, body?: object, by = shop.owner) {
    const [method, path] = line.split(' ') as ['GET', string] // or another method
    const answer = await by.call(method, `/api/v1/meta/${path}`, body)
    // This finds something only while the secrets of the started service contain this word.
    expect(JSON.stringify(answer.body)).not.toContain('SECRET')
    return answer
  }
  // inject takes a path, so the public origin is cut off first. The redirect must lead to /app/
  // without a secret in it, and its query is returned as an object.
  async function comeBack(address: string) {
    const location = String((await app.inject(address.replace(PUBLIC, ''))).headers.location)
    expect(location).toMatch(/^\/app\/\?(?!.*SECRET)/)
    return Object.fromEntries(new URL(location, PUBLIC).searchParams)
  }
  // Plays the browser: it asks for the sign-in address, reads where the service would redirect
  // without following it, and opens that callback. The callback is returned as well, so that a
  // test can open it again.
  async function signIn(by?: Caller) {
    const { body } = await ask('GET oauth/start?full=true', undefined, by)
    const callback = (await fetch(body.authorize_url, { redirect: 'manual' })).headers.get('location') ?? ''
    return { callback, query: await comeBack(callback) }
  }
  // No phone number is named here; linking has to find it from the WhatsApp account.
  const choice = { page_id: meta.ids.page, catalog_id: meta.ids.catalog, waba_id: meta.ids.waba }
  // Each call goes through a whole new sign-in, because the key has to belong to the person who
  // chooses.
  const link = async (by?: Caller) =>
    ask(`POST oauth/select-assets?assets=${(await signIn(by)).query.assets}`, choice, by)
  // Goes to the app directly and not through a caller, as the webhook has no session and is known
  // by its headers and exact body.
  const deliver = async (delivery: { body: string; headers: Record<string, string> }) =>
    (await app.inject({ method: 'POST', url: '/api/v1/meta/webhook', ...delivery })).statusCode
  const product = async (id: number) => (await shop.stored('products')).find(one => one.id === id)
  return { ...shop, meta, ask, signIn, comeBack, choice, link, deliver, product }
}

test('without its settings the server says that linking is not switched on', async () => {
  // Started without social settings, unlike socialShop.
  const { owner } = await pushingShop()
  const ask = (path: string) => owner.call('GET', `/api/v1/meta/${path}`)
  // Status and hub are asked by pages that must also work in a shop without linking, so they
  // answer normally while the routes in the loop refuse.
  expect((await ask('status')).body).toMatchObject({ connected: false, platform_configured: false })
  expect((await ask('hub')).body).toMatchObject({ orders: [], templates: [] })
  for (const path of ['oauth/start', 'choices', 'whatsapp/inbox', 'webhook'])
    expect(await ask(path)).toMatchObject({ status: 503, body: { detail: NOT_SWITCHED_ON } })
})

test('a sign-in serves once, for the person who began it, and for accounts that he manages', async () => {
  const { server, businessId, branchId, meta, ask, signIn, comeBack, choice, link } = await socialShop()
  const { callback, query } = await signIn()
  expect(query).toMatchObject({ meta_oauth: 'ok', business_id: String(businessId) })
  // The first visit deleted the row of this state, so the same address now leads back with an
  // error.
  expect((await comeBack(callback)).meta_oauth).toBe('error')

  const admin = await hire(server, businessId, branchId, 'admin')
  const assets = `oauth/assets?assets=${query.assets}&business_id=${businessId}`
  // The admin's role would do, but another person began the sign-in: hence 410 and not 403.
  expect((await ask(`GET ${assets}`, undefined, admin)).status).toBe(410)
  expect((await ask(`GET ${assets}`)).body.accounts).toMatchObject([{ page_name: 'Perera Stores' }])

  const select = `POST oauth/select-assets?assets=${query.assets}`
  // An account outside the reach is refused, and the key remains good for the next attempt.
  expect((await ask(select, { ...choice, waba_id: '666' })).status).toBe(403)
  // An unknown phone number is not refused; the status shows the account's real number in its
  // place.
  await ask(select, { ...choice, phone_number_id: '666' })
  expect((await ask('GET status')).body).toMatchObject({ connected: true, phone_number_id: meta.ids.phone })
  // One subscription after two attempts: the refused choice did not subscribe anything.
  expect(meta.postedTo('subscribed_apps')).toHaveLength(1)
  // One query covers both places that hold tokens: the link and the sealed reach of the sign-in.
  const stored = await server.database.query('select * from social_links, social_sign_ins')
  expect(JSON.stringify(stored)).not.toContain('SECRET')

  const other = await newShop(server)
  // A WhatsApp number belongs to one business at a time, and the failed attempt must leave the
  // first shop's link as it was.
  expect((await link(other.owner)).status).toBe(409)
  expect((await ask('GET choices')).body.current_waba_id).toBe(meta.ids.waba)
  // Null takes the catalog out of the link. The page must still report, with an error for the
  // catalog part alone.
  await ask('POST page', { ...choice, catalog_id: null })
  expect((await ask('GET test/info')).body).toMatchObject({
    page: { fan_count: 12_400 },
    catalog: { error: 'Not linked' },
  })
  await ask('DELETE disconnect')
  // With the first link deleted the number is free again, so the attempt refused with 409 above
  // now succeeds.
  expect((await link(other.owner)).status).toBe(200)

  // Fails the second exchange, where the short-lived token is part of the request. The browser
  // gets the reason, and comeBack checks that no secret came with it.
  meta.behaviour.fails = { at: /fb_exchange_token/, words: 'Malformed' }
  expect((await signIn()).query).toEqual({ meta_oauth: 'error', detail: 'Malformed …' })
  // The failure above is still set but does not show: without a code the callback stops before it
  // asks for a token.
  meta.behaviour.declines = true
  expect((await signIn()).query).toEqual({
    meta_oauth: 'error',
    detail: 'The sign-in with Facebook was cancelled.',
  })
})

test('a signed message stands in the inbox once and is answered; an unsigned one is refused', async () => {
  const { server, meta, ask, link, deliver } = await socialShop()
  await link()
  // Plus signs in a query stand for spaces, so the token sent is "it is us". The right one gets
  // the challenge back as the body, a wrong one gets 403.
  const verify = (token: string) =>
    server.app.inject(`/api/v1/meta/webhook?hub.verify_token=${token}&hub.challenge=77`)
  expect([(await verify('it+is+us')).body, (await verify('no')).statusCode]).toEqual(['77', 403])

  const hello = meta.delivery('94771', 'Nimal', 'Any soap?')
  // The replaced headers carry no signature. On the next line the signature is there, but the body
  // was changed after signing.
  expect(await deliver({ ...hello, headers: { 'content-type': 'application/json' } })).toBe(403)
  expect(await deliver({ ...hello, body: hello.body.replace('soap', 'gold') })).toBe(403)
  expect((await ask('GET whatsapp/inbox')).body).toEqual({ conversations: [], unread: 0 })

  // Both deliveries get 200, though the message is stored once: an error would make the service
  // send it again.
  expect(await Promise.all([deliver(hello), deliver(hello)])).toEqual([200, 200])
  await deliver(
    meta.delivery('94772', '', { type: 'image', image: { caption: 'This' }, timestamp: '1700000000' }),
  )
  // A message without an id is accepted and dropped; the inbox below shows no conversation for
  // this number.
  expect(await deliver(meta.delivery('94773', '', { id: null }))).toBe(200)
  expect((await ask('GET whatsapp/inbox')).body).toMatchObject({
    unread: 2,
    conversations: [{ name: 'Nimal', last_body: 'Any soap?', unread: 1 }, { last_body: '[image] This' }],
  })

  const reply = (wa_id: string) => ask('POST whatsapp/reply', { wa_id, text: ' Yes ' })
  // WhatsApp takes free text only within 24 hours of the customer's last message, and the
  // timestamp of this one is far older.
  expect((await reply('94772')).status).toBe(409)
  // The failed reply must not stay in the thread, which below holds a single outgoing message.
  meta.behaviour.fails = { at: /messages/, words: 'Session has expired' }
  expect(await reply('94771')).toMatchObject({ status: 502, body: { detail: 'Session has expired …' } })
  meta.behaviour.fails = null
  await reply('94771')
  // The spaces around the reply are trimmed before it is sent and stored.
  expect(meta.postedTo('messages')).toMatchObject([{ to: '94771', text: { body: 'Yes' } }])
  expect((await ask('GET whatsapp/thread?wa_id=94771')).body.messages).toMatchObject([
    { direction: 'in', body: 'Any soap?' },
    { direction: 'out', body: 'Yes' },
  ])
  // Two were unread; the conversation with Nimal has been opened and answered, so the picture
  // alone remains.
  expect((await ask('GET whatsapp/inbox')).body.unread).toBe(1)
})

test('a cart becomes one order at our own prices, and confirming it a bill', async () => {
  const { owner, businessId, meta, ask, link, deliver, addProduct, stockOf, stored } = await socialShop()
  await link()
  const soap = await addProduct()
  // The first item names this shop's soap at a false price, the second a product of business 0,
  // which is not this shop.
  const product_items = [
    { product_retailer_id: `pos-${businessId}-${soap}`, quantity: 2, item_price: 1 },
    { product_retailer_id: `pos-0-${soap}`, quantity: 1, item_price: 5 },
  ]
  const cart = meta.delivery('94771', 'Nimal', { type: 'order', order: { product_items } })
  await Promise.all([deliver(cart), deliver(cart)])
  // The pattern matches any request, so the orders must come from our own database while the
  // service is down.
  meta.behaviour.fails = { at: /./ }
  const { orders } = (await ask('GET hub')).body
  // Two pieces at our price of 150 make 300; the prices in the cart would have made 7.
  expect(orders).toMatchObject([
    { total: 300, customer_phone: '+94771', items: [{ name: 'Soap', quantity: 2 }] },
  ])
  // What was not taken over is told in the notes. The s flag lets the pattern run across line
  // breaks.
  expect(orders[0].notes).toMatch(/saw Soap at 1.*not among your products/s)

  // The move always claims to start from pending, as a window with an old view would.
  const move = (status: string) =>
    owner.call('PATCH', `/api/v1/shopfront-manage/orders/${orders[0].id}/status`, { status, from: 'pending' })
  await move('confirmed')
  // Another window still shows it as pending, and knows of no bill.
  expect([(await move('confirmed')).status, (await move('cancelled')).status]).toEqual([200, 409])
  expect(await stored('sales')).toMatchObject([{ total_amount: 300, payment_method: 'online order' }])
  // Confirming twice took the two pieces once; a second bill would have left 6.
  expect(await stockOf(soap)).toBe(8)

  // The service sends a delivery again for days; what the shop has cancelled since must not be ordered anew.
  await owner.call('PATCH', `/api/v1/shopfront-manage/orders/${orders[0].id}/status`, { status: 'cancelled' })
  await deliver(cart)
  expect((await ask('GET hub')).body.orders).toMatchObject([{ status: 'cancelled' }])
})

test('the catalog gets the marked products without costs or notes, and loses those that are gone', async () => {
  const { meta, ask, link, addProduct, push, product, owner } = await socialShop()
  await link()
  const soap = await addProduct({ product_images: PHOTOS, notes: 'private', cost_price: 98.76 })
  const free = await addProduct({ product_name: 'Sample', image_url: 'imported.jpg', selling_price: 0 })
  const mark = (id: number, query = 'true') => ask(`PATCH products/${id}/catalog-publish?published=${query}`)
  // This product has no photo, so it is refused before it is marked.
  expect((await mark(await addProduct())).status).toBe(422)
  // The photo is there but the price is zero: the mark is kept, and the sync reports why the
  // product was not sent.
  expect((await mark(free)).body.sync).toMatchObject({
    ok: false,
    error: 'Sample: Price or image is missing.',
  })
  // Picks the second photo by its full address; the item in the catalog must still show it at the
  // end.
  expect((await mark(soap, `true&image_url=${PUBLIC}${PHOTOS[1]}`)).body.sync.ok).toBe(true)
  expect((await ask('GET hub')).body.catalog.pos_products).toMatchObject([
    { id: free, catalog_status: 'not_sent' },
    { id: soap, catalog_status: 'in_catalog' },
  ])
  // Without its mark this product no longer makes the sync fail. The soap was sent before and has
  // not changed, so nothing is left to send.
  await mark(free, 'false')
  expect((await ask('POST catalog/sync')).body).toMatchObject({
    ok: true,
    synced: 0,
    whatsapp_catalog: 'linked',
  })

  // An ordinary edit that names neither the mark nor the photos must not wipe them.
  await owner.call('PUT', `/api/v1/products/${soap}`, { description: 'Mild', selling_price: 1 })
  expect(await product(soap)).toMatchObject({ meta_catalog_published: true, product_images: PHOTOS })
  // Pressed twice, it is sent once: each would hold the whole catalog.
  const syncs = await Promise.all([ask('POST catalog/sync'), ask('POST catalog/sync')])
  // Either request may come first, so the answers are sorted: one sends the changed soap, the
  // other finds nothing to do.
  expect(syncs.map(({ body }) => [body.synced, body.whatsapp_catalog]).sort()).toEqual([
    [0, 'already'],
    [1, 'already'],
  ])
  const items = [...meta.items.values()]
  expect(items).toMatchObject([{ description: 'Mild', price: '150.00 LKR', image_link: PUBLIC + PHOTOS[1] }])
  // These are the note and the cost price given to the soap above.
  expect(JSON.stringify(items)).not.toMatch(/private|98\.76/)

  // The product is deleted by a push from a device, not by a social route, so the sync has to
  // notice by itself that it is gone.
  await push([{ entity: 'product', action: 'delete', entity_id: soap }])
  await ask('POST catalog/sync?full=true')
  expect((await ask('GET catalog/items')).body.items).toEqual([])
})

test('a product counts as posted only where the post was taken', async () => {
  const { meta, ask, link, addProduct, product } = await socialShop()
  await link()
  const product_id = await addProduct()
  const post = (targets: string[]) =>
    ask('POST publish', { product_id, caption: 'New', image_urls: PHOTOS, targets })
  // Breaks the last step at Instagram and leaves Facebook working, so one request has both
  // outcomes.
  meta.behaviour.fails = { at: /media_publish/, words: 'Too wide' }
  expect((await post(['facebook', 'instagram'])).body).toMatchObject({
    facebook: { ok: true },
    instagram: { ok: false, error: 'Too wide …' },
  })
  expect(
    meta
      .postedTo('photos')
      .map(({ url }) => url)
      .sort(),
  ).toEqual(PHOTOS.map(path => PUBLIC + path))
  expect(meta.postedTo('feed')).toMatchObject([{ message: 'New', attached_media: [{}, {}] }])
  expect(await product(product_id)).toMatchObject({ meta_facebook_posted: true })
  // The mark may be false or not there at all; both mean not posted.
  expect((await product(product_id))?.meta_instagram_posted).toBeFalsy()
  meta.behaviour.fails = null
  // Trying again at Instagram alone adds its mark without a second post on Facebook.
  await post(['instagram'])
  expect((await product(product_id))?.meta_instagram_posted).toBe(true)
})

test('each route has its right, and the explorer gives no token away', async () => {
  const { server, businessId, branchId, owner, ask, link } = await socialShop()
  await link()
  const cashier = await hire(server, businessId, branchId, 'cashier')
  const stranger = (await newShop(server)).owner
  // Each entry is a caller and the requests that must give him 403: the stranger belongs to
  // another shop, the cashier lacks the full role, and the owner is not the owner of the platform.
  const rights: [Caller, string[]][] = [
    [
      stranger,
      [
        'GET status',
        'GET whatsapp/inbox',
        'GET whatsapp/thread',
        'POST whatsapp/reply',
        'PATCH products/1/catalog-publish',
      ],
    ],
    [
      cashier,
      ['GET hub', 'GET oauth/start', 'GET choices', 'POST page', 'DELETE disconnect', 'POST publish'],
    ],
    [cashier, ['GET test/info', 'GET catalog/items', 'POST catalog/sync']],
    [owner, ['GET test/graph', 'POST test/post', 'POST catalog/add-product']],
  ]
  // Naming the business makes the stranger ask for this shop and not his own. The line is passed
  // to expect so that a failure shows which route it was.
  for (const [by, lines] of rights)
    for (const line of lines)
      expect((await ask(`${line}?business_id=${businessId}`, undefined, by)).status, line).toBe(403)
  expect((await ask(`GET whatsapp/inbox?business_id=${businessId}`, undefined, cashier)).status).toBe(200)

  const operator = await newPerson(server)
  // Changed on the running server, which makes this person the owner of the platform from here on.
  server.config.platformOwnerEmail = operator.person.email ?? ''
  const explore = (query: string) =>
    ask(`GET test/graph?business_id=${businessId}&${query}`, undefined, operator)
  expect((await explore('path=me/accounts')).body.data).toMatchObject([{ name: 'Perera Stores' }])
  // A token field written in capitals and nested, a path that climbs upwards, and an encoded
  // question mark that would add a parameter.
  for (const query of [
    'path=me&fields=accounts{ACCESS_TOKEN.as(x)}',
    'path=a/../b',
    'path=me%3Fmethod=delete',
  ])
    expect((await explore(query)).status, query).toBe(422)
})
