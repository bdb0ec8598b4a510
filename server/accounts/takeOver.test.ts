/*
 * Checks who may change what a person signs in with: username, email, phone and password. The
 * cases run from the platform owner's address, through a colleague with fewer rights or a second
 * workplace, to an owner's open session in other hands. Changes go through the sync push or a
 * route, as a device would send them, while starting states that would take many requests are
 * written straight to the database.
 */
import { expect, test } from 'vitest'
import { newStaffGrants } from '../../common/staff/permissions'
import { pushingShop } from '../sync/push/testing'
import { testServer, unique } from '../testing'
import { hashSecret, setPassword } from './passwords'
import { changePerson, findPerson } from './people'
import { ensurePlatformOwner } from './platformOwner'
import { openSession } from './sessions'
import { acceptInvitation, type Caller, callerOf, hire, newShop } from './testing'

/**
 * The sum lies from 1,000,000 up to just under 9,999,999, so seven digits follow the prefix each
 * time and the length never varies.
 */
const newPhone = () => `+9477${Math.floor(1_000_000 + Math.random() * 8_999_999)}`

test("whoever had the platform owner's address before it was set loses the account", async () => {
  const server = await testServer()
  const { app, database } = server
  const { owner: squatter } = await newShop(server)
  const { id, email } = squatter.person
  await changePerson(database, id, { phone: newPhone() })
  await database.query('update people set google_uid = $2 where id = $1', [id, unique('google')])
  await setPassword(database, id, await hashSecret('his own'))
  const signIn = (password: string) =>
    app.inject({ method: 'POST', url: '/api/v1/auth/login', payload: { username: email, password } })
  // This session is opened before the address is claimed, so that the 401 below shows that old
  // sessions end along with the old password.
  const headers = { authorization: `Bearer ${(await signIn('his own')).json().access_token}` }

  const config = { ...server.config, platformOwnerEmail: email, platformOwnerPassword: 'a long secret' }
  await ensurePlatformOwner(database, config)
  expect((await app.inject({ url: '/api/v1/auth/me', headers })).statusCode).toBe(401)
  expect((await signIn('his own')).statusCode).toBe(401)
  expect((await signIn('a long secret')).statusCode).toBe(200)
  expect(await findPerson(database, email)).toMatchObject({ phone: null, google_uid: null })

  // The setting is his first password only.
  await setPassword(database, id, await hashSecret('chosen later'))
  await ensurePlatformOwner(database, config)
  expect((await signIn('chosen later')).statusCode).toBe(200)
})

test("a colleague's way in is changed only by somebody who may do all that he may", async () => {
  const { server, push, stored, owner, businessId, branchId } = await pushingShop()
  const asker = await hire(server, businessId, branchId, 'cashier')
  const colleague = await hire(server, businessId, branchId, 'cashier')
  // Grants hang on the membership in this shop, so the id of the business_users row is needed
  // here, not that of the person.
  const entity_id = (await stored('business_users')).find(one => one.user_id === asker.person.id)?.id
  // The items replace the whole list and are not added to it. That is why the last call can get
  // rid of the entry that the call before it brought in.
  const grant = (items: object[]) =>
    push([{ entity: 'user_permission', action: 'update', entity_id, data: { items } }])
  const mayChange = async (by: Caller, data: Record<string, unknown>) =>
    (await push([{ entity: 'user', action: 'update', entity_id: colleague.person.id, data }], { by })).success
  const password = { password: 'known to me' }
  const ways = [
    password,
    { phone: newPhone() },
    { email: `${unique('a')}@example.com` },
    { username: unique('a') },
  ]

  // A single missing right is enough: without "refund" the asker may do less than his colleague,
  // and each of the four ways is refused.
  await grant(newStaffGrants().filter(({ action }) => action !== 'refund'))
  for (const way of ways) expect(await mayChange(asker, way)).toBe(false)
  // A form sends what stays, too.
  expect(await mayChange(asker, { full_name: 'Ruwan', email: colleague.person.email, phone: '' })).toBe(true)
  // The list is complete again, yet the change is still refused. The added entry counts against
  // the asker, although it is marked as granted.
  await grant([...newStaffGrants(), { module: 'pos', action: 'supervisor_refund', is_granted: true }])
  expect(await mayChange(asker, password)).toBe(false)
  await grant(newStaffGrants())
  expect(await mayChange(asker, password)).toBe(true)

  const other = await newShop(server)
  const invite = ({ person }: Caller, role: string) =>
    other.owner.call('POST', `/api/v1/branches/branches/${other.branchId}/access/invite`, {
      query: person.email,
      role,
    })
  // Who was not asked works there no more than before.
  await invite(colleague, 'staff')
  expect(await mayChange(owner, { phone: newPhone() })).toBe(true)
  const place = { businessId, branchId }
  // Since then he has chosen a password of his own.
  await server.database.query('update people set opened_by = null where id = $1', [colleague.person.id])
  const token = await openSession(server.database, colleague.person.id, place)
  await acceptInvitation(callerOf(server, colleague.person, token), other.branchId)
  // Now that the colleague works in a second business, being owner of the first no longer
  // suffices. Once the owner is an admin in the second as well, the same changes go through.
  for (const way of ways) expect(await mayChange(owner, way)).toBe(false)
  await invite(owner, 'admin')
  await acceptInvitation(owner, other.branchId)
  for (const way of ways) expect(await mayChange(owner, way)).toBe(true)
})

