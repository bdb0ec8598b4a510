/*
 * Tests what the server does with AI providers, against a local double that records the requests
 * it gets and can be told what to say, paint, fail with or wait for. The helper shopWith starts
 * that double, a server that points to it and a shop whose branch has the given keys. The tests
 * then go through the routes and look at both ends: what the caller is told and what reached the
 * provider.
 */
import { expect, onTestFinished, test } from 'vitest'
import { PAINTED, startAiProviders } from '../../outside/aiProviders'
import { findMembership } from '../accounts/people'
import { hire, newShop } from '../accounts/testing'
import { readConfig } from '../config'
import { writeRecords } from '../records/write'
import { testServer } from '../testing'

const SETTINGS = '/api/v1/ai-settings'
const EXTRACT = '/api/v1/ai/extract-product-data/'
const ENHANCE = '/api/v1/ai/enhance-product-photo'
/**
 * "SECRET" stands in the part that masking leaves out, so a search for that word finds a key that
 * was stored or answered in the open.
 */
const KEYS = {
  claudeApiKey: 'claude-key-SECRET-0001',
  openaiApiKey: 'openai-key-SECRET-0002',
  geminiApiKey: 'gemini-key-SECRET-0003',
}
const image = { data: '/9j/4AAQ', type: 'image/jpeg' }

/**
 * The keys are saved through the settings route, as an owner would do it. A key for the whole
 * server is set only where a test asks for one.
 */
async function shopWith(settings: object, { timeoutInMs = 10_000, CLAUDE_API_KEY = '' } = {}) {
  const outside = await startAiProviders([...Object.values(KEYS), 'the-servers-key'])
  onTestFinished(outside.close)
  const server = await testServer({
    ai: { ...readConfig({ ...outside.settings, CLAUDE_API_KEY }).ai, timeoutInMs },
  })
  const shop = await newShop(server)
  await shop.owner.call('PUT', SETTINGS, { settings })
  const extract = (bot_type: string, more = {}) =>
    shop.owner.call('POST', EXTRACT, { images: [image], bot_type, ...more })
  return {
    ...shop,
    outside,
    server,
    extract,
    place: { business_id: shop.businessId, branch_id: shop.branchId },
  }
}

test('keys are stored encrypted and answered masked, and only a new key or an empty text changes one', async () => {
  const { owner, server, businessId, branchId, extract } = await shopWith(KEYS)
  const { body } = await owner.call('GET', SETTINGS)
  expect(body).toMatchObject({
    branch_id: branchId,
    settings: { botType: 'gemini', openaiApiKey: 'openai-key…0002' },
  })
  const rows = await server.database.query('select * from ai_settings where business_id = $1', [businessId])
  expect(JSON.stringify([body, rows])).not.toContain('SECRET')

  const put = (settings: object) => owner.call('PUT', SETTINGS, { settings })
  await put({ botType: 'openai' })
  // The masked keys go back just as they were read and must leave the stored ones alone, while the
  // empty text removes the Claude key.
  await put({ ...body.settings, botType: 'openai', claudeApiKey: '' })
  // This mask fits no stored key. It is refused, since storing it would put a useless text in
  // place of a working key.
  expect((await put({ geminiApiKey: 'an-old-mas…0009' })).status).toBe(422)
  // An empty change alters nothing and so shows what the calls before it have left.
  expect((await put({})).body.settings).toEqual({ ...body.settings, botType: 'openai', claudeApiKey: '' })
  // The double accepts only the keys it was given, so a 200 proves that the full key is still
  // stored and not its mask.
  expect((await extract('openai')).status).toBe(200)
  expect((await (await newShop(server)).owner.call('GET', SETTINGS)).body.settings.openaiApiKey).toBe('')
})

test('who may add products chooses the provider but changes no key; who may not, spends nothing', async () => {
  const { server, businessId, branchId, outside } = await shopWith(KEYS)
  const staff = await hire(server, businessId, branchId, 'cashier')
  expect((await staff.call('PUT', SETTINGS, { settings: { botType: 'claude' } })).status).toBe(200)
  expect((await staff.call('PUT', SETTINGS, { settings: { geminiApiKey: '' } })).status).toBe(403)

  const { id = 0 } = (await findMembership(server.database, businessId, staff.person.id)) ?? {}
  // The permissions of a member have the same id as his membership. An empty list takes away the
  // rights that he was hired with.
  await writeRecords(server.database, businessId, records =>
    records.update('user_permissions', { business_id: businessId, id }, { items: [] }),
  )
  expect((await staff.call('POST', '/api/v1/ai/remove-background/', { image })).status).toBe(403)
  expect((await staff.call('PUT', SETTINGS, { settings: { botType: 'claude' } })).status).toBe(403)
  expect((await staff.call('POST', EXTRACT, { images: [image] })).status).toBe(403)
  // Counts for the whole test: no refused call may get as far as a provider, where it would cost
  // money.
  expect(outside.requests).toEqual([])
})

