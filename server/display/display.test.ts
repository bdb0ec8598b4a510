/*
 * Plays tills, customer displays and strangers against test servers, by injected requests where
 * the sender's address matters and by real sockets where messages flow. A till gets a session,
 * `pair` gives it a token for a display, and the display opens its socket with that token; from
 * then on carts and settings come to it, and the till hears which displays are there. Time is
 * mostly moved by changing rows in the database rather than by waiting. Messages are taken with
 * `next`, by their type, so a test first takes the greeting `settings` and then what it is about.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { DISPLAY_PATH, type DisplayMedia } from '../../common/display/media'
import type { DeviceSocket } from '../accounts/deviceSockets'
import { openSession } from '../accounts/sessions'
import { type Caller, callerOf, hire, newShop } from '../accounts/testing'
import type { Database } from '../database/database'
import { type TestServer, testServer, unique } from '../testing'
import { connect } from '../testingSockets'
import { tellTillsOfDisplays } from './tills'

type Shop = Awaited<ReturnType<typeof newShop>>

/**
 * Opens the session directly in the database with a device name of its own, so one owner can have
 * several tills in a test without signing in.
 */
async function newTill(server: TestServer, { owner, businessId, branchId }: Shop) {
  const token = await openSession(server.database, owner.person.id, { businessId, branchId }, unique('till'))
  const till = callerOf(server, owner.person, token)
  // The server makes the part before the dot and the display chooses the part after it. Each call
  // gives a new pair, as for another display.
  const pair = async () =>
    `${(await till.call('POST', `${DISPLAY_PATH}/token`)).body.token}.${unique('display')}`
  return { ...till, pair }
}

/** Somebody behind a public address, with or without a session. */
function at({ app }: TestServer, remoteAddress: string, token?: string) {
  // A payload makes it a POST. The fields of the answer are spread after `status`, so a body with
  // a `status` of its own would hide the code.
  return async (path: string, payload?: object) => {
    const answer = await app.inject({
      method: payload ? 'POST' : 'GET',
      url: `${DISPLAY_PATH}/${path}`,
      headers: token ? { authorization: `Bearer ${token}` } : {},
      payload,
      remoteAddress,
    })
    return { status: answer.statusCode, ...answer.json() }
  }
}

/**
 * The Blob has no type, so the server can only go by the bytes, the role and the name, which may
 * lie.
 */
async function upload({ app }: TestServer, token: string, role: string, bytes: Buffer, name = 'file') {
  const payload = new FormData()
  payload.set('role', role)
  payload.set('file', new Blob([new Uint8Array(bytes)]), name)
  const headers = { authorization: `Bearer ${token}` }
  return (await app.inject({ method: 'POST', url: `${DISPLAY_PATH}/media`, headers, payload })).statusCode
}

const PHOTO = Buffer.from('ffd8ffe000104a464946000100000000', 'hex')
/**
 * The bytes count from 0 to 250 and begin again. As 251 divides no power of two, a block that is
 * swapped or shifted by such a size shows up in the comparison of ranges.
 */
const VIDEO = Buffer.concat([
  Buffer.from('1a45dfa3', 'hex'),
  Buffer.from(Array.from({ length: 2_500_000 }, (_, index) => index % 251)),
])

