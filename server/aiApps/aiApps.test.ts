/*
 * Plays an outside AI app against a running server, from the approval by a person through the
 * token exchange to tool calls, photo uploads and the end of access. Most tests begin with
 * shopForApps, whose approve stops at the address the app is sent back to, while connect also lets
 * the app finish there and hands it over ready for use. Refusals are checked beside successes, and
 * the figures expected later in a test often depend on the steps before them, so the order within
 * a test matters.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { APPROVAL_PATH, everyPermission, PHOTO_PATH } from '../../common/aiApps/consent'
import { CALLBACK, startAiApp } from '../../outside/aiApp'
import { createPushService } from '../../outside/pushService'
import { setPassword } from '../accounts/passwords'
import { type Caller, hire, newShop } from '../accounts/testing'
import type { FetchPublic } from '../http/callOutside'
import { fetchPublic } from '../http/fetchPublic'
import { countFile } from '../http/fileAllowance'
import { writeRecords } from '../records/write'
import { pushingShop, sale } from '../sync/push/testing'
import { testServer } from '../testing'
import { MCP_PATH } from './oauthRoutes'

const SLOW = { timeout: 60_000 }
/**
 * Sixteen bytes that the upload route accepts as a picture, while '<svg>' under the same content
 * type is refused with 415.
 */
const PNG = Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex')
/**
 * Each call makes a new key. To repeat a request, spread it into an object once and send that
 * object again.
 */
const key = () => ({ request_key: randomUUID() })

const WEB_PICTURE = 'https://pictures.example/tea'
const web: FetchPublic = async (address, asked) =>
  address === WEB_PICTURE ? { status: 200, body: Buffer.concat([PNG, PNG]) } : fetchPublic(address, asked)

async function shopForApps(outside = web) {
  const shop = await pushingShop({}, { fetchPublic: outside })
  const address = await shop.server.listen()
  // Takes the person's part: opens the app's link, reads the request and sends back the very ids
  // that were shown. What is given as decision is spread last and overrides them, which lets a
  // test untick, refuse or name another branch.
  async function approve(by: Caller, decision = {}) {
    const app = await startAiApp(address)
    // The redirect must not be followed, since the id of the request is read from its location
    // header. That may be a relative address, hence the base given to URL below.
    const page = (await fetch(app.kept.sendsTo, { redirect: 'manual' })).headers.get('location')
    const request_id = new URL(String(page), address).searchParams.get('mcp_approval')
    const asked = (await by.call('GET', `${APPROVAL_PATH}?request_id=${request_id}`)).body
    // Handed out as a function so that a test can answer the same request a second time.
    const decide = () => by.call('POST', APPROVAL_PATH, { ...asked, request_id, allow: true, ...decision })
    const { status, body } = await decide()
    return { app, decide, status, returnedTo: String(body.redirect_to) }
  }
  async function connect(by: Caller, decision = {}) {
    const { app, returnedTo } = await approve(by, decision)
    await app.finish(returnedTo)
    return app
  }
  // A second branch of the same business, to try what an app may do outside its own.
  const other = await shop.owner.call('POST', '/api/v1/branches/branches', {
    ...shop.place,
    branch_name: 'Galle',
  })
  return { ...shop, address, approve, connect, elsewhere: { branch_id: Number(other.body.data.id) } }
}

