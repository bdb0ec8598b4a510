/*
 * Checks how a session lasts or ends across reloads, several windows, power cuts and a server that
 * is slow, away or refuses. A page is played by a new AuthService, which has to find its session
 * in the browser's stores. A window is played by swapping the content of sessionStorage, while
 * localStorage and the databases stand for the device that all windows share. The usual path is to
 * sign in, copy sessionStorage, change something, and see what the next page finds. Former
 * services live on in the same page, so listeners and stores are cleaned up between tests.
 */
import { createElement } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { onAppEvent } from '../foundation/events'
import { IDB_NAMES, lsUnderscore } from '../foundation/slot'
import { bulkUpsert } from '../storage/database/bulk'
import { getMeta } from '../storage/database/meta'
import { answer } from '../storage/database/requests'
import { copySettings } from '../storage/database/settingsCopy'
import { writeTogether } from '../storage/database/writeTogether'
import { clearStore, cutPowerAfter } from '../storage/testing'
import { hasUnsavedWork, useUnsavedWork } from '../ui/layers/unsavedWork'
import { show } from '../ui/testing'
import { readDatabaseCopy, writeDatabaseCopy } from './authDatabase'
import { AuthService } from './authService'
import { toRow } from './businessRecords'
import { createSession } from './session'
import { fakeServer, newToken, person, type Reply } from './testing'
import type { SessionUser } from './types'

let server: ReturnType<typeof fakeServer>
/**
 * The tests put their unsubscribers and the stop functions of their sessions here, so the clean-up
 * runs even if a test fails halfway.
 */
const stops: (() => void)[] = []

/** The next page of this device: everything in memory is gone. */
const nextPage = () => new AuthService()

/**
 * Hands token and user straight to the service, without a request. The token is returned so that a
 * test can tell this session from another one.
 */
async function signedIn(user = person()): Promise<{ service: AuthService; token: string }> {
  const service = nextPage()
  const token = newToken()
  await service.signIn({ token, user })
  return { service, token }
}

/** In another window of this device, which tells the others. */
async function signInElsewhere(user: SessionUser): Promise<void> {
  await signedIn(user)
  const key = lsUnderscore('user')
  // A browser sends this event to the other windows and not to the one that has written. Here all
  // windows are one page, so it is sent by hand, after the write and with the stored value.
  dispatchEvent(new StorageEvent('storage', { key, newValue: localStorage.getItem(key) }))
}

beforeEach(async () => {
  localStorage.clear()
  const old = await readDatabaseCopy()
  // A copy left in the database by the test before is removed by a real sign-out, for which a
  // session is made first. localStorage is then cleared a second time, as this sign-in and
  // sign-out have written there again.
  if (old) await (await signedIn()).service.logout()
  localStorage.clear()
  await writeTogether(['meta', 'outbox'], tx => {
    // A switch still waiting here would be sent by a later getToken and upset the requests that a
    // test counts.
    tx.delete('meta', 'pending_branch_switch')
  })
  server = fakeServer()
  // Former pages live on here and would hold up the next one.
  vi.spyOn(navigator, 'locks', 'get').mockReturnValue(undefined as unknown as LockManager)
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
})

afterEach(() => {
  // splice hands over the functions and empties the list in one step, so none is called twice.
  for (const stop of stops.splice(0)) stop()
  vi.restoreAllMocks()
})

test('either stored copy alone brings the session back and mends the other', async () => {
  const { token } = await signedIn()
  // With localStorage empty the next page has to find the session elsewhere, and must write this
  // copy anew.
  localStorage.clear()
  expect(await nextPage().getToken()).toBe(token)
  expect(localStorage.getItem(lsUnderscore('token'))).toBe(token)

  // Now the other way round: the database is gone and localStorage has to serve. The database copy
  // is mended in the background, hence the waiting.
  indexedDB.deleteDatabase(IDB_NAMES.auth)
  const service = nextPage()
  expect(await service.getUser()).toEqual(person())
  await vi.waitFor(async () => expect((await readDatabaseCopy())?.token).toBe(token))
})