test('a till is listed in its own network only, for two minutes after somebody asked for it, and for one display', async () => {
  const server = await testServer()
  const shop = await newShop(server)
  // Till and tablet share the first four groups of their addresses, 2001:db8:1:1, and differ only
  // after them. The stranger differs in the fourth group, which already makes it another network.
  const till = at(server, '2001:db8:1:1::1', (await newTill(server, shop)).token)
  const [tablet, stranger] = [at(server, '2001:db8:1:1::2'), at(server, '2001:db8:1:2::2')]
  const listed = async () => (await tablet('looking-pos')).pos_list

  // With `auto` a till only reports that it is still there. That alone must not list it: somebody
  // has to ask first.
  await till('register-looking', { device_name: 'Nimal', auto: true })
  expect(await listed()).toEqual([])

  await till('register-looking', { device_name: 'Nimal' })
  // Kept from the time when it was valid, to show below that an old entry cannot be used after the
  // till has left the list.
  const [late] = await listed()
  await server.database.query(
    `update discoverable_tills set asked_at = asked_at - interval '2 minutes' where business_id = $1`,
    [shop.businessId],
  )
  // Nor does an automatic report lengthen the two minutes that have just run out.
  await till('register-looking', { device_name: 'Nimal', auto: true })
  expect(await listed()).toEqual([])
  expect((await tablet('connect-to-pos', late)).status).toBe(404)

  await till('register-looking', { device_name: 'Nimal' })
  const [found] = await listed()
  expect((await stranger('looking-pos')).pos_list).toEqual([])
  expect((await stranger('connect-to-pos', found)).status).toBe(404)
  expect((await tablet('connect-to-pos', found)).token).toMatch(/^[\w-]{43}$/)
  // The first connection used up the entry, so the same one finds nothing now.
  expect((await tablet('connect-to-pos', found)).status).toBe(404)
})

test('a till has twenty displays at most, and each that goes makes room', async () => {
  const server = await testServer()
  const address = await server.listen()
  const token = await (await newTill(server, await newShop(server))).pair()
  const open = () => connect(address, `${DISPLAY_PATH}/ws`, token)
  const displays = await Promise.all(Array.from({ length: 20 }, open))
  // Waits until the server has greeted all twenty. Otherwise the next one could arrive before they
  // are counted.
  await Promise.all(displays.map(display => display.next('settings')))
  expect(await (await open()).closed).toBe(1008)
  await displays[0]?.close()
  await (await open()).next('settings')
})

test.each([
  ['a tablet in the network of the server', '::ffff:192.168.1.23', undefined, 1],
  ['a stranger', '203.0.113.9', undefined, 0],
  ['a stranger who names an address of the shop', '203.0.113.9', '192.168.1.23', 0],
  ['the same behind a proxy', '127.0.0.1', '192.168.1.23, 203.0.113.9', 0],
])('a till on the server’s own computer and %s', async (who, remoteAddress, forwarded, times) => {
  const server = await testServer()
  const device_name = unique(who)
  await at(
    server,
    '::1',
    (await newTill(server, await newShop(server))).token,
  )('register-looking', { device_name })
  const headers = forwarded ? { 'x-forwarded-for': forwarded } : {}
  const { body } = await server.app.inject({ url: `${DISPLAY_PATH}/looking-pos`, remoteAddress, headers })
  // Counts the name in the raw answer: a text without it stays in one piece, and 1 - 1 is 0. Other
  // tills in the list do not disturb this.
  expect(body.split(device_name).length - 1).toBe(times)
})

test('only the display that waits gets its token, also when the first answer is lost', async () => {
  const server = await testServer()
  const { token } = await newTill(server, await newShop(server))
  // Both tills have the same session and differ only in the address, so it is the address that
  // decides what they see.
  const [tablet, till, farTill] = [
    at(server, '203.0.113.5'),
    at(server, '203.0.113.5', token),
    at(server, '203.0.113.6', token),
  ]
  const { pairing_id } = await tablet('register-waiting', { device_name: 'Display' })
  const check = (id: string) => tablet(`check-assignment?pairing_id=${id}`)
  const [listed] = (await till('waiting-displays')).displays

  expect((await farTill('waiting-displays')).displays).toEqual([])
  expect((await farTill('connect', listed)).status).toBe(404)
  expect(await check(pairing_id)).toEqual({ status: 200, assigned: false })
  expect((await till('connect', listed)).status).toBe(200)

  // The till is shown another id than the one the display asks with. Whoever reads the list of
  // waiting displays can therefore not fetch the token in their place.
  expect((await check(listed.pairing_id)).status).toBe(404)
  expect((await tablet(`settings?token=${listed.pairing_id}`)).status).toBe(401)
  const assigned = await check(pairing_id)
  // Asking again gives the same token, so a display whose first answer got lost is not shut out.
  expect(await check(pairing_id)).toEqual(assigned)
  expect((await tablet(`settings?token=${assigned.token}`)).status).toBe(200)
  expect((await till('connect', listed)).status).toBe(404)
})

