/*
 * Runs staff changes through a test shop the way a device sends them: as pushed lists of changes,
 * with the answers and the stored records read back afterwards. A person takes two changes, an
 * account ('user') and then a place in the business ('business_user') that names the account by
 * its local id. The tests ask who may add, edit or bring back staff, which names are free, and
 * what a repeated or late change may still do. A refused change is reported in the errors of its
 * push, so refusals are checked there.
 */
import { expect, test } from 'vitest'
import { pushingShop, type Sent } from '../sync/push/testing'
import { unique } from '../testing'
import { hire } from './testing'

/**
 * Only builds the two changes; nothing is sent. The default applies just when the argument is left
 * out, so newcomer({}) and newcomer({ username }) make accounts without a password. The given
 * fields override the generated ones in the account, but not in the returned identity.
 */
function newcomer(fields: object = { password: 'secret-1' }) {
  const [username, local_id] = [unique('ruwan'), unique('user')]
  const identity = {
    username,
    email: `${username}@example.lk`,
    phone: `077${String(Math.random()).slice(2, 9)}`,
  }
  const account: Sent = { entity: 'user', action: 'create', local_id, data: { ...identity, ...fields } }
  // The account has no server id before the push, so the place can refer to it only by local id.
  const data = { user_local_id: local_id, role: 'cashier' }
  const place: Sent = { entity: 'business_user', action: 'create', local_id: unique('place'), data }
  return { identity, account, place }
}

test('a name is free until its account has a place, and only who may add staff is told', async () => {
  const { server, push, owner, businessId, branchId, stored } = await pushingShop()
  const { identity, account, place } = newcomer()
  const ask = (fields: object, by = owner) =>
    by.call('POST', '/api/v1/branches/staff/identity-availability', { business_id: businessId, ...fields })
  const all = (isFree: boolean) => ({ available: { username: isFree, email: isFree, phone: isFree } })

  // An account without a place, as a broken-off creation leaves it. Its local id differs from the
  // one pushed next, so the second push cannot be answered from the known local ids and has to
  // find the account by business, email and username.
  await push([{ ...account, local_id: unique('broken-off') }])
  expect((await ask(identity)).body).toEqual(all(true))
  expect((await push([account, place])).errors).toEqual([])
  // Upper case must not make a taken name look free.
  expect((await ask({ ...identity, username: identity.username.toUpperCase() })).body).toEqual(all(false))
  expect((await ask({ username: '', email: '', phone: '' })).body).toEqual(all(true))

  // Whoever types it when he signs in means one person.
  const username = identity.email
  expect((await ask({ username })).body.available.username).toBe(false)
  const { person } = await hire(server, businessId, branchId, 'cashier')
  // Both ways to get a name are tried, a new account and a renamed one, since each has its own
  // check.
  const called: Sent[] = [
    newcomer({ username, password: 'secret-1' }).account,
    { entity: 'user', action: 'update', entity_id: person.id, data: { username } },
  ]
  expect((await push(called)).errors.map(({ error }) => error)).toEqual(
    Array(2).fill(expect.stringContaining('username is already used')),
  )

  // Username and phone are both taken here and only the email is new. Names are checked before the
  // phone, so the refusal speaks of the username.
  const another = newcomer({ ...identity, email: `${unique('free')}@example.lk`, password: 'secret-1' })
  expect((await push([another.account])).errors).toMatchObject([
    { error: expect.stringContaining('username is already used') },
  ])

  // Sets the count to the limit of 200 instead of pushing 200 names. The guesser must read exactly
  // as requireFewNames writes it, and an update reaches only an existing row, so this has to
  // follow pushes that already counted the owner's names.
  await server.database.query(`update misses set misses = 200 where secret = 'names' and guesser = $1`, [
    `person ${owner.person.id}`,
  ])
  // The owner renames himself without his current password. The limit is checked before that
  // password and before the names, so the answer does not tell whether a name is taken.
  const renamed: Sent = {
    entity: 'user',
    action: 'update',
    entity_id: owner.person.id,
    data: another.identity,
  }
  const guessed = await push([another.account, renamed])
  expect(guessed.errors.map(({ error }) => error)).toEqual(
    Array(2).fill(expect.stringContaining('Too many new names')),
  )

  const cashier = await hire(server, businessId, branchId, 'cashier')
  // Permissions are stored under the id of the place, not of the person.
  const entity_id = (await stored('business_users')).find(one => one.user_id === cashier.person.id)?.id
  await push([{ entity: 'user_permission', action: 'update', entity_id, data: { items: [] } }])
  expect((await ask(identity, cashier)).status).toBe(403)
})