test('a sign-out holds even when the database kept its rows', async () => {
  const { service, token } = await signedIn()
  const old = await readDatabaseCopy()
  await service.logout()
  // The clock is set back to the moment of the first copy. The row written next then looks older
  // than the sign-out, like one that the sign-out failed to delete.
  vi.setSystemTime(Date.parse(old?.storedAt ?? ''))
  await writeDatabaseCopy({ token, user: person() })
  vi.useRealTimers()
  expect(await nextPage().isAuthenticated()).toBe(false)
})

test('a sign-out holds when the power is cut right after it', async () => {
  const { service } = await signedIn()
  await cutPowerAfter(() => service.logout())
  expect(await nextPage().isAuthenticated()).toBe(false)
})

test('a branch that was chosen offline holds when the power is cut right after it', async () => {
  const { service } = await signedIn()
  server.isOnline = false
  // Copied before the switch, so the window that comes back still stands in branch 10. The later
  // choice of 11 has to win over it.
  const window = { ...sessionStorage }
  await cutPowerAfter(() => service.switchBranch(11, 1))
  // The browser brings the window back as it was.
  Object.assign(sessionStorage, window)
  // The second load shows that the first has not brought the old branch back into the stores.
  for (const _load of ['first', 'second']) expect((await nextPage().getUser())?.branch_id).toBe(11)
})

test('a power cut that loses a draft leaves two windows in their branches', async () => {
  await signedIn()
  const window = { ...sessionStorage }
  server.isOnline = false
  // inWindow empties sessionStorage first, so this is a second window, and it alone goes to branch
  // 11.
  await inWindow().switchBranch(11, 1)
  Object.assign(sessionStorage, window)
  await cutPowerAfter(() => {
    // A draft has nothing to do with the session. Losing it must not make the restored window take
    // over the branch of the other one.
    localStorage.setItem('draft', 'Soap')
    return copySettings('draft')
  })
  expect((await nextPage().getUser())?.branch_id).toBe(person().branch_id)
})

/** What is asked of the database meanwhile waits. */
async function keepBusy(name: string, ms: number): Promise<void> {
  // An IndexedDB transaction ends when it has no request left, so each answer starts the next
  // count until the time is up. Whatever else needs this store queues behind the readwrite
  // transaction. The function returns after the first request, so the caller meets a store that is
  // still busy.
  const database = await answer(indexedDB.open(name))
  const store = database.transaction('settings', 'readwrite').objectStore('settings')
  const end = Date.now() + ms
  const goOn = () => {
    if (Date.now() < end) store.count().onsuccess = goOn
    else database.close()
  }
  goOn()
}

/** As the browser brings it back, or opens it anew. */
function inWindow(store: Record<string, string> = {}): AuthService {
  // The store has to be swapped before the service is made, because the new page starts from what
  // it finds there.
  sessionStorage.clear()
  Object.assign(sessionStorage, store)
  return nextPage()
}

test.each([
  ['at once', false],
  ['after somebody has gone back to the other', true],
])(
  'one of two windows changes its branch, the power is cut %s, and each comes back in its own',
  async (_, comesForward) => {
    await signedIn()
    const stayed = { ...sessionStorage }
    server.isOnline = false
    const moving = inWindow()
    // Asking for the user lets the new window settle in branch 10 before its store is copied.
    expect((await moving.getUser())?.branch_id).toBe(10)
    // The copy is again older than the switch. Restored from it, the window must still come back
    // in 11.
    const moved = { ...sessionStorage }
    await cutPowerAfter(async () => {
      await moving.switchBranch(11, 1)
      // Going back to the first window makes 10 the branch used last on this device, which must
      // not pull the other window along.
      if (comesForward) await inWindow(stayed).comeForward()
    })
    for (const [window, branch] of [
      [stayed, 10],
      [moved, 11],
    ] as const) {
      // First the window as the browser brings it back, then a plain reload of it. Both have to
      // agree, so the first load must leave the right branch behind.
      const restored = await inWindow(window).getUser()
      const reloaded = await nextPage().getUser()
      expect([restored?.branch_id, reloaded?.branch_id]).toEqual([branch, branch])
    }
  },
)