test.each(['claude', 'openai', 'gemini'] as const)(
  '%s reads a package with the key of the branch',
  async provider => {
    const { outside, extract } = await shopWith(KEYS)
    // The answer holds more than was asked for. The barcode must be dropped, and the text
    // "1,250.00" must become the number 1250.
    outside.behaviour.says = '{"brand":"Lak","selling_price":"1,250.00","barcode":"479"}'
    const { body } = await extract(provider, { fields: ['brand', 'selling_price'] })
    expect(body.data).toEqual({ brand: 'Lak', selling_price: 1250 })
    expect(body.tokens).toEqual({ prompt_tokens: 1200, completion_tokens: 300, total_tokens: 1500 })
    expect(outside.requests).toMatchObject([
      { key: KEYS[`${provider}ApiKey`], body: expect.stringContaining(image.data) },
    ])
    // A field that nobody asked for is not mentioned to the provider either.
    expect(outside.requests[0]?.body).not.toContain('barcode')
  },
)

test('without a key one sentence names it, and only Claude falls back on the key of the server', async () => {
  const { owner, extract } = await shopWith({}, { CLAUDE_API_KEY: 'the-servers-key' })
  expect((await extract('openai')).body.detail).toBe(
    'OpenAI API key is required. Set it in Settings → AI Settings for this branch.',
  )
  expect((await extract('claude')).status).toBe(200)
  // The key of the server serves for reading packages with Claude, but it does not make any
  // provider available for product photos.
  expect((await owner.call('GET', '/api/v1/ai/product-photo-providers')).body.providers).toEqual([])
})

test('whatever a provider does, staff get one sentence without the key', async () => {
  // The short limit keeps the case of a provider that never answers from holding up the test.
  const { outside, extract, owner } = await shopWith(
    { ...KEYS, openaiApiKey: 'wrong-SECRET' },
    { timeoutInMs: 1500 },
  )
  const said = async (provider = 'claude') => (await extract(provider)).body.detail
  // No colon may follow the first sentence, so a raw error text appended after one would fail
  // here.
  expect(await said('openai')).toMatch(/^OpenAI does not accept the API key\. Check it[^:]*$/)
  // The provider claims to send a picture, but its bytes are an SVG with a script. Such an answer
  // must count as no image.
  outside.behaviour.paints = btoa('<svg onload="alert(1)"/>')
  expect((await owner.call('POST', '/api/v1/ai/remove-background/', { image })).body.detail).toMatch(
    'no image',
  )
  // The bytes decide here: they are HTML and come without a type, and are turned down with a 415.
  expect((await extract('claude', { images: [{ data: btoa('<html>') }] })).status).toBe(415)
  // A status of 200 alone is not enough, as the body has to be readable too.
  outside.behaviour.fails = { status: 200, body: '<html>Welcome' }
  expect(await said()).toMatch('unreadable answer')
  outside.behaviour.fails = { status: 429, body: '{}' }
  expect(await said()).toMatch('no more requests')
  // This promise never settles, so only the limit of 1.5 seconds can end the call.
  outside.behaviour.waits = new Promise(() => {})
  expect(await said()).toMatch('did not answer in time')
  outside.close()
  expect(await said()).toMatch('cannot be reached')
})

test('a branch asks twenty times a minute', async () => {
  const { extract } = await shopWith(KEYS)
  // Sent together, so that they fall into the same minute: twenty pass and one is refused.
  const answers = await Promise.all(Array.from({ length: 21 }, () => extract('gemini')))
  expect(answers.filter(answer => answer.status === 429)).toHaveLength(1)
})

test.each(['gemini', 'openai'])(
  '%s enhances a photo, and stops when the device no longer waits',
  async provider => {
    const { owner, outside, server, place } = await shopWith(KEYS)
    const asked = { ...place, provider, image, product_name: 'Green tea' }
    expect((await owner.call('POST', ENHANCE, asked)).body).toMatchObject({
      image_base64: PAINTED,
      mime_type: 'image/png',
      tokens: { estimated_cost_usd: expect.any(Number) },
    })
    // The next branch id is not one of this owner's, and the request must end before the provider
    // is asked.
    expect((await owner.call('POST', ENHANCE, { ...asked, branch_id: place.branch_id + 1 })).status).toBe(403)

    outside.behaviour.waits = new Promise(() => {})
    const device = new AbortController()
    const headers = { authorization: `Bearer ${owner.token}`, 'content-type': 'application/json' }
    const request = { method: 'POST', headers, body: JSON.stringify(asked), signal: device.signal }
    // A real connection is needed here, because the server has to notice that it breaks. Aborting
    // rejects the fetch, and without the catch that rejection would go unhandled and fail the run.
    fetch((await server.listen()) + ENHANCE, request).catch(() => {})
    // The device may leave only once its request has reached the provider. Two is the right count:
    // the first photo and this one, as the call for the other branch never got there.
    await expect.poll(() => outside.requests, { timeout: 5000 }).toHaveLength(2)
    device.abort()
    await expect.poll(() => outside.requests[1]?.wasLeft, { timeout: 5000 }).toBe(true)
  },
)

