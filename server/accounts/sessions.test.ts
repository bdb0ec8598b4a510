/*
 * Tests sessions, device blocks, rights, invitations and the platform owner against a test server.
 * Most steps go through the HTTP API with a caller's own token, as a till would send them; where
 * no route is used, a test calls the module or writes the record directly. Each test makes its own
 * server, shops and people and then acts in a fixed order, since later expectations rest on what
 * earlier calls left in the database. A caller keeps his token for the whole test, so asking again
 * with it shows how an existing session reacts to a change.
 */
import { expect, test } from 'vitest'
import { findRecord, listRecords } from '../records/read'
import { writeRecords } from '../records/write'
import { testServer, unique } from '../testing'
import { bindDevice, blockDevice, unblockDevice } from './devices'
import { hashSecret, setPassword } from './passwords'
import { changePerson, findMembership } from './people'
import { ensurePlatformOwner } from './platformOwner'
import { requireMember, requireRight } from './rights'
import { findSession, openSession } from './sessions'
import { acceptInvitation, type Caller, callerOf, hire, newPerson, newShop } from './testing'

/**
 * The status tells whether the token still opens a session, and the body which business and branch
 * the session has settled on.
 */
const me = (caller: Caller) => caller.call('GET', '/api/v1/auth/me')
const addBranch = async (shop: { owner: Caller; businessId: number }, branch_name: string) =>
  (await shop.owner.call('POST', '/api/v1/branches/branches', { business_id: shop.businessId, branch_name }))
    .body.data.id as number

test('a change of branch makes a new session and leaves the old one where it was', async () => {
  const server = await testServer()
  const shop = await newShop(server)
  const second = await addBranch(shop, 'Harbour')
  // Hired into the first branch only, he is the counterexample at the end, where the same switch
  // is refused.
  const cashier = await hire(server, shop.businessId, shop.branchId, 'cashier')

  const choice = { branch_id: second, business_id: shop.businessId }
  const { body } = await shop.owner.call('POST', '/api/v1/auth/switch-branch', choice)
  expect(body.user).toMatchObject({ ...choice, id: shop.owner.person.id, branch_name: 'Harbour' })
  // Refreshing with the new token must keep the new branch; falling back to the branch of the
  // first sign-in would show in the next expectation.
  const refreshed = await callerOf(server, shop.owner.person, body.access_token).call(
    'POST',
    '/api/v1/auth/refresh',
  )
  const moved = callerOf(server, shop.owner.person, refreshed.body.access_token)
  expect((await me(moved)).body.branch_id).toBe(second)
  // The first token still stands in the first branch, because a switch inserts another session row
  // instead of changing the one that asked.
  expect((await me(shop.owner)).body.branch_id).toBe(shop.branchId)

  expect((await cashier.call('POST', '/api/v1/auth/switch-branch', choice)).status).toBe(403)
})

test('a till goes on in its branch, whoever signs in there, if he may work in it', async () => {
  const server = await testServer()
  // The person who signs in owns a shop of his own, so there is always a branch to fall back to
  // when the host's till is not open to him.
  const [host, own] = [await newShop(server), await newShop(server)]
  const second = await addBranch(host, 'Harbour')
  const { person } = own.owner
  await setPassword(server.database, person.id, await hashSecret('secret'))
  // Signs in with the branch and device that a till remembers, and gives back the branch that the
  // server chose. The branch is typed loosely so that a senseless value can be sent too.
  const signInAt = async (branch_id: unknown, client_device_id = 'till-1') => {
    const place = { business_id: String(host.businessId), branch_id, client_device_id }
    const payload = { username: person.username, password: 'secret', ...place }
    const answer = await server.app.inject({ method: 'POST', url: '/api/v1/auth/login', payload })
    return answer.json().user.branch_id
  }
  // Without a place in the host's business the wish of the till is passed over, and the sign-in
  // itself still succeeds.
  expect(await signInAt(second)).toBe(own.branchId)
  const access = `/api/v1/branches/branches/${second}/access/invite`
  await host.owner.call('POST', access, { query: person.email, role: 'staff' })
  // An invitation alone opens nothing; only its acceptance below does.
  expect(await signInAt(second)).toBe(own.branchId)
  const token = await openSession(server.database, person.id, own)
  await acceptInvitation(callerOf(server, person, token), second)
  // Only the second till is blocked, so the first one can show that the shared branch is open
  // while the other falls back.
  const block = { businessId: host.businessId, personId: person.id, deviceId: 'till-2' }
  await blockDevice(server.database, { ...block, deviceLabel: null, blockedBy: host.owner.person.id })

  expect(await signInAt(second)).toBe(second)
  // Three reasons to fall back to his own shop: a blocked device, a branch of the host that was
  // not shared with him, and a value that is no branch id.
  for (const place of [signInAt(second, 'till-2'), signInAt(host.branchId), signInAt('nonsense')])
    expect(await place).toBe(own.branchId)
  // Once the branch is deleted, the same till with the same wish ends in his own shop again.
  await host.owner.call('DELETE', `/api/v1/branches/branches/${second}`)
  expect(await signInAt(second)).toBe(own.branchId)
})

