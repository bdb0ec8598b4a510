/*
 * Sends requests for registration, login and password reset to a test server, then checks the
 * answers, the database rows and the texts kept in server.texts. Most cases start from newAccount,
 * which asks for a code and returns a form that register would accept as it stands. Codes are aged
 * in the database instead of waited for, so the limits of a minute, ten minutes and a day can be
 * passed at once. Reset codes go out after the answer, so a case polls server.texts before it
 * reads one with codeFor.
 */
import { expect, test } from 'vitest'
import { answererOf } from '../http/addressLimit'
import { type TestServer, testServer, unique } from '../testing'
import { createPerson, findPerson } from './people'
import { businessForm, callerOf, newPerson } from './testing'

/**
 * Counted up for each phone, so that cases don't meet each other's limits. The random start makes
 * it unlikely that two runs use the same numbers.
 */
let lastNumber = Math.floor(Math.random() * 1e7)
/**
 * Adds one first and wraps at ten million: 41 gives the digits 0000042, and 9999999 gives 0000000.
 * The padding keeps the length that a mobile number must have.
 */
const newPhone = () => `+9477${String(++lastNumber % 1e7).padStart(7, '0')}`

/**
 * An answer that is not JSON makes this throw, so the case fails here and not at an expectation.
 */
const post = async ({ app }: TestServer, url: string, payload: object) => {
  const answer = await app.inject({ method: 'POST', url: `/api/v1/auth/${url}`, payload })
  return { status: answer.statusCode, body: answer.json() }
}
/**
 * Takes the newest text to that number, so a case that needs an older code must read it before the
 * next one is sent. Gives undefined when no text was sent.
 */
const codeFor = (server: TestServer, phone: string) =>
  server.texts.findLast(text => text.phone === phone)?.text.match(/\d{6}/)?.[0]
/**
 * Moves back all codes of the number, whatever their purpose. One minute lets the next request
 * through, eleven make the code itself too old.
 */
const minutesPass = (server: TestServer, phone: string, minutes: number) =>
  server.database.query(`update codes set sent_at = sent_at - $2 * interval '1 minute' where phone = $1`, [
    phone,
    minutes,
  ])

/** As if the number's last code had been asked for ten times, all from the same network. */
const tenAreSent = (server: TestServer, phone: string) =>
  server.database.query(
    `insert into codes (purpose, phone, network, hash, sent_at)
     select purpose, phone, network, hash || number, sent_at
       from (select * from codes where phone = $1 order by sent_at desc limit 1) last, generate_series(2, 10) number`,
    [phone],
  )

/**
 * Leaves the number with a fresh, unused code. Whoever passes a phone that was used before must
 * call minutesPass first, or the request is refused and codeFor finds the old code.
 */
async function newAccount(server: TestServer, phone = newPhone()) {
  const username = unique('Asha')
  await post(server, 'register/otp/request', { phone })
  return {
    username,
    email: `${username}@Example.com`,
    password: 'secret',
    phone,
    phone_otp_code: codeFor(server, phone),
  }
}

test('several accounts of one mobile number, and the staff of each, share what one founder may do', async () => {
  const server = await testServer()
  const { database } = server
  const first = await newAccount(server)
  await post(server, 'register', first)
  await minutesPass(server, first.phone, 2)
  const second = await newAccount(server, first.phone)
  expect((await post(server, 'register', second)).status).toBe(200)
  const [one, other] = [
    await findPerson(database, first.username),
    await findPerson(database, second.username),
  ]
  // His founder is the second account, yet the expectation below wants the first one's id: limits
  // must not start afresh further down the chain.
  const username = unique('staff')
  const staff = await createPerson(database, {
    username,
    email: `${username}@example.com`,
    founder_id: other?.id ?? null,
  })
  for (const person of [other, staff]) expect(person && answererOf(person)).toBe(one?.id)
})

