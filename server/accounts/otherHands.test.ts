import { expect, onTestFinished, test } from 'vitest'
import { startIdentityProvider } from '../../outside/identityProvider'
import { testServer, unique } from '../testing'
import { acceptInvitation, businessForm, type Caller, callerOf, newShop } from './testing'

let lastNumber = Math.floor(Math.random() * 1e7)
/**
 * Counts on from a random start and keeps to seven digits: after 9999999 comes 10000000 % 1e7 = 0,
 * padded to 0000000.
 */
const newPhone = () => `+9476${String(++lastNumber % 1e7).padStart(7, '0')}`

async function newTown() {
  const google = await startIdentityProvider()
  onTestFinished(google.close)
  const server = await testServer({ google })
  const post = async (url: string, payload: object) => {
    const answer = await server.app.inject({ method: 'POST', url: `/api/v1/auth/${url}`, payload })
    return { status: answer.statusCode, body: answer.json() }
  }
  const codeFor = async (phone: string) => {
    // The last text counts, since a number may have been sent several codes. It may arrive after
    // the answer to the request, hence the polling below.
    const find = () => server.texts.findLast(text => text.phone === phone)?.text.match(/\d{6}/)?.[0]
    await expect.poll(find).toBeDefined()
    return find()
  }
  async function proof(phone: string) {
    // The first test proves the maker's number twice in quick succession, so his earlier code is
    // made a minute older before another is requested.
    await server.database.query(`update codes set sent_at = sent_at - interval '1 minute' where phone = $1`, [
      phone,
    ])
    await post('register/otp/request', { phone })
    return { phone, phone_otp_code: await codeFor(phone) }
  }
  const enter = async (username: string, password: string) => {
    const { body } = await post('login', { username, password })
    return callerOf(server, body.user, body.access_token)
  }
  return {
    server,
    post,
    proof,
    enter,
    async register(email: string) {
      const username = unique('somebody')
      const form = { username, email, password: 'first one', ...(await proof(newPhone())) }
      expect((await post('register', form)).status).toBe(200)
      return enter(username, 'first one')
    },
    // The phone has to be the one to which the server texts the code for this account, or
    // `codeFor` waits in vain.
    async resetPassword(identifier: string, phone: string) {
      // Otherwise `codeFor` could pick up an older code to the same phone before the new one has
      // come.
      server.texts.length = 0
      await post('password-reset/request', { identifier })
      const form = { identifier, code: await codeFor(phone), new_password: 'his own one' }
      expect((await post('password-reset/confirm', form)).status).toBe(200)
      return enter(identifier, 'his own one')
    },
    // `number` takes what `proof` returns. Whoever comes back with a known uid needs none.
    async google(uid: string, email: string, number = {}) {
      const id_token = await google.identityToken(uid, { email, email_verified: true })
      return post('google', { id_token, ...number })
    },
  }
}

const newEmail = () => `${unique('somebody')}@example.com`
const found = (by: Caller, more = {}) =>
  by.call('POST', '/api/v1/branches/businesses', { ...businessForm(unique('shop')), ...more })
/**
 * Gives only the errors of the push: an empty list means that every change was taken.
 */
const push = async (by: Caller, ...changes: object[]) =>
  (await by.call('POST', '/api/v1/sync/push', { changes })).body.errors
const change = (id: number, data: object) => ({ entity: 'user', action: 'update', entity_id: id, data })
/**
 * Two changes that belong together: the place names the account by its `local_id`, as there is no
 * id from the server yet.
 */
const hired = (name: string, role: string, more = {}) => [
  {
    entity: 'user',
    action: 'create',
    local_id: name,
    data: { username: name, email: `${name}@example.com`, password: 'given one', ...more },
  },
  {
    entity: 'business_user',
    action: 'create',
    local_id: `${name}-place`,
    data: { user_local_id: name, role },
  },
]
const businessesOf = async (by: Caller) =>
  (await by.call('GET', '/api/v1/branches')).body.businesses.map(({ id }: { id: number }) => id)