test(
  'an application uses each ability in its branch, and a repeated call books nothing twice',
  SLOW,
  async () => {
    const { connect, owner, push, stored, stockOf, elsewhere, server, addProduct } = await shopForApps()
    const { use, tools } = await connect(owner)
    // Sends one request_key two times and returns the second answer, so a double booking would
    // show in the figures that follow.
    async function twice(name: string, given: object) {
      const same = { ...given, ...key() }
      await use(name, same)
      return use(name, same)
    }
    const { id: product_id } = await twice('add_product', {
      product_name: 'Tea',
      selling_price: 90,
      initial_stock: 5,
    })
    await use('update_product', { product_id, selling_price: 95, barcode: '479', unit: 'box' })
    expect(await use('search_products', { query: '479' })).toMatchObject([
      { selling_price: 95, unit: 'box', stock: 5 },
    ])
    // Every row starts from what the one before it left: 5 + 3 = 8, 8 - 1 = 7, and a count sets
    // 2.5 outright. Had the receipt been booked twice, the first row would give 11.
    for (const [action, quantity, stock] of [
      ['receive', 3, 8],
      ['remove', 1, 7],
      ['count', 2.5, 2.5],
    ])
      expect(await twice('change_stock', { product_id, action, quantity })).toMatchObject({ stock })
    // One key serves all these calls. Refusing 3 out of 2.5 does not use it up, as the removal of
    // 2.5 then succeeds. The repeat reports 0 again instead of failing for lack of stock, and the
    // key is refused for a different action.
    const removal = { product_id, action: 'remove', quantity: 2.5, ...key() }
    await expect(use('change_stock', { ...removal, quantity: 3 })).rejects.toThrow('more than available')
    await use('change_stock', removal)
    expect(await use('change_stock', removal)).toMatchObject({ stock: 0 })
    await expect(use('change_stock', { ...removal, action: 'receive' })).rejects.toThrow('another action')

    const { new_ids } = await push([
      { entity: 'supplier', action: 'create', local_id: 's', data: { supplier_name: 'S' } },
    ])
    const lines = [{ product_id, quantity: 10, cost: 50 }]
    const bill = {
      supplier_id: new_ids.s,
      bill_date: '2026-08-01',
      bill_amount: 500,
      lines,
      lines_confirmed: true,
    }
    // A product of the other branch. One such line must sink the whole bill, the good line
    // included.
    const foreign = { product_id: await addProduct(elsewhere), quantity: 1, cost: 1 }
    await expect(use('add_supplier_bill', { ...bill, lines: [...lines, foreign], ...key() })).rejects.toThrow(
      'no product',
    )
    await twice('add_supplier_bill', bill)
    // Exactly one bill may be listed, so neither the refused one nor the repeat has left a trace.
    // Stock was 0 and the line brings 10, where a second booking would make it 20.
    expect((await use('review_supplier_bills')).bills).toMatchObject([{ bill_number: 'Bill-01', lines }])
    expect(await stockOf(product_id)).toBe(10)

    const saved = ['https://pictures.example/a.png', 'https://pictures.example/b.png']
    await push([
      { entity: 'product', action: 'update', entity_id: product_id, data: { product_images: saved } },
    ])
    // The order of the replacements shows in the last check of the pictures: an uploaded one in
    // front, a.png behind it, and b.png gone.
    await use('replace_product_photo', { product_id, image_url: saved[1] })
    await expect(
      use('replace_product_photo', { product_id, image_url: 'https://127.0.0.1/a' }),
    ).rejects.toThrow('public')
    expect((await use('replace_product_photo', { product_id, image_url: WEB_PICTURE })).image_url).toContain(
      '/upload/',
    )
    // What follows '=' is the token of the link, used here on the upload route directly, without
    // the page.
    const url = `${PHOTO_PATH}/${(await use('create_photo_upload_link', { product_id })).upload_url.split('=')[1]}`
    const upload = async (payload: Buffer, { token } = owner) => {
      const headers = { authorization: `Bearer ${token}`, 'content-type': 'image/png' }
      return (await server.app.inject({ method: 'POST', url, payload, headers })).statusCode
    }
    const stranger = (await newShop(server)).owner
    // The awaits run one after another, and the order is the point. A stranger finds no link, the
    // refused '<svg>' leaves the link usable, the first PNG uses it up and the second finds
    // nothing.
    const tries = [
      await upload(PNG, stranger),
      await upload(Buffer.from('<svg>')),
      await upload(PNG),
      await upload(PNG),
    ]
    expect(tries).toEqual([404, 415, 200, 404])
    const tea = (await stored('products')).find(({ id }) => id === product_id)
    expect(tea?.product_images).toEqual([expect.stringContaining('/upload/'), saved[0]])
    // The call throws and still counts the bytes, so the owner's next picture is refused as well.
    expect(() => countFile(owner.person, 10e9)).toThrow('tomorrow')
    await expect(use('replace_product_photo', { product_id, image_url: WEB_PICTURE })).rejects.toThrow(
      'tomorrow',
    )

    // Nothing beyond the app's own branch was ticked, so naming the other branch, or a product of
    // it, fails.
    await expect(use('search_products', elsewhere)).rejects.toThrow('not allowed')
    await expect(use('update_product', { product_id: foreign.product_id, unit: 'kg' })).rejects.toThrow(
      'no product',
    )
    expect(await tools()).not.toContain('read_records')
  },
)