test('an upload that asks for it is kept without its background', async () => {
  const { owner, server } = await shopWith({ openaiApiKey: KEYS.openaiApiKey })
  const payload = new FormData()
  payload.set('remove_bg', '1')
  payload.set('image', new Blob([Buffer.from(image.data, 'base64')]), 'image')
  const headers = { authorization: `Bearer ${owner.token}` }
  const answer = await server.app.inject({
    method: 'POST',
    url: '/api/v1/products/upload-image',
    headers,
    payload,
  })
  // Reads the stored file back by the url in the answer. It must be the picture that the provider
  // painted, not the one that was uploaded.
  expect((await server.app.inject(answer.json().url)).rawPayload.toString('base64')).toBe(PAINTED)
})

/**
 * The extra fields are spread after the place, so a test can override the branch. Passing
 * undefined as the token falls back on the owner's.
 */
async function scanCheque(shop: Awaited<ReturnType<typeof shopWith>>, token = shop.owner.token, more = {}) {
  const payload = new FormData()
  payload.set('photo', new Blob([Buffer.from(image.data, 'base64')]), 'photo')
  for (const [name, value] of Object.entries({ ...shop.place, ...more })) payload.set(name, String(value))
  const headers = { authorization: `Bearer ${token}` }
  const answer = await shop.server.app.inject({
    method: 'POST',
    url: '/api/v1/customers/cheque-scan',
    headers,
    payload,
  })
  return { status: answer.statusCode, body: answer.json() }
}

test('cheques are read by whichever provider has a key, and only sound values come through', async () => {
  const shop = await shopWith({ openaiApiKey: KEYS.openaiApiKey })
  const first = {
    bank_name: 'HNB',
    cheque_number: '004512',
    cheque_date: '2026-06-30',
    amount_lkr: '12500.50',
  }
  // The first entry is sound but for its amount, which must lose "Rs." and the comma. The null is
  // dropped. In the third, the number 77 becomes text, while 31 June and the negative amount come
  // out empty.
  const cheques = [
    { ...first, amount_lkr: 'Rs. 12,500.50' },
    null,
    { cheque_number: 77, cheque_date: '2026-06-31', amount_lkr: -5 },
  ]
  // Words around the JSON must not prevent it from being read.
  shop.outside.behaviour.says = `Here you are: ${JSON.stringify({ cheques })}`
  expect((await scanCheque(shop)).body).toEqual({
    fields: first,
    cheques: [first, { bank_name: '', cheque_number: '77', cheque_date: '', amount_lkr: '' }],
    usage: {
      input_tokens: 1200,
      output_tokens: 300,
      total_tokens: 1500,
      estimated_cost_usd: expect.closeTo(0.00096, 6),
    },
  })
  shop.outside.behaviour.says = 'That is a cat.'
  // An answer without any JSON gives four empty fields instead of an error, so the form can still
  // be filled in by hand.
  expect(Object.values((await scanCheque(shop)).body.fields)).toEqual(['', '', '', ''])
})

test('no cheque is read without a key, for another branch, or for somebody who may take no payments', async () => {
  const shop = await shopWith({})
  const { server, businessId, branchId } = shop
  expect(await scanCheque(shop)).toMatchObject({
    status: 503,
    body: { detail: 'Cheque reading is not set up. Enter the details manually.' },
  })
  // The owner himself is refused for a branch that is not his, although this shop has no key: the
  // place is checked before the key is.
  expect((await scanCheque(shop, undefined, { branch_id: branchId + 1 })).status).toBe(403)
  const staff = await hire(server, businessId, branchId, 'cashier')
  const { id = 0 } = (await findMembership(server.database, businessId, staff.person.id)) ?? {}
  // The cashier keeps his membership and loses only his rights, so the 403 is about what he may do
  // and not about where he works.
  await writeRecords(server.database, businessId, records =>
    records.update('user_permissions', { business_id: businessId, id }, { items: [] }),
  )
  expect((await scanCheque(shop, staff.token)).status).toBe(403)
})

test('a description is written from the facts of a product, without what an import noted of its costs', async () => {
  const { owner, outside } = await shopWith(KEYS)
  outside.behaviour.says = ' A mild soap. '
  // Only the first line of the notes is a fact about the product. The lines on the source file and
  // the unit cost are the kind an import adds, and the cost must not reach the provider.
  const facts = { product_name: 'Soap', notes: 'Handmade\nSource file: load.xlsx\nUnit cost: 98.76' }
  const { body } = await owner.call('POST', '/api/v1/ai/product-description', facts)
  expect(body.description).toBe('A mild soap.')
  expect(outside.requests[0]?.body).toContain('Handmade')
  expect(outside.requests[0]?.body).not.toContain('98.76')
})