test('a disk that is slow or fails after a power cut keeps nobody in the branch that was left', async () => {
  const { service } = await signedIn()
  const window = { ...sessionStorage }
  server.isOnline = false
  await cutPowerAfter(() => service.switchBranch(11, 1))
  const read = vi.spyOn(IDBObjectStore.prototype, 'getAll')
  // One read fails and the later ones work again. The user of this load is not checked; what
  // counts is that it leaves nothing behind that misleads the next one.
  read.mockImplementationOnce(() => {
    throw new Error('The disk fails')
  })
  await inWindow(window).getUser()
  // For a second and a half the settings do not answer. The load after this must still arrive at
  // 11 and not settle for the 10 in the restored window.
  await keepBusy(IDB_NAMES.settings, 1_500)
  expect((await inWindow(window).getUser())?.branch_id).toBe(11)
})

// The last column says whether the person stays signed in. Of these four answers the 401 alone
// ends the session.
test.each<[string, Reply, boolean]>([
  ['401', { status: 401 }, false],
  ['403', { status: 403, body: { detail: 'No' } }, true],
  ['503', { status: 503 }, true],
  ['no network', 'no network', true],
])('a server that answers %s to the check of the session', async (_name, reply, staysSignedIn) => {
  await signedIn()
  server.routes['auth/me'] = () => reply
  const session = createSession(nextPage())
  stops.push(session.stop)
  const seen: boolean[] = []
  // Records each state from the start, so the first entry shows that the stored session was
  // accepted before a 401 could end it.
  stops.push(session.store.subscribe(state => seen.push(state.isAuthenticated)))
  session.start()
  await vi.waitFor(() => expect(server.requests).toContain('auth/me'))
  // No event tells that an answer has changed nothing, so the test gives it a moment before it
  // reads the final state.
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(seen[0]).toBe(true)
  expect(session.store.getState().isAuthenticated).toBe(staysSignedIn)
  expect(await nextPage().isAuthenticated()).toBe(staysSignedIn)
})

test('answers that arrive after the sign-out bring nothing back', async () => {
  const { service } = await signedIn()
  const answers: ((reply: Reply) => void)[] = []
  // Each request leaves its resolver in answers, and the test decides when the server replies.
  const late = () => new Promise<Reply>(resolve => answers.push(resolve))
  server.routes = { 'auth/me': late, 'auth/switch-branch': late }
  const user = service.getCurrentUser().catch(() => 'ended')
  // Waiting for one entry and then for two fixes the order: index 0 belongs to the user, index 1
  // to the branch switch.
  await expect.poll(() => answers).toHaveLength(1)
  const branch = service.switchBranch(11, 1).catch(() => 'ended')
  await expect.poll(() => answers).toHaveLength(2)
  await service.logout()
  // Both replies are successes with complete data. Taken as they are, they would set a user again
  // after the sign-out, so both calls have to reject.
  answers[0]?.({ body: person() })
  answers[1]?.({ body: { access_token: newToken(), user: person({ branch_id: 11 }) } })
  expect(await Promise.all([user, branch])).toEqual(['ended', 'ended'])
  expect(service.user).toBeNull()
  expect(await nextPage().isAuthenticated()).toBe(false)
})

test('a sign-out while the answer is being stored holds', async () => {
  const { service } = await signedIn()
  server.routes['auth/me'] = () => ({ body: person({ full_name: 'Nimali' }) })
  // The sign-out begins inside the first write to storage, and so in the middle of storing the
  // answer. The mock takes the place of that one write; later ones go through.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementationOnce(() => void service.logout())
  await expect(service.getCurrentUser()).rejects.toThrow('Not authenticated')
})