test('a link lets in the first display that opens it, for ten minutes', async () => {
  const server = await testServer()
  const till = await newTill(server, await newShop(server))
  const ask = async (token: string) =>
    (await server.app.inject(`${DISPLAY_PATH}/settings?token=${token}`)).statusCode
  const token = await till.pair()
  const [code] = token.split('.')
  // Without the display's own part the code opens nothing.
  expect(await ask(`${code}`)).toBe(401)
  // One display may ask twice at the same moment, with both halves equal. Neither request may take
  // the other for a stranger.
  expect(await Promise.all([ask(token), ask(token)])).toEqual([200, 200])
  // The link now belongs to the first display: another name with the same code is refused, while
  // the first goes on.
  expect([await ask(`${code}.another`), await ask(token)]).toEqual([401, 200])

  const late = await till.pair()
  await server.database.query(`update display_links set made_at = made_at - interval '10 minutes'`)
  expect(await ask(late)).toBe(401)
})

test('carts reach the display of their own till in order, through another server process', async () => {
  // Till and display are on different servers, so what passes between them has to go through the
  // database.
  const [server, other] = [await testServer(), await testServer()]
  const [address, otherAddress] = [await server.listen(), await other.listen()]
  const shop = await newShop(server)
  const [till, neighbour] = [await newTill(server, shop), await newTill(server, shop)]
  const token = await till.pair()
  const socket = await connect(address, '/api/v1/sync/ws', till.token)
  socket.send({ type: 'heartbeat' })
  // Says that the till is registered and has no display yet. Without taking it here, the same
  // notice after `display.close()` could be mistaken for this one.
  await socket.next('customer_display_disconnected')
  const display = await connect(otherAddress, `${DISPLAY_PATH}/ws`, token)
  const beside = await connect(otherAddress, `${DISPLAY_PATH}/ws`, await neighbour.pair())
  await socket.next('customer_display_connected')

  // As JSON this is about 8,300 characters, more than the 8,000 bytes that a PostgreSQL notice can
  // carry. Such a cart cannot travel in the notice itself.
  const items = Array.from({ length: 200 }, (_, index) => ({ name: `A rather long name of item ${index}` }))
  // A till says its cart again whenever its line or its display comes back.
  const carts = [{ items }, { items, completed: true }, { items: [] }, { items: [] }]
  for (const cart of carts) socket.send({ type: 'customer_display_cart', cart })
  const heard = []
  for (const _cart of carts) heard.push(await display.next('cart'))
  expect(heard).toMatchObject(carts)

  await display.close()
  await socket.next('customer_display_disconnected')
  const again = await connect(address, `${DISPLAY_PATH}/ws`, token)
  // A display that comes back is given the last paid cart and then the newest one, not all four.
  expect([await again.next('cart'), await again.next('cart')]).toEqual([heard[1], heard[3]])

  await beside.next('settings')
  // A gap of 100 is cut to 64. The settings also reach the display of the neighbouring till in the
  // same shop, while its carts do not, as the empty `waiting` shows.
  await till.call('PUT', `${DISPLAY_PATH}/settings`, { prefs: { gap: 100 } })
  expect(await beside.next('settings')).toMatchObject({ prefs: { gap: 64 } })
  expect(beside.waiting).toEqual([])
  // The session of a till is no token for a display, even though it is valid elsewhere.
  await (await connect(address, `${DISPLAY_PATH}/ws`, till.token)).next('error')
})