test('a shop that invites a stranger does not learn his phone number', async () => {
  const { server, owner, branchId, stored } = await pushingShop()
  const home = await pushingShop()
  const { id, username } = home.owner.person
  // Both shops list the same person, so the reader of each shop is passed in to see what that shop
  // gets to know.
  const phoneIn = async (read: typeof stored) => (await read('users')).find(user => user.id === id)?.phone
  await changePerson(server.database, id, { phone: newPhone() })
  await owner.call('POST', `/api/v1/branches/branches/${branchId}/access/invite`, { query: username })
  await acceptInvitation(home.owner, branchId)
  expect(await phoneIn(stored)).toBeNull()

  const phone = newPhone()
  // A number changed after the invitation takes another path than one that was there before. It
  // must reach the home shop and still stay hidden from the other.
  await changePerson(server.database, id, { phone })
  expect([await phoneIn(stored), await phoneIn(home.stored)]).toEqual([null, phone])
})

test('whoever finds an owner signed in takes over neither his account nor that of another owner or admin', async () => {
  const { server, push, owner, businessId, branchId } = await pushingShop()
  const { database } = server
  const admin = await hire(server, businessId, branchId, 'admin')
  for (const { person } of [owner, admin]) await setPassword(database, person.id, await hashSecret('his own'))
  const tokenOf = async ({ person }: Caller) =>
    callerOf(server, person, await openSession(database, person.id, { businessId, branchId }))
  const [till, office] = [await tokenOf(owner), await tokenOf(admin)]
  // Gives the sentence of the first error, or undefined when the change went through.
  const change = async (by: Caller, { person }: Caller, data: Record<string, unknown>) =>
    (await push([{ entity: 'user', action: 'update', entity_id: person.id, data }], { by })).errors[0]?.error

  // Made anew for each round: a phone, email or username stored for the admin would already be in
  // use when the owner's turn comes.
  const ways = () => [
    { phone: newPhone() },
    { email: `${unique('a')}@example.com` },
    { username: unique('a') },
    { password: 'known to me' },
  ]
  const asked = expect.stringContaining('enter your current password')
  for (const person of [owner, admin])
    for (const way of ways()) {
      // A soft check lets the loop run on, so one run shows each person and way that fails.
      expect.soft(await change(till, person, way)).toEqual(asked)
      expect.soft(await change(till, person, { ...way, current_password: 'a guess' })).toEqual(asked)
    }
  // "his own" is the password of both, so a wrong password cannot be the cause here: the admin is
  // refused for his rank.
  for (const way of ways())
    expect
      .soft(await change(office, owner, { ...way, current_password: 'his own' }))
      .toContain('Only an owner')

  // A name and a username that stays as it is give no new way in, so no password is asked for.
  expect(await change(till, owner, { full_name: 'Nimal', username: owner.person.username })).toBeUndefined()
  // The order matters. The password stands last among the ways and the owner last among the
  // persons, because "his own" no longer fits at the till once the owner's password is replaced.
  for (const person of [admin, owner])
    for (const way of ways())
      expect.soft(await change(till, person, { ...way, current_password: 'his own' })).toBeUndefined()
})