test('over typed work the same person signs in again, in its branch, and nothing there begins anew', async () => {
  // Branch 11 differs from the usual 10, so the test can tell whose branch the new sign-in goes
  // to.
  const user = person({ branch_id: 11 })
  const { service } = await signedIn(user)
  server.routes['auth/me'] = () => ({ body: user })
  const session = createSession(service)
  session.start()
  stops.push(session.stop)
  await vi.waitFor(() => expect(session.store.getState().user).toEqual(user))
  // Unsaved text on the screen is what turns the coming sign-out into a held session: the store
  // keeps the user and sets isHeld, while the service has none.
  function TypedAddress() {
    useUnsavedWork('12 Galle Road')
    return null
  }
  show(createElement(TypedAddress))
  await vi.waitFor(() => expect(hasUnsavedWork()).toBe(true))

  // Another window has worked in a second branch, and signs out.
  await nextPage().signIn({ token: newToken(), user: person() })
  await service.logout()
  expect(session.store.getState()).toMatchObject({ user, isHeld: true })
  expect(service.user).toBeNull()

  // scopeChanged must stay silent here, since the person and the branch are the same as before and
  // the typed work is to remain.
  const beganAnew = vi.fn()
  stops.push(onAppEvent('scopeChanged', beganAnew))
  const asked = vi.fn(() => ({ body: { access_token: newToken(), user } }))
  server.routes['auth/login'] = asked
  // The last sign-in on this device was for branch 10. The request has to name the 11 of the given
  // user, so that the work goes on where it was typed.
  await session.signInAgain(user, 'secret')
  expect(asked).toHaveBeenCalledWith(
    expect.objectContaining({ body: expect.objectContaining({ username: 'nimali', branch_id: '11' }) }),
  )
  expect(session.store.getState()).toMatchObject({ user, isHeld: false })
  expect(beganAnew).not.toHaveBeenCalled()

  // Whoever has no password signs in in another window; a colleague, or another branch, does not open this one.
  await service.logout()
  // Each of the two differs in one point: the first is another person in branch 11, the second the
  // same person in branch 10. Neither may release the held screens.
  for (const other of [person({ ...user, id: 8 }), person()]) await signInElsewhere(other)
  expect([session.store.getState().isHeld, service.user]).toEqual([true, null])
  await signInElsewhere(user)
  await vi.waitFor(() => expect(session.store.getState()).toMatchObject({ user, isHeld: false }))
  expect(service.user).toEqual(user)
})

test('an old token is renewed at the start, and the answer does not undo a later branch switch', async () => {
  // The token is dated 31 days back, which is 31 × 86,400 = 2,678,400 seconds; the division turns
  // milliseconds into seconds.
  const old = newToken(Math.floor(Date.now() / 1000) - 31 * 86_400)
  await nextPage().signIn({ token: old, user: person() })
  const renewed = newToken()
  // Any token but the old one gets 'wrong' back, so the test also shows that the stored token is
  // the one sent for renewal.
  server.routes['auth/refresh'] = ({ token }) => ({
    body: { access_token: token === old ? renewed : 'wrong' },
  })
  const service = nextPage()
  await vi.waitFor(async () => expect(await service.getToken()).toBe(renewed))
  expect(await service.getUser()).toEqual(person())

  await nextPage().signIn({ token: old, user: person() })
  let answer: (reply: Reply) => void = () => undefined
  // This renewal hangs until the test calls answer.
  server.routes['auth/refresh'] = () => new Promise(resolve => (answer = resolve))
  const switched = newToken()
  server.routes['auth/switch-branch'] = () => ({
    body: { access_token: switched, user: person({ branch_id: 11 }) },
  })
  const other = nextPage()
  // One renewal came from the first half of the test and one from this page, so the second is
  // under way when the branch is switched.
  await vi.waitFor(() => expect(server.count('auth/refresh')).toBe(2))
  await other.switchBranch(11, 1)
  // The late answer carries a token from before the switch. Stored now, it would replace the one
  // for branch 11.
  answer({ body: { access_token: newToken() } })
  await new Promise(resolve => setTimeout(resolve, 20))
  expect(await other.getToken()).toBe(switched)
})