test('the till shows the code of each display, and can part from all of them at once', async () => {
  const server = await testServer()
  const [address, shop] = [await server.listen(), await newShop(server)]
  const [till, neighbour] = [await newTill(server, shop), await newTill(server, shop)]
  const socket = await connect(address, '/api/v1/sync/ws', till.token)
  socket.send({ type: 'heartbeat' })
  await socket.next('customer_display_disconnected')
  const open = async ({ pair }: typeof till) => {
    const token = await pair()
    const display = await connect(address, `${DISPLAY_PATH}/ws`, token)
    return { ...display, token, code: (await display.next('settings')).code }
  }
  const own = await open(till)
  expect((await socket.next('customer_display_connected')).codes).toEqual([own.code])
  const [stranger, beside] = [await open(till), await open(neighbour)]
  // The codes come sorted, whichever display connected first.
  expect((await socket.next('customer_display_connected')).codes).toEqual([own.code, stranger.code].sort())

  // A link that nobody has opened yet. Parting has to end it too, or a display could still come in
  // with it afterwards.
  const unused = await till.pair()
  await till.call('POST', `${DISPLAY_PATH}/register-looking`, {})
  expect((await till.call('POST', `${DISPLAY_PATH}/disconnect`, {})).status).toBe(200)
  expect(await Promise.all([own.closed, stranger.closed])).toEqual([1008, 1008])
  await socket.next('customer_display_disconnected')
  for (const token of [stranger.token, unused])
    await (await connect(address, `${DISPLAY_PATH}/ws`, token)).next('error')
  // The neighbour has the same owner and shop, but its display keeps its token.
  await (await connect(address, `${DISPLAY_PATH}/ws`, beside.token)).next('settings')
  const tills = server.database.query('select from discoverable_tills where business_id = $1', [
    shop.businessId,
  ])
  expect(await tills).toEqual([])
})

test('whoever names another till sees none of its carts, and its display stays when the next one signs in', async () => {
  const server = await testServer()
  const address = await server.listen()
  const { owner, businessId, branchId } = await newShop(server)
  const [cashier, thief] = [
    await hire(server, businessId, branchId, 'cashier'),
    await hire(server, businessId, branchId, 'cashier'),
  ]
  // The device name is no secret and the thief gives the same one below. Only the key tells the
  // two tills apart.
  const [device, key] = [unique('till'), crypto.randomUUID()]
  const open = async (token: string) => {
    const display = await connect(address, `${DISPLAY_PATH}/ws`, token)
    await display.next('settings')
    return display
  }
  const pair = async (by: Caller, till_key?: string) =>
    `${(await by.call('POST', `${DISPLAY_PATH}/token`, { till_key })).body.token}.${unique('display')}`
  const standAt = async (by: Caller, till_key?: string) => {
    const socket = await connect(address, '/api/v1/sync/ws', by.token)
    socket.send({ type: 'heartbeat', client_device_id: device, till_key })
    await socket.next('heartbeat_ack')
    return (name: string) => socket.send({ type: 'customer_display_cart', cart: { items: [{ name }] } })
  }
  // The till reports without a key at first, and its display gets a token that is bound to none.
  await standAt(owner)
  const older = await pair(owner)
  await (await open(older)).close()
  // Marks that token as one that waits for a key. The next report of the owner's till brings the
  // key, and the last line shows that the token then follows it.
  await server.database.query('update display_tokens set awaits_key = true where business_id = $1', [
    businessId,
  ])
  const show = await standAt(owner, key)
  const display = await open(await pair(owner, key))
  const showAsThief = await standAt(thief, crypto.randomUUID())
  const spies = [await open(await pair(thief)), await open(await pair(thief, crypto.randomUUID()))]

  // Sent before the real cart: if it got through, one of the waits for a cart below would meet it
  // instead of the expected name.
  showAsThief('Call 0700000000')
  show('Soap')
  expect(await display.next('cart')).toMatchObject({ items: [{ name: 'Soap' }] })
  // After a break a till shows its bill before it reports itself.
  const back = await connect(address, '/api/v1/sync/ws', owner.token)
  // This socket has sent no heartbeat, so the key in the message itself has to lead the cart to
  // the display.
  back.send({ type: 'customer_display_cart', till_key: key, cart: { items: [{ name: 'Rice' }] } })
  expect(await display.next('cart')).toMatchObject({ items: [{ name: 'Rice' }] })
  // Another person at the same till: the key stays, so the display paired by the owner goes on
  // with the cashier's carts.
  const showNext = await standAt(cashier, key)
  showNext('Tea')
  expect(await display.next('cart')).toMatchObject({ items: [{ name: 'Tea' }] })
  for (const spy of spies) expect(spy.waiting).toEqual([])
  // Opened only now, it is given the cart that the till showed last.
  expect(await (await open(older)).next('cart')).toMatchObject({ items: [{ name: 'Tea' }] })
})