test('a person without a place in the shop is signed out; one whose branch closes goes on in the main branch', async () => {
  const server = await testServer()
  const shop = await newShop(server)
  const second = await addBranch(shop, 'Harbour')
  const cashier = await hire(server, shop.businessId, second, 'cashier')
  expect((await me(cashier)).body).toMatchObject({ branch_id: second, role: 'cashier', is_owner: false })

  // The main branch cannot be deleted, which is why there is one left for the cashier of the
  // closed branch to go on in.
  expect((await shop.owner.call('DELETE', `/api/v1/branches/branches/${shop.branchId}`)).status).toBe(400)
  expect((await shop.owner.call('DELETE', `/api/v1/branches/branches/${second}`)).status).toBe(200)
  // His token is the same as before. findSession no longer finds a name for the deleted branch,
  // chooses another one and writes it into the session.
  expect((await me(cashier)).body.branch_id).toBe(shop.branchId)

  const membership = await findMembership(server.database, shop.businessId, cashier.person.id)
  // The fallback record only satisfies the type when no membership is found; here the cashier has
  // just been hired.
  await writeRecords(server.database, shop.businessId, records =>
    records.update('business_users', membership ?? { id: 0, business_id: 0 }, { is_active: false }),
  )
  // An inactive membership gives no role and so no place. As the session still names a business,
  // findSession returns null instead of looking for another shop.
  expect((await me(cashier)).status).toBe(401)
})

test('a block ends the sessions of one person on one device and refuses new ones there', async () => {
  const server = await testServer()
  const shop = await newShop(server)
  const cashier = await hire(server, shop.businessId, shop.branchId, 'cashier')
  const device = unique('till')
  // Ties a caller's session to the device without going through a route. The two extra fields
  // complete the ground that findSession expects.
  const bind = async (caller: Caller) => {
    const session = await findSession(
      { ...server, applicationDir: '', sendSms: async () => {} },
      caller.token,
    )
    return session && bindDevice(server.database, session, device)
  }
  const block = { businessId: shop.businessId, personId: cashier.person.id, deviceId: device }
  // The cashier and the owner share one device, so that the block can be shown to hit a person on
  // a device and not the device as a whole.
  expect([await bind(cashier), await bind(shop.owner)]).toEqual([false, false])
  // Made before the block, so that the cashier has two sessions. The test never binds the second
  // one itself, yet the block has to end it as well.
  const again = await cashier.call('POST', '/api/v1/auth/refresh')

  await blockDevice(server.database, { ...block, deviceLabel: null, blockedBy: shop.owner.person.id })
  expect((await me(cashier)).status).toBe(401)
  expect((await me(callerOf(server, cashier.person, again.body.access_token))).status).toBe(401)
  // The owner is bound to the same device and stays signed in.
  expect((await me(shop.owner)).status).toBe(200)

  const elsewhere = await hire(server, shop.businessId, shop.branchId, 'cashier')
  // Another cashier can use the device while the block on the first still stands.
  expect(await bind(elsewhere)).toBe(false)
  await unblockDevice(server.database, block.businessId, block.personId, block.deviceId)
})

test('rights: new staff can sell but not see the activity of others; nobody has rights in another business', async () => {
  const server = await testServer()
  const shop = await newShop(server)
  const other = await newShop(server)
  const cashier = await hire(server, shop.businessId, shop.branchId, 'cashier')
  // Only the person and the platform flag are needed to ask for a membership, so no session has to
  // be opened.
  const asks = { person: cashier.person, isPlatformOwner: false }
  const member = await requireMember(server.database, asks, shop.businessId, shop.branchId)
  // Passes by not throwing; the next line shows the refusal for a right that a new cashier lacks.
  requireRight(member, 'pos', 'add')
  expect(() => requireRight(member, 'activity_center', 'view')).toThrow('do not have the right')
  // The business is his own but the branch belongs to another one, and the refusal names the
  // branch. Below, the business itself is foreign and is named instead.
  await expect(requireMember(server.database, asks, shop.businessId, other.branchId)).rejects.toThrow(
    'branch',
  )
  await expect(requireMember(server.database, asks, other.businessId)).rejects.toThrow('business')
})