test('a branch chosen offline holds at once and is confirmed once before anything else is sent', async () => {
  const { service, token } = await signedIn()
  server.isOnline = false
  await service.switchBranch(11, 1)
  expect(service.user?.branch_id).toBe(11)
  // Without the server there is no new token, so the old one stays in use although the user
  // already stands in branch 11.
  expect(await service.getToken()).toBe(token)

  const afterRestart = nextPage()
  const announced: unknown[] = []
  stops.push(onAppEvent('userBranchChanged', detail => announced.push(detail?.branchId)))
  server.isOnline = true
  const confirmed = newToken()
  server.routes['auth/switch-branch'] = ({ body }) => ({
    body: { access_token: confirmed, user: person({ branch_id: Number(body.branch_id) }) },
  })
  // Two callers ask at the same moment. They have to share one confirmation, hence the single
  // request and the single announcement below.
  expect(await Promise.all([afterRestart.getToken(), afterRestart.getToken()])).toEqual([
    confirmed,
    confirmed,
  ])
  expect(server.count('auth/switch-branch')).toBe(1)
  expect(announced).toEqual([11])
  // Once confirmed, the switch must no longer be waiting, or it would be sent again.
  expect(await getMeta('pending_branch_switch')).toBeNull()
})

test('offline nobody enters a branch that is closed to him, nor the business of a colleague', async () => {
  const member = (user_id: number, business_id: number) =>
    toRow('business_users', {
      id: user_id,
      user_id,
      business_id,
      branch_id: business_id * 10,
      role: 'cashier',
    })
  // This is what the device knows while offline: user 7 belongs to business 1 with branch 10, and
  // user 8 to business 2 with branch 20.
  await bulkUpsert('tables', [member(7, 1), member(8, 2)])
  const { service } = await signedIn(person({ role: 'cashier' }))
  server.isOnline = false
  // Branch 11 lies in the person's own business but is not the one in his row. Branch 20 is known
  // from the row of a colleague. Of business 3 there is no row, so the device cannot decide and
  // asks for a connection.
  for (const [branch, business, reason] of [
    [11, 1, 'You do not have access'],
    [20, 2, 'You do not have access'],
    [30, 3, 'Connect to the internet once'],
  ] as const)
    await expect(service.switchBranch(branch, business)).rejects.toThrow(reason)
  // A refusal must leave neither a changed user nor a switch that is sent later.
  expect(service.user?.branch_id).toBe(10)
  expect(await getMeta('pending_branch_switch')).toBeFalsy()
  // beforeEach does not empty this store, so the rows would remain for later tests.
  await clearStore('tables')
})

test.each<[string, Reply, boolean]>([
  ['refuses', { status: 403, body: { detail: 'You do not have access to this branch.' } }, true],
  ['no longer knows the session', { status: 401 }, false],
])('a branch was chosen offline and the server %s: the person learns it', async (_, reply, staysSignedIn) => {
  const { service } = await signedIn()
  server.isOnline = false
  await service.switchBranch(11, 1)
  server.isOnline = true
  server.routes['auth/switch-branch'] = () => reply
  const told: unknown[] = []
  stops.push(onAppEvent('appToast', ({ message }) => told.push(message)))
  // Asking for the token sends the waiting switch. The second round shows that a refusal is told
  // once and not at each request.
  for (const _ of [1, 2]) await service.getToken().catch(() => {})
  // After a refusal the person goes on and reads one message. After a 401 the session is over and
  // no toast appears.
  expect(told).toHaveLength(staysSignedIn ? 1 : 0)
  expect(await service.isAuthenticated()).toBe(staysSignedIn)
})