test('from the first code to a shop with a branch, with every answer lost once', async () => {
  const server = await testServer()
  const account = await newAccount(server)
  expect((await post(server, 'register', account)).status).toBe(200)
  expect(await findPerson(server.database, account.username)).toMatchObject({ proved_phone: account.phone })
  // The second sending meets its own spent code before the names are compared, hence 400 and not
  // the 409 of a taken username.
  expect(await post(server, 'register', account)).toMatchObject({
    status: 400,
    body: { success: false, detail: expect.stringContaining('already used') },
  })

  // Devices send this one as a form.
  const form = new FormData()
  // The login must find the account by its email too, in whatever case it is typed.
  form.set('username', account.email.toUpperCase())
  form.set('password', account.password)
  // Request encodes the form and picks the boundary between its parts. The content type has to
  // come from the same object, or the server could not split the body.
  const { headers, body: payload } = new Request('http://localhost', { method: 'POST', body: form })
  const login = await server.app.inject({
    method: 'POST',
    url: '/api/v1/auth/login',
    headers: { 'content-type': headers.get('content-type') ?? '' },
    payload: Buffer.from(await new Response(payload).arrayBuffer()),
  })
  const { access_token, user } = login.json()
  expect(user).toMatchObject({ username: account.username, business_id: null, branch_id: null })
  // The middle part of the token holds its claims, and iat counts seconds where Date.now() counts
  // milliseconds.
  const issued = JSON.parse(Buffer.from(access_token.split('.')[1], 'base64url').toString()).iat
  expect(Math.abs(issued - Date.now() / 1000)).toBeLessThan(60)

  const { call } = callerOf(server, user, access_token)
  const business = { ...businessForm('Asha Stores'), city: 'Galle', onboarding: true }
  // Sent together, so neither can rely on finding the other's business finished. Either may win,
  // which is why the two flags are sorted before they are compared.
  const [first, again] = await Promise.all([
    call('POST', '/api/v1/branches/businesses', business),
    call('POST', '/api/v1/branches/businesses', business),
  ])
  expect([first.body.resumed, again.body.resumed].sort()).toEqual([false, true])
  expect(first.body.data).toEqual(again.body.data)
  const businessId = first.body.data.id
  // While the shop is being set up, sending it again changes the same business: the new name is
  // taken, but the empty city leaves 'Galle' in place.
  const renamed = { ...business, business_name: 'Asha & Sons', city: '' }
  expect((await call('POST', '/api/v1/branches/businesses', renamed)).body).toMatchObject({
    resumed: true,
    data: { id: businessId, business_name: 'Asha & Sons', city: 'Galle' },
  })
  expect((await call('GET', '/api/v1/auth/me')).body).toMatchObject({
    business_id: businessId,
    branch_id: null,
    role: 'owner',
  })

  const branch = { business_id: businessId, branch_name: 'Main Branch', city: 'Galle' }
  const made = await call('POST', '/api/v1/branches/branches', branch)
  expect(made.body.data).toMatchObject({ is_main_branch: true, business_id: businessId, city: 'Galle' })
  // The repeated request must give back the first branch, not make a second of the same name.
  expect((await call('POST', '/api/v1/branches/branches', branch)).body).toEqual(made.body)
  // The same session now works in the new branch, without another login.
  expect((await call('GET', '/api/v1/auth/me')).body).toMatchObject({
    business_id: businessId,
    branch_id: made.body.data.id,
    branch_name: 'Main Branch',
    is_owner: true,
  })
})