test(
  'analysis and other branches reach as far as was allowed, and as the person still may',
  SLOW,
  async () => {
    const { connect, owner, push, elsewhere, server, businessId, branchId, stored } = await shopForApps()
    // The pin and the code are there to be searched for in the answer, where they must not turn
    // up.
    const employee = { first_name: 'Asha', pos_cashier_pin: '1234', qr_code: 'opens-the-till' }
    // The sale here comes to 150 and the one in the other branch to 300, so the amount tells which
    // branch was read.
    await push([
      sale(0, 1, { notes: 'Sold GV-AAAA-BBBB-CCC1 and GV-AAAA-BBBB-CCC2' }),
      sale(0, 2, elsewhere),
      { entity: 'employee', action: 'create', local_id: 'e', data: employee },
    ])
    const here = await connect(owner, { allow_analysis: true })
    // Voucher codes within a free text must come back masked, while the words around them stay.
    expect(await here.use('read_records', { kind: 'sales', from: '2020-01-01' })).toMatchObject([
      { total_amount: 150, notes: 'Sold GV-XXXX and GV-XXXX' },
    ])
    await expect(here.use('read_records', { kind: 'sales', ...elsewhere })).rejects.toThrow('not allowed')
    await expect(here.use('read_records', { kind: 'employees' })).rejects.toThrow()

    const admin = await hire(server, businessId, branchId, 'admin')
    const { use, tools } = await connect(admin, everyPermission(true))
    expect(await use('read_records', { kind: 'sales', ...elsewhere })).toMatchObject([{ total_amount: 300 }])
    // Turned into one text, so that a secret is found at whatever depth it might sit.
    const staff = JSON.stringify(await use('read_records', { kind: 'employees' }))
    expect([staff.includes('Asha'), /pin|opens-the-till/.test(staff)]).toEqual([true, false])
    for (const kind of ['online_orders', 'gift_vouchers', 'customers'])
      expect(await use('read_records', { kind })).toEqual([])
    // However large somebody makes them, few are read at a time.
    const junk = { extra: 'x'.repeat(600_000) }
    // Three suppliers of some 600,000 characters each are stored and two come back, so size ends
    // the reading here, not their number.
    await push(
      ['a', 'b', 'c'].map(local_id => ({
        ...{ entity: 'supplier', action: 'create', local_id },
        data: { supplier_name: local_id, ...junk },
      })),
    )
    expect(await use('read_records', { kind: 'suppliers' })).toHaveLength(2)
    const foreign = await newShop(server)
    const abroad = { business_id: foreign.businessId, branch_id: foreign.branchId }
    await expect(use('read_records', { kind: 'sales', ...abroad })).rejects.toThrow('not allowed')
    const tea = { product_name: 'Tea', selling_price: 90, ...key() }
    // Ticking everything does not help an admin here: mayAllow offers allow_multi_manage to the
    // platform owner alone. He may read the other branch, as shown above, but not write there.
    await expect(use('add_product', { ...tea, ...elsewhere })).rejects.toThrow('not allowed')

    const member = (await stored('business_users')).find(({ user_id }) => user_id === admin.person.id)
    const change = (changes: object) =>
      writeRecords(
        server.database,
        businessId,
        async records => member && records.update('business_users', member, changes),
      )
    // The grant itself stays untouched. Only the role beneath it changes, and the very next call
    // feels it, because findGrant weighs the member anew each time.
    await change({ role: 'cashier' })
    await expect(use('add_product', tea)).rejects.toThrow('right')
    expect(await tools()).not.toContain('read_records')
    await change({ is_active: false })
    await expect(tools()).rejects.toThrow()

    // Makes the owner of the other business the platform owner while the server runs, so that he
    // may act in a business that is not his.
    server.config.platformOwnerEmail = foreign.owner.person.email
    const platform = await connect(foreign.owner, everyPermission(true))
    const customer = { customer_name: 'Nimal', opening_balance: 500 }
    await push([{ entity: 'customer', action: 'create', local_id: 'c', data: customer }])
    const there = { business_id: businessId, branch_id: branchId }
    const [{ id: customer_id }] = await platform.use('find_customer_balances', { query: 'nim', ...there })
    // 500 - 199.99 = 300.01. The repeat must report the same balance, where a second booking would
    // leave 100.02.
    const payment = { customer_id, amount: 199.99, payment_method: 'Cash', ...there, ...key() }
    await platform.use('add_customer_payment', payment)
    expect(await platform.use('add_customer_payment', payment)).toMatchObject({ current_balance: 300.01 })

    // A new password ends the sessions of the person, and with them the grant that hangs on one.
    await setPassword(server.database, owner.person.id, 'another')
    await expect(here.tools()).rejects.toThrow()
  },
)