test('an account that was moved to the number of somebody else is his alone once he has it', async () => {
  const { google, register, resetPassword, proof, post } = await newTown()
  // In the third way only the number moves. Google's address then still equals that of the
  // account, so the comparison in `setPassword` alone would leave the maker's Google sign-in
  // connected.
  for (const way of ['by SMS', 'by Google', 'by SMS, with its former address']) {
    const [former, phone, uid] = [newEmail(), newPhone(), unique('uid')]
    const email = way.endsWith('address') ? former : newEmail()
    const maker = await register(former)
    await found(maker)
    // The maker connects his own Google account before he hands over, which gives him a third way
    // in beside his password and his session.
    expect((await google(uid, former, await proof(maker.person.phone ?? ''))).status).toBe(200)
    const moved = { email, phone, current_password: 'first one' }
    expect(await push(maker, change(maker.person.id, moved))).toEqual([])

    if (way === 'by Google')
      expect((await google(unique('uid'), email, await proof(phone))).body.user.id).toBe(maker.person.id)
    else expect((await resetPassword(email, phone)).person.id).toBe(maker.person.id)
    // Each of the maker's ways back is tried: his Google account, his open session and his
    // password. `way` tells which round has failed.
    expect((await google(uid, former)).status, way).toBe(428)
    expect((await maker.call('GET', '/api/v1/auth/me')).status).toBe(401)
    expect((await post('login', { username: email, password: 'first one' })).status).toBe(401)
  }
})

test('whoever finds a half-made business in his account is alone in it', async () => {
  const { server, google, register, proof, post } = await newTown()
  const email = newEmail()
  const maker = await register(email)
  const { id } = (await found(maker, { onboarding: true })).body.data
  const name = unique('second')
  // Just one of the two changes is refused, and the second account cannot sign in either, so the
  // maker keeps no other door to the business.
  expect(await push(maker, ...hired(name, 'owner'))).toHaveLength(1)
  expect((await post('login', { username: name, password: 'given one' })).status).toBe(403)

  const { body } = await google(unique('uid'), email, await proof(newPhone()))
  const his = callerOf(server, body.user, body.access_token)
  // The same id comes back with `resumed`: he goes on with the half-made business instead of
  // beginning another.
  expect((await found(his, { onboarding: true })).body).toMatchObject({ resumed: true, data: { id } })
  expect((await maker.call('GET', '/api/v1/auth/me')).status).toBe(401)
})

test('whoever has chosen the password of somebody else does not come along into other businesses', async () => {
  const { server, enter, resetPassword } = await newTown()
  const home = await newShop(server)
  const other = await newShop(server)
  const [name, phone] = [unique('nimal'), newPhone()]
  // The owner chooses the password here. The phone is what lets the new admin replace it later by
  // a code.
  expect(await push(home.owner, ...hired(name, 'admin', { phone }))).toEqual([])
  const invite = ({ owner, branchId }: typeof home) =>
    owner.call('POST', `/api/v1/branches/branches/${branchId}/access/invite`, { query: name, role: 'staff' })

  const given = await enter(name, 'given one')
  await invite(other)
  // Neither a business of his own nor a place in another owner's shop is open to him while the
  // owner of his home knows his password.
  const refused = [await found(given), await acceptInvitation(given, other.branchId)]
  expect(refused).toMatchObject([{ status: 409 }, { status: 409 }])
  expect(refused[0]?.body.detail).toContain('Forgot password?')
  expect(await businessesOf(given)).toEqual([home.businessId])
  // To a shop of the same owner he may go at once.
  const second = (await found(home.owner)).body.data.id
  const branch = await home.owner.call('POST', '/api/v1/branches/branches', {
    business_id: second,
    branch_name: 'B',
  })
  // Same owner, other branch: only `branchId` is replaced, so the invitation comes from the owner
  // who chose the password.
  await invite({ ...home, branchId: branch.body.data.id })
  expect((await acceptInvitation(given, branch.body.data.id)).status).toBe(200)

  // The code by SMS proves that he holds the number, and the new password is his own. The same two
  // requests that were refused above now succeed.
  const own = await resetPassword(name, phone)
  expect((await acceptInvitation(own, other.branchId)).status).toBe(200)
  expect((await found(own)).status).toBe(200)
})