test('every refusal of a registration is one plain sentence, and the code stays good', async () => {
  const server = await testServer({ platformOwnerEmail: 'boss@example.com' })
  const known = await newPerson(server, 'Known')
  const account = await newAccount(server)
  // Each entry spoils one field of a valid form. 422 means the form itself is wrong, 409 a name
  // that is taken, 400 a code that doesn't fit. The owner's address has a capital and a trailing
  // space, because it must be compared as it would be stored.
  const refusals: [object, number, string][] = [
    [{ username: known.person.username.toUpperCase() }, 409, 'This username is already used.'],
    [{ email: known.person.email.toUpperCase() }, 409, 'This email is already used.'],
    [{ email: 'Boss@example.com ' }, 409, 'This email is already used.'],
    [{ phone_otp_code: '000000' }, 400, 'This code is not right.'],
    [{ phone_otp_code: null }, 422, 'Please enter the 6-digit code sent to your mobile.'],
    [{ password: '12345' }, 422, 'The password must have at least 6 characters.'],
    [{ username: 'a'.repeat(5000) }, 422, 'The username can have at most 50 characters.'],
    [{ phone: '0112345678' }, 422, 'Enter a Sri Lankan mobile number'],
    [{ phone: newPhone() }, 400, 'Please ask for a code first.'],
  ]
  for (const [wrong, status, detail] of refusals) {
    const answer = await post(server, 'register', { ...account, ...wrong })
    expect(answer).toEqual({ status, body: { success: false, detail: expect.stringContaining(detail) } })
  }
  // The refusals for taken names came after the code had been found right, so this passes only if
  // a check alone doesn't spend it. Just one entry used up a try, with a wrong code.
  expect((await post(server, 'register', account)).status).toBe(200)
})

test("nobody's user name becomes another person's address, and where it did, the password and the code tell who is meant", async () => {
  const server = await testServer()
  const { database } = server
  const [owner, stranger] = [await newAccount(server), await newAccount(server)]
  const address = owner.email.toLowerCase()
  // His user name is his own address in capitals, which is allowed. Once his email is changed
  // below, the address belongs to him by user name alone.
  const username = address.toUpperCase()
  expect((await post(server, 'register', { ...owner, username })).status).toBe(200)
  await database.query('update people set email = $2 where email = $1', [address, `new-${address}`])
  // Tried both ways: an email that is the owner's user name, and a user name that is his new
  // email. Neither refusal spends the stranger's code, which the registration below still needs.
  for (const wrong of [{ email: address }, { username: `New-${address}` }])
    expect(await post(server, 'register', { ...stranger, ...wrong })).toMatchObject({
      status: 409,
      body: { detail: expect.stringContaining(`This ${Object.keys(wrong)[0]} is already used.`) },
    })

  await post(server, 'register', { ...stranger, password: 'a strangers' })
  // Written straight to the table, since the routes refuse it. From here on the address means two
  // accounts.
  await database.query('update people set email = $2 where username = $1', [stranger.username, address])
  const login = async (password: string) => {
    const { body } = await post(server, 'login', { username: address, password })
    return body.user?.username
  }
  expect(await login(owner.password)).toBe(username)
  expect(await login('a strangers')).toBe(stranger.username)

  await post(server, 'password-reset/request', { identifier: address })
  // Two texts came from the registrations and two from this request, as both accounts that the
  // address means get a code of their own.
  await expect.poll(() => server.texts).toHaveLength(4)
  // The code sent to the owner's phone picks his account, so the stranger's password must still
  // work afterwards.
  const reset = { identifier: address, code: codeFor(server, owner.phone), new_password: 'longer secret' }
  expect((await post(server, 'password-reset/confirm', reset)).status).toBe(200)
  expect([await login('longer secret'), await login('a strangers')]).toEqual([username, stranger.username])
})

test('codes: one a minute, five tries, ten minutes, ten a day', async () => {
  const server = await testServer()
  const account = await newAccount(server)
  const { phone } = account
  const request = () => post(server, 'register/otp/request', { phone })
  expect(await request()).toMatchObject({
    status: 429,
    body: { detail: expect.stringMatching(/wait \d+ sec/) },
  })

  // Six at once, so the tries must be counted correctly even when requests overlap: five are
  // answered as wrong, the sixth as too many.
  const guesses = await Promise.all(
    Array.from({ length: 6 }, () => post(server, 'register', { ...account, phone_otp_code: '000000' })),
  )
  expect(guesses.map(guess => guess.status).sort()).toEqual([400, 400, 400, 400, 400, 429])
  // After five wrong tries even the right code is refused.
  expect((await post(server, 'register', account)).status).toBe(429)

  await minutesPass(server, phone, 1)
  expect((await request()).status).toBe(200)
  // The code just sent has had no wrong tries, so only its age of eleven minutes can be the reason
  // for the refusal.
  await minutesPass(server, phone, 11)
  const late = await post(server, 'register', { ...account, phone_otp_code: codeFor(server, phone) })
  expect(late.body.detail).toContain('expired')

  // The copies are as old as the last code, over eleven minutes, so the limit of a minute can't
  // answer in place of the daily one.
  await tenAreSent(server, phone)
  expect((await request()).body.detail).toContain('too many codes today')
})