test(
  'access is renewed by several requests at once; a wrong, used or stale proof is refused',
  SLOW,
  async () => {
    const { approve, owner, address, server, elsewhere } = await shopForApps()
    const post = (end: string, payload: object) =>
      server.app.inject({ method: 'POST', url: `/api/v1/pos-mcp/oauth/${end}`, payload })

    const guessed = await approve(owner)
    // The verifier has the usual 43 characters, so it is refused for its value and not for its
    // length.
    guessed.app.kept.verifier = 'x'.repeat(43)
    await expect(guessed.app.finish(guessed.returnedTo)).rejects.toThrow('wrong, used or expired')

    const { app, returnedTo, decide } = await approve(owner)
    // The first answer deleted the request, so there is nothing left to decide.
    expect((await decide()).status).toBe(404)
    await app.finish(returnedTo)
    const { access_token, refresh_token } = app.kept.tokens ?? {}
    const headers = { authorization: `Bearer ${access_token}` }
    // A token given to an app opens the app's own endpoint only, not the API that people use.
    expect((await server.app.inject({ url: '/api/v1/auth/me', headers })).statusCode).toBe(401)
    const client_id = app.kept.client?.client_id
    const ofApp = 'grant_id = (select id from ai_grants where client_id = $1)'
    // Lets the access run out at once. The next call can only succeed if the app renews it by
    // itself.
    await server.database.query(`update ai_tokens set access_expires_at = now() where ${ofApp}`, [client_id])
    expect(await app.use('search_products')).toEqual([])
    // Packs the given number of messages into one request: a list of one is served, a list of two
    // is refused with 413.
    const many = async (length: number) => {
      const payload = Array.from({ length }, (_, id) => ({ jsonrpc: '2.0', id, method: 'tools/list' }))
      const accept = 'application/json, text/event-stream'
      const authorization = `Bearer ${app.kept.tokens?.access_token}`
      return server.app.inject({ method: 'POST', url: MCP_PATH, headers: { accept, authorization }, payload })
    }
    expect([(await many(1)).statusCode, (await many(2)).statusCode]).toEqual([200, 413])

    // Requests that run side by side all renew their access with what they have, and none ends that of another.
    const renew = () => post('token', { grant_type: 'refresh_token', client_id, refresh_token })
    const renewed = await Promise.all([renew(), renew()])
    // 405 is the good answer here: the token was accepted and only the GET is not served.
    for (const answer of renewed) {
      const headers = { authorization: `Bearer ${answer.json().access_token}` }
      expect((await server.app.inject({ url: MCP_PATH, headers })).statusCode).toBe(405)
    }
    // However many renewals are asked for, the rows of this grant stop at 51. The 62 attempts made
    // here go past that.
    for (let count = 0; count < 60; count++) await renew()
    const kept = await server.database.query(`select from ai_tokens where ${ofApp}`, [client_id])
    expect(kept).toHaveLength(51)
    // Moves the expiry instead of waiting. A refresh token that has been used has less than a
    // minute left, so a minute later it is refused.
    const aMinuteLater = `refresh_expires_at = refresh_expires_at - interval '1 minute'`
    await server.database.query(`update ai_tokens set ${aMinuteLater} where ${ofApp}`, [client_id])
    expect((await renew()).statusCode).toBe(400)
    // The code was spent by finish above. Showing it again, even with the right verifier, brings
    // invalid_grant, and from then on the app's own access must fail too.
    const code = new URL(returnedTo).searchParams.get('code')
    const again = await post('token', {
      grant_type: 'authorization_code',
      client_id,
      code,
      code_verifier: app.kept.verifier,
    })
    expect(again.json().error).toBe('invalid_grant')
    await expect(app.tools()).rejects.toThrow()

    const foreign = new URL((await startAiApp(address)).kept.sendsTo)
    // An address that merely begins like the registered one gets a 400 and no redirect.
    foreign.searchParams.set('redirect_uri', `${CALLBACK}/elsewhere`)
    expect((await fetch(foreign, { redirect: 'manual' })).status).toBe(400)
    for (const uri of ['http://assistant.example/', 'javascript:alert(1)'])
      expect((await post('register', { redirect_uris: [uri] })).json().error).toBe('invalid_redirect_uri')
    const long = `https://assistant.example/${'x'.repeat(200)}`
    expect((await post('register', { redirect_uris: [long] })).statusCode).toBe(400)
    expect((await approve(owner, elsewhere)).status).toBe(409)
    // The order of the parameters is fixed, as state is set before error.
    expect((await approve(owner, { allow: false })).returnedTo).toBe(
      `${CALLBACK}?state=our-state&error=access_denied`,
    )
  },
)