test('whoever has lost his branch goes on in the one that the server names, and is told', async () => {
  const { service } = await signedIn(person({ branch_id: 11, branch_name: 'Galle' }))
  server.routes['auth/switch-branch'] = () => ({ status: 403, body: { detail: 'No access.' } })
  server.routes['auth/me'] = () => ({ body: person({ branch_name: 'Kandy' }) })
  // Both events go into one list, so their order is checked too: first the branch changes, then
  // the person is told.
  const heard: unknown[] = []
  stops.push(onAppEvent('userBranchChanged', detail => heard.push(detail?.branchId)))
  stops.push(onAppEvent('appToast', ({ message }) => heard.push(message)))
  // The server refuses 11, so the branch has to come from auth/me, which names 10. The message
  // joins the old name, Galle, with the new one, Kandy.
  await service.settleBranch(11, 1)
  expect(heard).toEqual([10, 'Galle is no longer open to you. You go on in Kandy.'])
  expect(service.user?.branch_id).toBe(10)
})

test('a window whose session has ended leaves the newer one of another window alone', async () => {
  const { service } = await signedIn()
  // The same person signs in beside the first window and gets another token. The 401 concerns the
  // first window; if that one cleared the shared copy, it would sign the second out as well.
  const { token } = await signedIn()
  server.routes['auth/me'] = () => ({ status: 401 })
  await expect(service.getCurrentUser()).rejects.toThrow('401')
  expect(await service.isAuthenticated()).toBe(false)
  expect(await nextPage().getToken()).toBe(token)
})

test('whoever signs in for another business ends the other windows, and a colleague does not', async () => {
  const { service } = await signedIn()
  const session = createSession(service)
  session.start()
  stops.push(session.stop)
  // Another person of the same business: this window keeps its own user.
  await signInElsewhere(person({ id: 8 }))
  await service.isAuthenticated()
  expect(service.user).toEqual(person())
  // Another business ends the session here. The window that ends must not take the new sign-in
  // with it, which the last line checks.
  await signInElsewhere(person({ id: 9, business_id: 2, branch_id: 20 }))
  await vi.waitFor(() => expect(session.store.getState().isAuthenticated).toBe(false))
  expect((await nextPage().getUser())?.id).toBe(9)
})

test('a window keeps its branch through a reload, and the next sign-in asks for the one that was left last', async () => {
  const { token } = await signedIn()
  const ofWindow = { ...sessionStorage }
  // A second window goes to another branch.
  const other = await signedIn(person({ branch_id: 11 }))
  // Back in the first window: its own store has to win with branch 10, although the newest sign-in
  // on the device is for 11.
  Object.assign(sessionStorage, ofWindow)
  const reloaded = nextPage()
  expect([await reloaded.getToken(), reloaded.user?.branch_id]).toEqual([token, 10])

  // The second window signs out last, so 11 is the branch that the next sign-in should ask for.
  await other.service.logout()
  expect(await nextPage().isAuthenticated()).toBe(false)
  let asked: FormData | undefined
  // Stands in for the network to catch the form as it leaves. Form fields are text, hence '1' and
  // '11' below.
  vi.spyOn(window, 'fetch').mockImplementation(async (_, init) => {
    asked = init?.body as FormData // as `login` has sent it
    return new Response(JSON.stringify({ access_token: newToken(), user: person() }))
  })
  await nextPage().login('nimali', 'secret')
  expect([asked?.get('business_id'), asked?.get('branch_id')]).toEqual(['1', '11'])
})

test('a window goes on for its own person after a colleague has signed in beside it, until somebody signs out', async () => {
  const { token } = await signedIn()
  const ofWindow = { ...sessionStorage }
  const colleague = await signedIn(person({ id: 8 }))
  // The first window loads again while the newest sign-in on the device is that of user 8. It has
  // to find its own token and person.
  Object.assign(sessionStorage, ofWindow)
  const reloaded = nextPage()
  expect([await reloaded.getToken(), reloaded.user]).toEqual([token, person()])

  // A sign-out in one window ends the older session of the other too. A new sign-in follows, and
  // the restored window must join user 8 and not revive its former person.
  await colleague.service.logout()
  await signedIn(person({ id: 8 }))
  // A closed window that the browser brings back.
  Object.assign(sessionStorage, ofWindow)
  expect((await nextPage().getUser())?.id).toBe(8)
})

