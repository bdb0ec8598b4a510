/*
 * Runs the bank routes against a test server: the list of banks, the saved accounts of a branch,
 * and the two layers of cheque layouts. Each test makes its own people and shops and goes through
 * HTTP calls, so sessions and rights are checked along with the answers. The last test is one long
 * story in which later steps build on the bank, settings and pictures of the earlier ones, so
 * their order matters.
 */
import { expect, test } from 'vitest'
import { type Bank, KNOWN_BANKS } from '../../common/banks/knownBanks'
import { PAINTED } from '../../outside/aiProviders'
import { type Caller, callerOf, hire, newPerson, newShop } from '../accounts/testing'
import { pushingShop } from '../sync/push/testing'
import { testServer } from '../testing'

test('a new server has the banks that devices know, spelt the same', async () => {
  const { owner } = await pushingShop()
  const { body } = await owner.call('GET', '/api/v1/banks?active_only=false')
  // toEqual compares the order as well as the spelling.
  expect(body.map(({ name }: Bank) => name)).toEqual(KNOWN_BANKS)
})

test('saved accounts are told to their own branch only, deleted ones when asked for', async () => {
  const { server, owner, push, businessId: business_id, branchId } = await pushingShop()
  const entity = 'bank_account_profile'
  const data = { account_details: { account_number: '0012' } }
  const { new_ids } = await push(
    ['kept', 'gone'].map(local_id => ({ entity, action: 'create', local_id, data })),
  )
  await push([{ entity, action: 'delete', entity_id: new_ids.gone }])
  const ask = (query: string, by = owner) => by.call('GET', `/api/v1/bank-account-profiles?${query}`)

  expect((await ask(`branch_id=${branchId}`)).body).toMatchObject([{ local_id: 'kept', ...data }])
  expect((await ask(`include_deleted=true&branch_id=${branchId}`)).body).toHaveLength(2)
  // Without branch_id the route looks for accounts that belong to no branch, not for those of all
  // branches; both accounts here have one, so the list is empty.
  expect((await ask('include_deleted=true')).body).toEqual([])
  const second = await owner.call('POST', '/api/v1/branches/branches', { business_id, branch_name: 'Second' })
  const elsewhere = await hire(server, business_id, second.body.data.id, 'cashier')
  // Being hired in the same business is not enough: this cashier belongs to the second branch and
  // asks for the first.
  expect((await ask(`branch_id=${branchId}`, elsewhere)).status).toBe(403)
  const stranger = (await newShop(server)).owner
  // The stranger names the other shop's business in the query. Whatever the status is, the account
  // number must not be in the answer.
  const told = await ask(`include_deleted=true&branch_id=${branchId}&business_id=${business_id}`, stranger)
  expect(JSON.stringify(told.body)).not.toContain('0012')
})

test('the platform owner keeps the defaults, each person his own layout, and guests see the defaults only', async () => {
  const { person, token } = await newPerson(await testServer())
  // The owner's email has to be known before the server starts, so the person is made on a first
  // server and her token is then used on this one.
  const server = await testServer({ platformOwnerEmail: person.email })
  const [boss, one, other] = [
    callerOf(server, person, token),
    await newPerson(server),
    await newPerson(server),
  ]
  const { id } = (await boss.call('POST', '/api/v1/banks', { name: ' New Bank ' })).body
  const path = `/api/v1/banks/${id}`
  const inList = (banks: Bank[]) => banks.find(bank => bank.id === id)
  const seenBy = async (by: Caller) => inList((await by.call('GET', '/api/v1/banks?active_only=false')).body)
  const statusOf = async (url: string) => (await server.app.inject(url)).statusCode
  function upload(by: Caller, route: string, bytes = Buffer.from(PAINTED, 'base64')) {
    const payload = new FormData()
    payload.set('file', new Blob([bytes]), 'leaf.png')
    return server.app.inject({
      method: 'POST',
      url: path + route,
      payload,
      headers: { authorization: `Bearer ${by.token}` },
    })
  }

  const cheque_settings = { width_mm: 200 }
  const ownersOnly = [
    ['POST', '/api/v1/banks'],
    ['PUT', path],
    ['DELETE', path],
    ['PUT', `${path}/settings`],
    ['POST', `${path}/upload-image`],
    ['DELETE', `${path}/image`],
  ] as const
  // One body serves all six routes, as it holds both a name and settings, so a 403 cannot come
  // from a missing field.
  for (const [method, url] of ownersOnly)
    expect((await one.call(method, url, { name: 'Mine', cheque_settings })).status, url).toBe(403)

  await boss.call('PUT', path, { name: 'Hill Bank' })
  // The unknown key must be dropped on the way in: standard below expects width_mm alone.
  await boss.call('PUT', `${path}/settings`, { cheque_settings: { ...cheque_settings, unknown: 1 } })
  await one.call('PUT', `${path}/user-settings`, { cheque_settings: { print_offset_x_mm: -2 } })
  const { cheque_user_image_url } = (await upload(one, '/upload-user-image')).json()
  expect((await upload(one, '/upload-user-image', Buffer.from('<svg/>'))).statusCode).toBe(415)
  // One byte more than 5 MiB (5 × 1,048,576 = 5,242,880).
  expect((await upload(one, '/upload-user-image', Buffer.alloc(5_242_881))).statusCode).toBe(413)
  // The two refused uploads must have left the first picture in place.
  expect(await statusOf(cheque_user_image_url)).toBe(200)

  const standard = {
    id,
    name: 'Hill Bank',
    country: 'Sri Lanka',
    is_active: true,
    cheque_settings,
    cheque_image_url: null,
  }
  const untouched = {
    ...standard,
    cheque_user_settings: {},
    cheque_user_image_url: null,
    has_user_override: false,
  }
  expect(await seenBy(one)).toEqual({
    ...standard,
    cheque_user_settings: { print_offset_x_mm: -2 },
    cheque_user_image_url,
    has_user_override: true,
  })
  expect(await seenBy(other)).toEqual(untouched)
  // The exact comparison also proves that guests get no field of the personal layer, not even an
  // empty one.
  expect(inList((await server.app.inject('/api/v1/banks')).json())).toEqual(standard)
  expect(await statusOf('/api/v1/banks?active_only=false')).toBe(401)

  await one.call('DELETE', `${path}/user-settings`)
  expect(await seenBy(one)).toEqual(untouched)
  // Giving up the own layout takes its picture away too, not only the settings.
  expect(await statusOf(cheque_user_image_url)).toBe(404)

  const { cheque_image_url } = (await upload(boss, '/upload-image')).json()
  // The same bytes as the default picture. Removing the personal one must leave the default one
  // loading.
  await upload(one, '/upload-user-image')
  expect((await one.call('DELETE', `${path}/user-image`)).body).toMatchObject({ cheque_image_url })
  expect(await statusOf(cheque_image_url)).toBe(200)

  await boss.call('DELETE', path)
  expect(await seenBy(one)).toBeUndefined()
  expect((await one.call('PUT', `${path}/user-settings`, { cheque_settings })).status).toBe(404)
})