test('what an app has sent and no longer waits for is not begun beside what it does', async () => {
  const { connect, owner, address, stored, server, businessId } = await shopForApps()
  const { kept } = await connect(owner)
  const headers = {
    authorization: `Bearer ${kept.tokens?.access_token}`,
    accept: 'application/json, text/event-stream',
    'content-type': 'application/json',
  }
  // Each call has a request_key of its own, so thirty calls for Tea are thirty products and not
  // repeats of one.
  const add = (product_name: string) => ({
    ...{ jsonrpc: '2.0', id: 1, method: 'tools/call' },
    params: { name: 'add_product', arguments: { product_name, selling_price: 1, ...key() } },
  })
  const send = (name: string, signal?: AbortSignal) =>
    fetch(`${address}${MCP_PATH}`, {
      method: 'POST',
      headers,
      body: JSON.stringify(add(name)),
      signal: signal ?? null,
    })
  // Holding the counter row keeps the calls waiting. Each gives up after a second, and the row is
  // let go only when all thirty have been abandoned.
  await server.database.transaction(async tx => {
    await tx.query('select from change_counters where business_id = $1 for update', [businessId])
    await Promise.all(
      Array.from({ length: 30 }, () => send('Tea', AbortSignal.timeout(1000)).catch(() => {})),
    )
  })
  expect(await (await send('Rice')).text()).toContain('Rice')
  const names = (await stored('products')).map(({ product_name }) => product_name)
  expect(names).toContain('Rice')
  // A few calls may have been under way when their sender gave up, and these may still be booked.
  // Had all been begun, thirty Teas would stand here.
  expect(names.length).toBeLessThan(10)
})

test('an owner hears of an app that somebody has connected at his till', async () => {
  const service = createPushService()
  const { connect, owner } = await shopForApps(service.take)
  const phone = service.newBrowser()
  // The phone must be subscribed before the app connects, or the message would have nowhere to go.
  await owner.call('POST', '/api/v1/notifications/subscribe', phone.subscription)
  await connect(owner)
  // Polled because the approval is answered without waiting for the message to be delivered.
  await expect.poll(() => phone.messages, SLOW).toMatchObject([{ title: 'AI app connected' }])
})

test('a line with many networks registers no more apps than any other', async () => {
  const { app } = await testServer()
  const register = (network: number) =>
    app.inject({
      method: 'POST',
      url: '/api/v1/pos-mcp/oauth/register',
      payload: { redirect_uris: [CALLBACK] },
      remoteAddress: `2001:db8:7:${network}00::1`,
    })
  // The addresses share their first 48 bits and differ in the fourth group. Sixty pass and one is
  // refused, so they are counted by what they share.
  const answers = await Promise.all(Array.from({ length: 61 }, (_, network) => register(network)))
  expect(answers.filter(({ statusCode }) => statusCode === 429)).toHaveLength(1)
})