test('a change that has lost its password is refused again, and says so', async () => {
  const { push, owner } = await pushingShop()
  const { account, place } = newcomer({})
  const edit: Sent = {
    entity: 'user',
    action: 'update',
    entity_id: owner.person.id,
    data: { _password_given: true },
  }
  const { errors } = await push([account, place, edit])
  // The place fails along with the account it needs, and the edit after them still gets its own
  // answer.
  expect(errors.map(({ error }) => error)).toEqual([
    expect.stringContaining('add the staff member again'),
    expect.stringContaining('add the staff member again'),
    expect.stringContaining('enter the new password again'),
  ])
})

test('an account is no freer than whoever made it', async () => {
  const { server, push, businessId, branchId, stored } = await pushingShop()
  const by = await hire(server, businessId, branchId, 'cashier')
  const entity_id = (await stored('business_users')).find(one => one.user_id === by.person.id)?.id
  // One right is expressly withheld, to show that a refusal is passed on just like a grant.
  const items = [
    { module: 'staff', action: 'add', is_granted: true },
    { module: 'pos', action: 'supervisor_refund', is_granted: true },
    { module: 'cash_registry', action: 'view_sales_summary', is_granted: false },
  ]
  await push([{ entity: 'user_permission', action: 'update', entity_id, data: { items } }])
  const { account, place } = newcomer()
  const id = (await push([account, place], { by })).new_ids[String(place.local_id)]
  expect((await stored('user_permissions')).find(set => set.id === id)?.items).toEqual(items)
})

test('the right to add staff changes nobody, and the right to edit adds nobody', async () => {
  const { server, push, businessId, branchId, stored } = await pushingShop()
  // Replaces the grants of a new cashier with a single staff right, and returns him with the id of
  // his place, which the tries below aim at.
  const hireWith = async (action: string) => {
    const caller = await hire(server, businessId, branchId, 'cashier')
    const id = (await stored('business_users')).find(one => one.user_id === caller.person.id)?.id
    const items = [{ module: 'staff', action, is_granted: true }]
    await push([{ entity: 'user_permission', action: 'update', entity_id: id, data: { items } }])
    return { caller, id }
  }
  const [adds, edits, left] = [await hireWith('add'), await hireWith('edit'), await hireWith('view')]
  // Deactivated first, so that the second and fourth tries would bring him back if they got
  // through.
  await push([{ entity: 'business_user', action: 'update', entity_id: left.id, data: { is_active: false } }])
  const create = (entity: string, data: Sent['data']): Sent => ({
    entity,
    action: 'create',
    local_id: unique('try'),
    data,
  })
  const items = [{ module: 'staff', action: 'add', is_granted: true }]
  // Each pair is a caller and a change that his one right does not cover: adding must not alter
  // grants or revive a place, and editing must not create accounts, revive a place or reach a
  // branch outside the shop.
  const tries = [
    [adds, create('user_permission', { business_user_id: edits.id, items })],
    [adds, create('business_user', { user_id: left.caller.person.id, role: 'cashier' })],
    [edits, newcomer({ password: 'secret-1', deleted_at: '2026-01-01' }).account],
    [
      edits,
      {
        entity: 'business_user',
        action: 'update',
        entity_id: left.id,
        data: { is_active: true, deleted_at: null },
      },
    ],
    // A branch that will be opened later.
    [
      edits,
      {
        entity: 'business_user',
        action: 'update',
        entity_id: edits.id,
        data: { permissions: { branch_ids: [branchId, branchId + 1_000_000] } },
      },
    ],
  ] as const
  // A soft expectation lets the remaining tries run after one fails, and the entity labels the
  // failure.
  for (const [{ caller }, change] of tries)
    expect.soft((await push([change], { by: caller })).errors, change.entity).toHaveLength(1)
})