test('one address asks for few codes, where each of them costs money', async () => {
  const server = await testServer({ smsGateway: { url: 'http://127.0.0.1', key: '' } })
  const ask = async () => (await post(server, 'register/otp/request', { phone: newPhone() })).status
  // Each request has a new number, so no number's own limit is reached. Of twelve, ten pass the
  // limit of the address and two don't.
  const answers = await Promise.all(Array.from({ length: 12 }, ask))
  expect(answers.filter(status => status === 429)).toHaveLength(2)

  // Nor does it ask all day.
  const [busy, other] = ['198.51.100.1', '198.51.100.2']
  // With 199 codes in the last day, the 200th still passes and the next is refused, while another
  // address is not affected. At 23 hours old they count for the day but not for the minute.
  await server.database.query(
    `insert into codes (purpose, phone, network, hash, sent_at)
     select 'register', number, $1, $1 || number, now() - interval '23 hours' from generate_series(1, 199) number`,
    [busy],
  )
  const askFrom = async (remoteAddress: string) => {
    const payload = { phone: newPhone() }
    const url = '/api/v1/auth/register/otp/request'
    return (await server.app.inject({ method: 'POST', url, payload, remoteAddress })).statusCode
  }
  expect([await askFrom(busy), await askFrom(busy), await askFrom(other)]).toEqual([200, 429, 200])
})

test('ten wrong passwords close an account for ten minutes, for its owner too; a new password opens it and signs out others', async () => {
  const server = await testServer()
  const account = await newAccount(server)
  await post(server, 'register', account)
  const { username, phone } = account
  const login = (password: string) => post(server, 'login', { username, password })
  const stolen: string = (await login(account.password)).body.access_token
  // Fifteen right passwords at once must not count as tries, or a busy shop would close its own
  // account.
  const right = await Promise.all(Array.from({ length: 15 }, () => login(account.password)))
  expect(right.filter(answer => answer.status !== 200)).toEqual([])
  // The guesses differ from each other, because the same wrong password typed again is not counted
  // like a new one. Ten get 401, and the eleventh is turned away.
  const wrong = await Promise.all(Array.from({ length: 11 }, (_, tries) => login(`wrong ${tries}`)))
  expect(wrong.map(answer => answer.status).filter(status => status === 401)).toHaveLength(10)
  expect((await login(account.password)).status).toBe(429)

  const known = await post(server, 'password-reset/request', { identifier: username })
  const unknown = await post(server, 'password-reset/request', { identifier: unique('nobody') })
  expect(known).toEqual(unknown)
  expect(known.body.message).toContain('window where the server was started')
  // One text is from the registration. Without this wait codeFor could still return that code,
  // which is no good for a reset.
  await expect.poll(() => server.texts).toHaveLength(2)
  const reset = { identifier: username, code: codeFor(server, phone), new_password: 'longer secret' }
  const stranger = await post(server, 'password-reset/confirm', { ...reset, identifier: unique('nobody') })
  const mistyped = await post(server, 'password-reset/confirm', { ...reset, code: '000000' })
  expect(stranger).toEqual(mistyped)
  expect((await post(server, 'password-reset/confirm', reset)).status).toBe(200)
  // The code was spent by the reset before, so it can't set a password twice.
  expect((await post(server, 'password-reset/confirm', reset)).status).toBe(400)
  // The account was closed a moment ago; the reset lifts that, with no ten minutes to wait.
  expect((await login('longer secret')).status).toBe(200)
  const headers = { authorization: `Bearer ${stolen}` }
  expect((await server.app.inject({ url: '/api/v1/auth/me', headers })).statusCode).toBe(401)
})

