/*
 * Runs the business and branch service against a fake server and the browser's own local store.
 * The tests cover sharing one request, reading offline, lists that arrive after a write or a
 * change of user, and the messages of refused writes. The list lives at module level and outlasts
 * a test, so each test signs in under a new user id to start with an empty one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearStore } from '../storage/testing'
import { authService } from './authService'
import { businessBranchService as service } from './businesses'
import { refreshList } from './businessList'
import { fakeServer, newToken, person, type Reply } from './testing'

const LIST = 'branches/businesses-and-branches'
const business = { id: 1, business_name: 'Perera Stores', timezone: 'Asia/Colombo' }
const kandy = { id: 10, business_id: 1, branch_name: 'Kandy', is_main_branch: true }
const galle = { id: 11, business_id: 1, branch_name: 'Galle' }
const listOf = (...branches: object[]): Reply => ({
  body: { success: true, businesses: [business], branches },
})

let server: ReturnType<typeof fakeServer>
let userId = 100

/**
 * Puts the failure message in place of the names, so that a failed read shows its reason in the
 * assertion.
 */
async function branchNames(): Promise<(string | null)[]> {
  const answer = await service.getBranches(1)
  return answer.success ? answer.branches.map(branch => branch.branch_name) : [answer.message]
}

beforeEach(async () => {
  server = fakeServer()
  await clearStore('tables')
  // Another person each time: what one may see is not kept for the next.
  userId += 1
  await authService.signIn({ token: newToken(), user: person({ id: userId }) })
})
afterEach(() => vi.restoreAllMocks())

test('one request serves all readers for two minutes, and the device keeps the list for offline', async () => {
  server.routes[LIST] = () => listOf(kandy, galle)
  // Both reads start before an answer has come, so the second joins the request of the first.
  expect(await Promise.all([branchNames(), branchNames()])).toEqual([
    ['Kandy', 'Galle'],
    ['Kandy', 'Galle'],
  ])
  expect(server.count(LIST)).toBe(1)

  server.isOnline = false
  // A new person has an empty list in memory, so these names can only come from the rows that the
  // earlier fetch stored on the device.
  await authService.signIn({ token: newToken(), user: person({ id: ++userId }) })
  expect(await branchNames()).toEqual(['Kandy', 'Galle'])
  // The same rows serve a cashier, but the local list is narrowed to the branches open to him.
  await authService.signIn({ token: newToken(), user: person({ id: ++userId, role: 'cashier' }) })
  expect(await branchNames()).toEqual(['Kandy'])
  expect(await service.createBranch(1, { branch_name: 'Matara' })).toEqual({
    success: false,
    message: 'Branch creation requires internet connection. Please check your connection.',
  })
})

test('a list that was under way does not hide the branch just created', async () => {
  let branches: object[] = [kandy]
  let answer = () => {}
  // Fixes the content when the request arrives but holds it back until `answer()` is called. The
  // first list is therefore the one without Galle.
  server.routes[LIST] = () => {
    const asked = listOf(...branches)
    return new Promise(resolve => {
      answer = () => resolve(asked)
    })
  }
  server.routes['branches/branches'] = ({ body }) => {
    branches = [kandy, galle]
    return { body: { success: true, data: { ...galle, business_id: body.business_id } } }
  }
  const reading = branchNames()
  await vi.waitFor(() => expect(server.count(LIST)).toBe(1))
  await service.createBranch(1, { branch_name: 'Galle' })
  // The write has raised the change count since this request began, so its answer is discarded and
  // the list is fetched a second time.
  answer()
  await vi.waitFor(() => expect(server.count(LIST)).toBe(2))
  // The route has set `answer` anew for the second request, whose list holds both branches.
  answer()
  expect(await reading).toEqual(['Kandy', 'Galle'])
})

test('a list asked for by the former user is dropped', async () => {
  let answer = () => {}
  server.routes[LIST] = () =>
    new Promise(resolve => {
      answer = () => resolve(listOf(kandy))
    })
  const reading = refreshList()
  await vi.waitFor(() => expect(server.count(LIST)).toBe(1))
  // Signing in changes the scope, so the list that the request was made for is no longer the
  // current one.
  await authService.signIn({ token: newToken(), user: person({ id: ++userId }) })
  answer()
  expect(await reading).toBe(false)
  server.isOnline = false
  // The former user's answer was dropped before anything was stored, so the device has no rows to
  // offer either.
  expect(await branchNames()).toEqual([])
})

// In order: a readable detail is passed on, database wording is replaced, a reply without a
// message gets the fallback text, and a lost connection has its own sentence.
test.each<[Reply, string]>([
  [{ status: 409, body: { detail: 'A branch with this name exists.' } }, 'A branch with this name exists.'],
  [
    { status: 500, body: { detail: 'psycopg.errors: duplicate key value' } },
    'Could not save your changes. Please try again.',
  ],
  [{ body: { success: false } }, 'Failed to create branch'],
  ['no network', 'The server cannot be reached. Check the connection and try again.'],
])('a refused branch is explained: %j', async (reply, message) => {
  server.routes['branches/branches'] = () => reply
  expect(await service.createBranch(1, { branch_name: 'Galle' })).toEqual({ success: false, message })
})