test('a place that is sent again brings back nobody who was deactivated meanwhile', async () => {
  const { push, stored } = await pushingShop()
  const { account, place } = newcomer()
  const entity_id = (await push([account, place])).new_ids[String(place.local_id)]
  await push([{ entity: 'business_user', action: 'update', entity_id, data: { is_active: false } }])
  // The same local ids come again, so both creations return the ids already known and change
  // nothing. That is why there is no error and the place stays inactive.
  expect((await push([account, place])).errors).toEqual([])
  expect((await stored('business_users')).find(({ id }) => id === entity_id)?.is_active).toBe(false)
})

test('an edit that is sent again undoes nothing that was decided about a person meanwhile', async () => {
  const { server, push, owner, businessId, branchId, stored } = await pushingShop()
  const { person } = await hire(server, businessId, branchId, 'cashier')
  const placeOf = async () => (await stored('business_users')).find(one => one.user_id === person.id)
  const entity_id = (await placeOf())?.id
  const decide = (day: string, role: string, is_granted: boolean): Sent[] => {
    const edit = { action: 'update', client_timestamp: `2026-01-${day}T08:00:00.000Z` } as const
    const items = [{ module: 'pos', action: 'refund', is_granted }]
    return [
      { ...edit, entity: 'user', entity_id: person.id, data: { password: `secret-${day}` } },
      { ...edit, entity: 'business_user', entity_id, data: { role } },
      { ...edit, entity: 'user_permission', entity_id, data: { items } },
    ]
  }
  const first = decide('01', 'manager', true)
  // The first list is sent again unchanged, with its old timestamps, after the second has replaced
  // every value in it.
  for (const changes of [first, decide('02', 'cashier', false), first])
    expect((await push(changes)).errors).toEqual([])

  expect((await placeOf())?.role).toBe('cashier')
  const grants = (await stored('user_permissions')).find(({ id }) => id === entity_id)
  expect(grants?.items).toMatchObject([{ action: 'refund', is_granted: false }])
  const signIn = (password: string) =>
    owner.call('POST', '/api/v1/auth/login', { username: person.username, password })
  // The repeated push carried the older password, so 401 for it and 200 for the newer one show
  // that it was not set again.
  expect([(await signIn('secret-01')).status, (await signIn('secret-02')).status]).toEqual([401, 200])
})

test('an edit that comes late from another device gives back no right that was taken since', async () => {
  const { server, push, businessId, branchId, stored } = await pushingShop()
  const { person } = await hire(server, businessId, branchId, 'cashier')
  const placeOf = async () => (await stored('business_users')).find(one => one.user_id === person.id)
  const entity_id = (await placeOf())?.id
  const decide = (minutesAgo: number, role: string, is_granted: boolean): Sent[] => {
    // Counted back from now: 60 minutes ago is 3,600,000 milliseconds earlier.
    const client_timestamp = new Date(Date.now() - minutesAgo * 60_000).toISOString()
    const edit = { action: 'update', entity_id, client_timestamp } as const
    const items = [{ module: 'pos', action: 'refund', is_granted }]
    return [
      { ...edit, entity: 'business_user', data: { role } },
      { ...edit, entity: 'user_permission', data: { items } },
    ]
  }
  // The newer decision arrives first, so the later push from the phone carries the older one.
  await push(decide(0, 'cashier', false), { device: 'office' })
  const late = await push(decide(60, 'manager', true), { device: 'phone' })
  // Late changes count as conflicts, not as a failed push. The empty object matches whatever the
  // second conflict holds; it only demands that there is one.
  expect(late).toMatchObject({ success: true, conflicts: [{ server_data: { role: 'cashier' } }, {}] })
  expect((await placeOf())?.role).toBe('cashier')
  const grants = (await stored('user_permissions')).find(({ id }) => id === entity_id)
  expect(grants?.items).toMatchObject([{ action: 'refund', is_granted: false }])
})