test('the device goes on in the branch of the window that was used last', async () => {
  const { service } = await signedIn()
  const till = createSession(service)
  till.start()
  stops.push(till.stop)
  // Somebody looks into another branch in a second window, closes it and goes on at the till.
  await signedIn(person({ branch_id: 11 }))
  // The focus tells the session that the till is in use again. It then has to write its branch 10
  // over the 11 that the second window left in the database.
  dispatchEvent(new Event('focus'))
  await vi.waitFor(async () => expect((await readDatabaseCopy())?.user?.branch_id).toBe(10))
  // An empty store stands for a new window, which has no branch of its own and takes that of the
  // device.
  sessionStorage.clear()
  expect((await nextPage().getUser())?.branch_id).toBe(10)
})

// In the first case the server reports success, but its user still stands in 10 while 11 was asked
// for, so the switch counts as not confirmed. The last reply has no detail, so the general
// sentence appears.
test.each<[string, Reply, string]>([
  [
    'another branch',
    { body: { access_token: 'x', user: person() } },
    'The server did not confirm the selected business and branch',
  ],
  [
    'a reason',
    { status: 403, body: { detail: 'You cannot enter this branch.' } },
    'You cannot enter this branch.',
  ],
  ['nothing to read', { status: 500 }, 'Could not switch branch. Please try again.'],
])('a switch answered with %s changes nothing', async (_name, reply, message) => {
  const { service, token } = await signedIn()
  server.routes['auth/switch-branch'] = () => reply
  await expect(service.switchBranch(11, 1)).rejects.toThrow(message)
  // User and token must both be the old ones, as they belong together.
  expect(service.user).toEqual(person())
  expect(await service.getToken()).toBe(token)
})

test('the next user neither loses unsent work nor inherits a branch switch', async () => {
  const { service } = await signedIn()
  server.isOnline = false
  // Leaves a switch of the first person waiting, which the next one must not send in his own name.
  await service.switchBranch(11, 1)
  const sale = {
    entity: 'sale',
    action: 'create',
    local_id: 'bill-1',
    data: { branch_id: 11 },
    status: 'pending',
  }
  const at = new Date().toISOString()
  // The sale is written straight into the outbox, as one that was made offline and not sent before
  // the sign-out.
  await writeTogether(['outbox'], tx => tx.put('outbox', { ...sale, created_at: at, updated_at: at }))
  await service.logout()

  server.isOnline = true
  const token = newToken()
  server.routes['auth/login'] = () => ({
    body: { access_token: token, user: person({ id: 8, username: 'ruwan' }) },
  })
  const next = nextPage()
  await next.login('ruwan', 'secret')
  expect(await next.getToken()).toBe(token)
  // Had the waiting switch survived, the getToken above would have sent it. A list with nothing
  // but the login shows that it is gone.
  expect(server.requests).toEqual(['auth/login'])
  // Reads the rows through a connection of its own and closes it, so that it does not block a
  // later upgrade or deletion of the database.
  const stored = await new Promise<unknown[]>(resolve => {
    indexedDB.open(IDB_NAMES.offline).onsuccess = event => {
      const database = (event.target as IDBOpenDBRequest).result
      const all = database.transaction('outbox').objectStore('outbox').getAll()
      all.onsuccess = () => {
        database.close()
        resolve(all.result)
      }
    }
  })
  // The sale is looked for among the rows and not compared with the whole list, since beforeEach
  // leaves the outbox as it is.
  expect(stored).toContainEqual(expect.objectContaining(sale))
})