test('whoever has no shop yet is asked like all others; former staff of the shop come back at once', async () => {
  const server = await testServer()
  const shop = await newShop(server)
  const path = `/api/v1/branches/branches/${shop.branchId}/access/invite`
  const invite = async ({ person }: Caller) =>
    (await shop.owner.call('POST', path, { query: person.username })).body
  // Has an account but no shop, which must not let the owner take him in without asking.
  const newcomer = await newPerson(server)
  expect(await invite(newcomer)).toMatchObject({ action: 'invited' })
  expect((await me(newcomer)).body.business_id).toBeNull()
  await acceptInvitation(newcomer, shop.branchId)
  // The token was issued while he had no business. With an empty business in the session,
  // findSession looks for a scope at the next request, so he need not sign in again.
  expect((await me(newcomer)).body).toMatchObject({ business_id: shop.businessId, branch_id: shop.branchId })

  const clerk = await hire(server, shop.businessId, shop.branchId, 'cashier')
  // Ending the membership makes the clerk former staff: the shop is still his home business, and
  // he has no other place. That is the case which skips the invitation.
  const place = await findMembership(server.database, shop.businessId, clerk.person.id)
  await writeRecords(server.database, shop.businessId, records =>
    records.update('business_users', place ?? { id: 0, business_id: 0 }, { is_active: false }),
  )
  expect(await invite(clerk)).toMatchObject({ action: 'shared', user: { user_id: clerk.person.id } })
})

test('an invited helper sees the shared branches only, and his changes reach both businesses', async () => {
  const server = await testServer()
  const shop = await newShop(server)
  const helper = await newShop(server, 'helper')
  const second = await addBranch(shop, 'Harbour')
  const access = `/api/v1/branches/branches/${second}/access`

  // The address is sent in capitals, and the invitation found further down proves that the search
  // ignores case.
  const invited = await shop.owner.call('POST', `${access}/invite`, {
    query: helper.owner.person.email.toUpperCase(),
    role: 'staff',
  })
  const personId = helper.owner.person.id
  const { body: stranger } = await shop.owner.call('POST', `${access}/invite`, { query: unique('nobody') })
  // An unknown name gets the very same answer as a real account, so the reply cannot be used to
  // find out who is registered.
  expect(stranger).toEqual(invited.body)
  const branches = async () =>
    (await helper.owner.call('GET', '/api/v1/branches/businesses-and-branches')).body.branches
  // Until he accepts, the helper sees only his own branch, and the shop's list holds only its
  // owner.
  expect(await branches()).toHaveLength(1)
  expect((await shop.owner.call('GET', access)).body.users).toHaveLength(1)
  const asked = await helper.owner.call('GET', '/api/v1/auth/invitations')
  expect(asked.body.invitations).toMatchObject([{ branch_id: second, branch_name: 'Harbour' }])
  expect((await acceptInvitation(helper.owner, second)).status).toBe(200)
  const open = (await helper.owner.call('GET', '/api/v1/branches/businesses-and-branches')).body
  expect(open.branches.map((branch: { id: number }) => branch.id)).toEqual([helper.branchId, second])
  // The list is ordered by person id, so the owner, who was made first, comes first. His access
  // covers everything and cannot be switched off, while the guest's can.
  expect((await shop.owner.call('GET', access)).body.users).toMatchObject([
    { access_mode: 'all', can_toggle: false, has_access: true, is_external: false },
    {
      user_id: personId,
      can_toggle: true,
      has_access: true,
      is_external: true,
      proved_number: 'mobile number not proved',
    },
  ])

  // Both changes start at the same time on the same person. If either wrote back an old copy of
  // the whole person, the name or the number of the other would be lost.
  await Promise.all([
    changePerson(server.database, personId, { full_name: 'Nimal' }),
    changePerson(server.database, personId, { phone: '+94771234567' }),
  ])
  // The name reaches both businesses, but the phone number only the helper's own; the shop that he
  // helps gets null.
  for (const businessId of [shop.businessId, helper.businessId])
    expect(await findRecord(server.database, 'users', businessId, personId)).toMatchObject({
      full_name: 'Nimal',
      phone: businessId === helper.businessId ? '+94771234567' : null,
      username: helper.owner.person.username,
    })

  // An empty list takes the branch from everyone who can be switched. The owner cannot, so only
  // the helper counts as updated.
  expect((await shop.owner.call('PUT', access, { user_ids: [] })).body.updated).toBe(1)
  const choice = { branch_id: second, business_id: shop.businessId }
  expect((await helper.owner.call('POST', '/api/v1/auth/switch-branch', choice)).status).toBe(403)
  // Losing the shared branch does not sign him out of his own shop, which his session was in all
  // along.
  expect((await me(helper.owner)).body.business_id).toBe(helper.businessId)
  const orders = `/api/v1/shopfront-manage/orders?business_id=${shop.businessId}`
  // The refusal also holds for a route that takes the business from the address and not from the
  // session.
  expect((await helper.owner.call('GET', orders)).status).toBe(403)
})