test('a display goes on after a crash of the database, which forgets the carts and their numbers', async () => {
  const server = await testServer()
  const address = await server.listen()
  const shop = await newShop(server)
  const till = await newTill(server, shop)
  const socket = await connect(address, '/api/v1/sync/ws', till.token)
  const token = await till.pair()
  async function openDisplay() {
    const display = await connect(address, `${DISPLAY_PATH}/ws`, token)
    await display.next('settings')
    return display
  }
  const show = (name: string) => socket.send({ type: 'customer_display_cart', cart: { items: [{ name }] } })

  const first = await openDisplay()
  show('Soap')
  await first.next('cart')
  // Copies the cart under a very high number, which `overriding system value` allows for a column
  // that numbers itself. The display opened next has then seen that number.
  await server.database.query(
    `insert into display_carts (id, business_id, device_id, is_paid, message) overriding system value
     select 1000000000000, business_id, device_id, is_paid, message from display_carts where business_id = $1`,
    [shop.businessId],
  )
  const display = await openDisplay()
  await display.next('cart')
  await server.database.query('delete from display_carts where business_id = $1', [shop.businessId])
  // This cart gets a number far below the one already seen. A display that waited for higher
  // numbers only would stay on the old cart.
  show('Tea')
  expect(await display.next('cart')).toMatchObject({ items: [{ name: 'Tea' }] })
})

test('a display hears when its till is cut off, since that sells on without it', async () => {
  const server = await testServer()
  const address = await server.listen()
  const till = await newTill(server, await newShop(server))
  // Set before the sockets open, so that intervals started from then on move only by hand. Only
  // intervals are replaced: `setTimeout` goes on in real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const socket = await connect(address, '/api/v1/sync/ws', till.token)
  socket.send({ type: 'heartbeat' })
  await socket.next('heartbeat_ack')
  const display = await connect(address, `${DISPLAY_PATH}/ws`, await till.pair())
  await display.next('settings')
  const isTillAway = async () => {
    vi.advanceTimersByTime(20_000)
    return (await display.next('ping')).is_till_away
  }
  expect(await isTillAway()).toBe(false)
  await socket.close()
  // The server may notice the closed socket a little later, so each try moves the clock on and
  // reads another ping.
  await expect.poll(isTillAway).toBe(true)
})