test('a former password that is typed at every till closes the account to nobody', async () => {
  const server = await testServer()
  const account = await newAccount(server)
  await post(server, 'register', account)
  const login = async (password: string) =>
    (await post(server, 'login', { username: account.username, password })).status
  // Thirty tries, but only two different passwords, so the count stays far below ten.
  const typed = Array.from({ length: 30 }, (_, tries) => login(tries % 2 ? 'former' : 'Former'))
  expect(new Set(await Promise.all(typed))).toEqual(new Set([401]))
  expect(await login(account.password)).toBe(200)

  // It is no free try beside others, and none for whoever has had his.
  for (let tries = 0; tries < 11; tries++) await login(`guess ${tries}`)
  // Once other guesses have closed the account, a password known to be wrong gets 429 like the
  // rest.
  expect(await login('former')).toBe(429)
})

test('a stranger who guesses or asks for codes locks out himself, and neither the owner nor his reset code', async () => {
  const server = await testServer()
  const account = await newAccount(server)
  await post(server, 'register', account)
  const { username, phone, password } = account
  const from = (remoteAddress: string, token?: string) => async (path: string, payload: object) => {
    const headers = token ? { authorization: `Bearer ${token}` } : {}
    const url = `/api/v1/auth/${path}`
    const answer = await server.app.inject({ method: 'POST', url, payload, headers, remoteAddress })
    return { status: answer.statusCode, token: answer.json().access_token }
  }
  const [owner, stranger] = [from('203.0.113.1'), from('2001:db8:0:ff00::2')]
  // His line has 256 networks.
  const guess = (n: number) => from(`2001:db8:0:${n}00::2`)('login', { username, password: `wrong ${n}` })
  // Eleven guesses come from eleven networks with the same first three groups, and the login below
  // from a twelfth. It is refused even with the right password, so they must be counted together.
  for (let tries = 0; tries < 11; tries++) await guess(tries)
  expect((await stranger('login', { username, password })).status).toBe(429)
  const { status, token } = await owner('login', { username, password })
  expect(status).toBe(200)
  expect((await from('203.0.113.2', token)('verify-password', { password })).status).toBe(200)

  // Who stands at his till gets no further tries by renewing the session.
  const statuses: number[] = []
  // Each wrong try is followed by a refresh, and the next one uses the new token. If tries were
  // counted by token, the eleventh would get 403 instead of 429.
  for (let tries = 0, tillToken = token; tries < 11; tries++) {
    const till = from('203.0.113.1', tillToken)
    statuses.push((await till('verify-password', { password: `wrong ${tries}` })).status)
    tillToken = (await till('refresh', {})).token
  }
  expect(statuses).toEqual([...Array(10).fill(403), 429])
  // Tries at verify-password don't close the login, even from the same address.
  expect((await owner('login', { username, password })).status).toBe(200)

  await owner('password-reset/request', { identifier: username })
  await expect.poll(() => server.texts).toHaveLength(2)
  // Reads the owner's code now, since codeFor would return the stranger's after the next request.
  const reset = { identifier: username, code: codeFor(server, phone), new_password: 'longer secret' }
  await minutesPass(server, phone, 1)
  await stranger('password-reset/request', { identifier: username })
  await expect.poll(() => server.texts).toHaveLength(3)
  for (let tries = 0; tries < 6; tries++)
    await stranger('password-reset/confirm', { ...reset, code: '000000' })
  // The stranger's six wrong tries count against him alone: he is refused even with the right
  // code, while the owner's older code still works from his own address.
  expect((await stranger('password-reset/confirm', reset)).status).toBe(400)
  expect((await owner('password-reset/confirm', reset)).status).toBe(200)

  // The newest code is the one the stranger asked for, so the copies fill up his day. The owner
  // must still get a fourth text.
  await tenAreSent(server, phone)
  await minutesPass(server, phone, 1)
  await owner('password-reset/request', { identifier: username })
  await expect.poll(() => server.texts).toHaveLength(4)
})
