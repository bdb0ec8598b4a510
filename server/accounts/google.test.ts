/*
 * Posts identity tokens to the Google exchange route of a test server and checks what becomes of
 * the account behind each address. The first test keeps one provider and one server throughout: it
 * makes an account, then links, refuses or detaches existing ones, depending on the mobile number,
 * the founder and whether the account is in use. The uid registered first comes back at the end,
 * with wrong claims and a wrong signature. The second test runs a server without Google settings.
 */
import { expect, onTestFinished, test } from 'vitest'
import { startIdentityProvider } from '../../outside/identityProvider'
import { testServer, unique } from '../testing'
import { hashSecret, setPassword } from './passwords'
import { changePerson } from './people'
import { acceptInvitation, callerOf, hire, newPerson, newShop } from './testing'

test('Google sign-in: a new account needs a mobile number, a known one needs a verified address', async () => {
  const google = await startIdentityProvider()
  onTestFinished(google.close)
  const server = await testServer({ google })
  const exchange = async (id_token: string, more = {}) => {
    // The address beside the token is what a thief would write there.
    const payload = { id_token, email: 'boss@example.com', firebase_uid: 'boss', ...more }
    const answer = await server.app.inject({ method: 'POST', url: '/api/v1/auth/google', payload })
    return { status: answer.statusCode, body: answer.json() }
  }

  const uid = unique('uid')
  const email = `${unique('nimal')}@example.com`
  const token = await google.identityToken(uid, { email, email_verified: true, name: 'Nimal' })
  expect((await exchange(token)).status).toBe(428)
  // Takes the code from the last text the server sent, so nothing else may send one in between.
  // The number is +947 and the last eight digits of the clock in milliseconds.
  const newNumber = async () => {
    const phone = `+947${String(Date.now()).slice(-8)}`
    await server.app.inject({ method: 'POST', url: '/api/v1/auth/register/otp/request', payload: { phone } })
    return { phone, phone_otp_code: server.texts.at(-1)?.text.match(/\d{6}/)?.[0] }
  }
  const created = await exchange(token, await newNumber())
  expect(created.body.user).toMatchObject({ email, full_name: 'Nimal', business_id: null })
  expect((await exchange(token)).body.user.id).toBe(created.body.user.id)

  // An account that was registered for this address, by its owner or by somebody else.
  for (const isOwner of [true, false]) {
    const { person, call } = isOwner ? (await newShop(server)).owner : await newPerson(server)
    const number = await newNumber()
    await setPassword(server.database, person.id, await hashSecret('the first one'))
    // The number decides the case: the owner already has the one proved below, so he counts as the
    // maker of the account. The other person has a different one, which the link replaces.
    await changePerson(server.database, person.id, { phone: isOwner ? number.phone : '+94770000000' })
    const login = { username: person.email, password: 'the first one' }
    const before = (await call('POST', '/api/v1/auth/login', login)).body.access_token
    const comes = (email_verified: boolean) =>
      google.identityToken(person.username, { email: person.email, email_verified })

    // Refused before the code is looked at, so the same number and code still serve for the link
    // two steps on.
    expect((await exchange(await comes(false), number)).status).toBe(409)
    expect((await exchange(await comes(true))).status).toBe(428)
    const { user, access_token } = (await exchange(await comes(true), number)).body
    expect(user).toMatchObject({ id: person.id, phone: number.phone })
    const mayEnter = async (token: string) =>
      (await callerOf(server, person, token).call('GET', '/api/v1/auth/me')).status === 200
    expect(await mayEnter(access_token)).toBe(true)
    // Linking by a stranger's number removes the password and ends older sessions; with the
    // account's own number both stay.
    expect(await mayEnter(before)).toBe(isOwner)
    expect((await call('POST', '/api/v1/auth/login', login)).status).toBe(isOwner ? 200 : 401)
  }

  // The mailbox of a shop may be open at its till. That alone opens no account with which somebody works.
  const shop = await newShop(server)
  // Fresh numbers match neither account, and both are in use. `nullif` leaves the owner without a
  // founder and makes him the founder of the admin.
  for (const { person } of [shop.owner, await hire(server, shop.businessId, shop.branchId, 'admin')]) {
    await server.database.query('update people set founder_id = nullif($2, id) where id = $1', [
      person.id,
      shop.owner.person.id,
    ])
    const reader = await google.identityToken(unique('uid'), { email: person.email, email_verified: true })
    expect((await exchange(reader, await newNumber())).status).toBe(409)
  }
  expect((await shop.owner.call('GET', '/api/v1/auth/me')).body.role).toBe('owner')

  // One that another business made for him, with his number: its maker must not come along into his own business.
  const maker = await newShop(server)
  const { person, call } = await hire(server, maker.businessId, maker.branchId, 'admin')
  const number = await newNumber()
  // Even the same number does not make him the maker here: the account has a founder, so a number
  // that was not proved does not count. The link also needs that no session of his is open by
  // then.
  await changePerson(server.database, person.id, { phone: number.phone })
  await server.database.query('update people set founder_id = $2 where id = $1', [
    person.id,
    maker.owner.person.id,
  ])
  await setPassword(server.database, person.id, await hashSecret('known to both'))
  const his = await google.identityToken(person.username, { email: person.email, email_verified: true })
  const { user, access_token } = (await exchange(his, number)).body
  expect(user).toMatchObject({ id: person.id, business_id: null })
  const login = { username: person.email, password: 'known to both' }
  expect((await call('POST', '/api/v1/auth/login', login)).status).toBe(401)
  const change = { entity: 'user', action: 'update', entity_id: person.id, data: { password: 'another1' } }
  // With `founder_id` cleared, the former maker can no longer set his password.
  const answer = await maker.owner.call('POST', '/api/v1/sync/push', { changes: [change] })
  expect(answer.body.errors).toHaveLength(1)
  const himself = callerOf(server, person, access_token)
  // Leaving turned his membership into an invitation, which brings him back with the role he had.
  expect((await acceptInvitation(himself, maker.branchId)).status).toBe(200)
  expect((await himself.call('GET', '/api/v1/auth/me')).body.role).toBe('admin')

  const now = Math.floor(Date.now() / 1000)
  // The uid is known by now, so only the check of the token can refuse these. Each spoils one
  // claim and keeps the required email.
  for (const wrong of [{ aud: 'other' }, { iss: 'https://evil.example' }, { exp: now - 60 }])
    expect((await exchange(await google.identityToken(uid, { email, ...wrong }))).status).toBe(401)
  const [head, claims] = token.split('.')
  // Head and claims are the good ones; only the signature differs, 342 characters that decode to
  // 256 bytes.
  expect((await exchange(`${head}.${claims}.${'A'.repeat(342)}`)).status).toBe(401)
})

test('without its settings Google sign-in says so', async () => {
  const { app } = await testServer()
  // The settings are checked before the form and the token, so any `id_token` will do.
  const answer = await app.inject({ method: 'POST', url: '/api/v1/auth/google', payload: { id_token: 'x' } })
  expect([answer.statusCode, answer.json().detail]).toEqual([503, expect.stringContaining('not set up')])
})