test('media are told by their content, sent in ranges and moved within their list; a display only reads its own', async () => {
  const server = await testServer()
  const till = await newTill(server, await newShop(server))
  const list = async (): Promise<DisplayMedia[]> =>
    (await till.call('GET', `${DISPLAY_PATH}/settings`)).body.media
  const add = (role: string, bytes: Buffer, name?: string) => upload(server, till.token, role, bytes, name)

  // The name says picture but the content is a drawing with a script, and the content decides.
  expect(await add('side', Buffer.from('<svg onload="alert(1)"/>'), 'a.png')).toBe(415)
  expect(await add('sale', PHOTO)).toBe(415)
  await add('side', PHOTO, 'first')
  await add('sale', VIDEO, 'video')
  await add('side', PHOTO, 'second')
  const [, video, second] = await list()
  await till.call('POST', `${DISPLAY_PATH}/media/${second?.id}/move`, { direction: 'up' })
  // The move exchanges `second` with the one before it in its own role, `first`. The video between
  // them belongs to `sale` and keeps its place.
  expect((await list()).map(({ name }) => name)).toEqual(['second', 'video', 'first'])

  const part = await server.app.inject({ url: video?.url, headers: { range: 'bytes=1000000-2200000' } })
  expect(part.statusCode).toBe(206)
  // A range includes its last byte and `subarray` does not, hence 2_200_001: together 1,200,001
  // bytes.
  expect(part.rawPayload.equals(VIDEO.subarray(1_000_000, 2_200_001))).toBe(true)

  const [own, foreign] = [await till.pair(), await (await newTill(server, await newShop(server))).pair()]
  const file = (token: string) => server.app.inject(`${DISPLAY_PATH}/media/${second?.id}/file?token=${token}`)
  expect([(await file(own)).statusCode, (await file(foreign)).statusCode]).toEqual([200, 404])
  expect((await server.app.inject(`${DISPLAY_PATH}/files/%00`)).statusCode).toBeLessThan(500)
  // The token has just opened a file, so it is valid. It is refused here because a display may
  // neither change anything nor ask as a person, whether the token stands in the header or in the
  // address.
  const display = callerOf(server, till.person, own)
  for (const [method, url] of [
    ['PUT', `${DISPLAY_PATH}/settings`],
    ['POST', `${DISPLAY_PATH}/token`],
    ['DELETE', `${DISPLAY_PATH}/media/${second?.id}`],
    ['GET', '/api/v1/auth/me'],
  ] as const)
    expect((await display.call(method, `${url}?token=${own}`)).status, url).toBe(401)

  // Three are there already and 21 follow, which makes 24. The next one is refused.
  for (let count = 3; count < 24; count++) await add('side', PHOTO)
  expect(await add('side', PHOTO)).toBe(409)
})

test('displays that belong to no till cannot fill the server, and keep out none that does', async () => {
  const server = await testServer()
  const till = await newTill(server, await newShop(server))
  const address = await server.listen()
  const path = `${DISPLAY_PATH}/ws`
  // These stay open after their error and so take up places. The one after them is cut off without
  // a closing message, which a client sees as 1006.
  for (let open = 0; open < 50; open++) await (await connect(address, path, 'of no till')).next('error')
  expect(await (await connect(address, path, 'of no till')).closed).toBe(1006)
  // A display with a valid token does not count among those fifty.
  await (await connect(address, path, await till.pair())).next('settings')
})

test('the tills of a business are told once of all displays that come and go meanwhile', async () => {
  // Takes the listener that `tellTillsOfDisplays` registers, so the test can send notices itself
  // without a database.
  let hear = (_payload: string) => {}
  const query = vi.fn(async () => [])
  const database = {
    listen: async (_channel: string, onMessage: typeof hear) => {
      hear = onMessage
    },
    query,
  } as unknown as Database
  const send = vi.fn()
  const till = { place: { businessId: 1, branchId: 2 }, deviceId: 'till', send } as unknown as DeviceSocket
  await tellTillsOfDisplays(database, () => [till])
  // The loop never awaits, so all hundred notices arrive before the first question can be
  // answered. The one question finds no display, and the till is told so.
  for (let notice = 0; notice < 100; notice++) hear(JSON.stringify({ businessId: 1, deviceId: 'till' }))
  await vi.waitFor(() => expect(send).toHaveBeenCalledWith({ type: 'customer_display_disconnected' }))
  expect(query).toHaveBeenCalledOnce()
})