test('an invitation holds for a week, and only while whoever gave it may still give it', async () => {
  const server = await testServer()
  const shop = await newShop(server)
  const second = await addBranch(shop, 'Harbour')
  const friend = await newPerson(server)
  const admin = await hire(server, shop.businessId, shop.branchId, 'admin')
  const invite = (by: Caller, branchId = shop.branchId, role = 'admin') =>
    by.call('POST', `/api/v1/branches/branches/${branchId}/access/invite`, {
      query: friend.person.email,
      role,
    })
  const open = async () =>
    (await friend.call('GET', '/api/v1/auth/invitations')).body.invitations.map(
      (one: { branch_id: number; invited_by: string }) => [one.branch_id, one.invited_by],
    )
  const accept = async (branchId = shop.branchId) => (await acceptInvitation(friend, branchId)).status

  await invite(shop.owner)
  // Eight days lie just beyond the seven for which an invitation holds.
  await server.database.query(
    `update invitations set created_at = now() - interval '8 days' where person_id = $1`,
    [friend.person.id],
  )
  // An expired invitation is neither listed nor accepted. The attempt also removes its row, so the
  // next one starts afresh.
  expect([await open(), await accept()]).toEqual([[], 404])

  await invite(admin)
  expect(await open()).toEqual([[shop.branchId, admin.person.username]])
  // Making the admin a cashier takes away his right to invite, and with it the force of the
  // invitation he gave before.
  const place = await findMembership(server.database, shop.businessId, admin.person.id)
  await writeRecords(server.database, shop.businessId, records =>
    records.update('business_users', place ?? { id: 0, business_id: 0 }, { role: 'cashier' }),
  )
  expect([await open(), await accept()]).toEqual([[], 404])
  expect((await me(friend)).body.business_id).toBeNull()

  // One of each business at a time, and a second window that still shows it does no harm.
  const inviteToBoth = async () => {
    // Sent one after the other and not at once, because the list offers the oldest invitation of a
    // business first.
    for (const branchId of [shop.branchId, second]) await invite(shop.owner, branchId, 'staff')
  }
  await inviteToBoth()
  // Declining one branch also drops the invitation to the other branch of that business, so
  // nothing is left to list.
  await friend.call('POST', `/api/v1/auth/invitations/${shop.branchId}`, { accept: false })
  expect(await open()).toEqual([])
  await inviteToBoth()
  const by = shop.owner.person.username
  // The second acceptance finds no invitation any more but succeeds, since the branch is already
  // open to him.
  expect([await open(), await accept(), await accept()]).toEqual([[[shop.branchId, by]], 200, 200])
  // Now the second branch is offered, and after it is accepted nothing remains.
  expect([await open(), await accept(second), await open()]).toEqual([[[second, by]], 200, []])
})

test('the platform owner is made at the start and enters every branch', async () => {
  const email = `${unique('boss')}@example.com`
  const server = await testServer({ platformOwnerEmail: email, platformOwnerPassword: 'a long secret' })
  const shop = await newShop(server)
  await ensurePlatformOwner(server.database, server.config)
  // Called again on purpose: a further start with the same settings must do no harm to the account
  // that exists.
  await ensurePlatformOwner(server.database, server.config)
  const payload = { username: email, password: 'a long secret' }
  const login = await server.app.inject({ method: 'POST', url: '/api/v1/auth/login', payload })
  const { access_token, user } = login.json()
  const choice = { branch_id: shop.branchId, business_id: shop.businessId }
  const switched = await callerOf(server, user, access_token).call(
    'POST',
    '/api/v1/auth/switch-branch',
    choice,
  )
  expect(switched.body.user).toMatchObject({ ...choice, is_owner: true, is_platform_owner: true })
  // The shop's only membership is its owner's, so the platform owner came in without leaving a
  // record in the business.
  expect(await listRecords(server.database, 'business_users', shop.businessId)).toHaveLength(1)
})

test('whoever has hundreds of sessions takes no more turns than others', async () => {
  const server = await testServer()
  const [many, one] = [await newShop(server), await newShop(server)]
  const scope = { businessId: many.businessId, branchId: many.branchId }
  // Opened directly in the database, which spares 400 sign-ins with their slow password check.
  const tokens = await Promise.all(
    Array.from({ length: 400 }, () => openSession(server.database, many.owner.person.id, scope)),
  )
  const crowd = tokens.map(token => callerOf(server, many.owner.person, token))
  // Known by now.
  await Promise.all([...crowd, one.owner].map(me))
  let answered = 0
  // Starts all 400 requests without waiting; each one counts itself when its answer is there.
  const all = crowd.map(caller => me(caller).then(() => (answered += 1)))
  await me(one.owner)
  // The other owner asked last. In one plain queue about 400 answers would come before his; with
  // turns shared out by person, not by token, he is served early.
  expect(answered).toBeLessThan(100)
  // Waits for the rest, so that no request is still running when the test ends.
  await Promise.all(all)
})
