/*
 * Checks how the point-of-sale settings of a branch travel between a fake server and the local
 * storage of the device. The user, the token and the server's reply are variables that the tests
 * swap midway, to play signing out, changing the branch or losing the network. Expectations look
 * at three places: what was sent, what is stored on the device, and what `getGeneralSettings`
 * gives to the current user.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { authService } from '../auth/authService'
import { fakeServer, person } from '../auth/testing'
import { emitAppEvent } from '../foundation/events'
import { getGeneralSettings, readStoredSettings } from '../foundation/generalSettings'
import {
  fetchPosPageSettings,
  followPosPageSettings,
  getSaleReceiptMethod,
  updatePosPageSettings,
} from './posPageSettings'

const PATH = 'general-settings/pos-page'
const shop = { business_id: 1, branch_id: 2 }
const home = person({ id: 7, ...shop })
let user: typeof home
let server: ReturnType<typeof fakeServer>
let token: string | null

beforeEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
  server = fakeServer()
  token = 'token'
  user = home
  // The mocks read the variables at each call, so assigning `user` or `token` later in a test
  // takes effect at once.
  vi.spyOn(authService, 'user', 'get').mockImplementation(() => user)
  vi.spyOn(authService, 'getUser').mockImplementation(async () => user)
  vi.spyOn(authService, 'getToken').mockImplementation(async () => token)
})

const answer = (pos_page: object, scope: object = shop) => ({ body: { pos_page, ...scope } })

test('the settings of the branch are kept on the device, and those of another one never', async () => {
  server.routes[PATH] = () => answer({ skip_cash_registry: 'yes', sale_receipt_method: 'whatsapp' })
  expect(await fetchPosPageSettings()).toMatchObject({ skipCashRegistry: true })
  expect([getGeneralSettings().skipCashRegistry, getSaleReceiptMethod(user)]).toEqual([true, 'whatsapp'])
  // The receipt method is kept for each person, so a colleague in the same branch still gets the
  // default.
  expect(getSaleReceiptMethod(person({ id: 8, ...shop }))).toBe('print')

  // None of these may change the copy: an answer for branch 3, one that names no branch, a server
  // error and a lost connection.
  for (const reply of [
    answer({}, { business_id: 1, branch_id: 3 }),
    answer({}, {}),
    { status: 500 },
    'no network' as const,
  ]) {
    server.routes[PATH] = () => reply
    expect(await fetchPosPageSettings()).toMatchObject({ skipCashRegistry: true })
  }
})

test('a change is sent alone, and a refused one is taken back', async () => {
  const sent: object[] = []
  server.routes[PATH] = ({ body }) => {
    sent.push(body)
    return answer({ save_discount_locally: true })
  }
  await updatePosPageSettings({ saveDiscountLocally: true })
  // Only the changed key is in the body, so that other settings of the branch are not overwritten
  // by this device's copy.
  expect(sent).toEqual([{ save_discount_locally: true }])

  server.routes[PATH] = () => ({ status: 403, body: { detail: 'Ask the owner.' } })
  await expect(updatePosPageSettings({ saveDiscountLocally: false })).rejects.toThrow('Ask the owner.')
  // The false was stored before the server was asked, so true here shows that the refusal put it
  // back.
  expect(getGeneralSettings().saveDiscountLocally).toBe(true)
})

test('an answer from before a change undoes nothing, and what was changed signed out is sent later', async () => {
  let reply = (_: ReturnType<typeof answer>) => {}
  // Holds the answer back until the test calls `reply`, so that a change can be made in between.
  server.routes[PATH] = () => new Promise(resolve => (reply = resolve))
  const old = fetchPosPageSettings()
  // The request must be on its way before the change. Otherwise the fetch would not be older than
  // it, and the test would prove nothing.
  await vi.waitFor(() => expect(server.count(PATH)).toBe(1))
  // Without a token the change is kept on the device as unsent, and it still counts as a change
  // that makes the waiting answer out of date.
  token = null
  await updatePosPageSettings({ recheckCompletedBill: true })
  reply(answer({ recheck_completed_bill: false }))
  expect(await old).toMatchObject({ recheckCompletedBill: true })

  token = 'token'
  const sent: object[] = []
  server.routes[PATH] = ({ body }) => {
    sent.push(body)
    return answer({ recheck_completed_bill: true })
  }
  await fetchPosPageSettings()
  await fetchPosPageSettings()
  // The first fetch delivers the waiting change. Its success clears the list, so the second one
  // only asks.
  expect(sent).toEqual([{ recheck_completed_bill: true }, {}])
})

test('what somebody changed signed out without the right to it gives way to the settings of the branch', async () => {
  token = null
  await updatePosPageSettings({ skipCashRegistry: true })
  token = 'token'
  const sent: object[] = []
  server.routes[PATH] = ({ body }) => {
    sent.push(body)
    // Refuses the first request only; the same fetch then asks again without the change.
    return sent.length === 1 ? { status: 403, body: { detail: 'Ask the owner.' } } : answer({})
  }
  expect(await fetchPosPageSettings()).toMatchObject({ skipCashRegistry: false })
  await fetchPosPageSettings()
  // Three requests from two fetches: the refused change, the plain question after it, and the
  // second fetch, which no longer has anything to deliver.
  expect(sent).toEqual([{ skip_cash_registry: true }, {}, {}])
})

test('two windows in two branches each work by the settings of their own', async () => {
  server.routes[PATH] = () => answer({ skip_cash_registry: true })
  const stop = followPosPageSettings()
  // Stops the following even when an expectation fails, so that it does not reach into the next
  // tests.
  onTestFinished(stop)
  await vi.waitFor(() => expect(getGeneralSettings().skipCashRegistry).toBe(true))
  // The other window leaves its settings where this one reads them.
  user = person({ ...home, branch_id: 3 })
  // Makes branch 3 the one whose settings lie among the general ones. Nothing is known of it, so
  // the defaults are put there.
  emitAppEvent('scopeChanged')
  // No event follows this, so the storage still belongs to branch 3 while the user is back in
  // branch 2.
  user = home
  expect(await fetchPosPageSettings()).toMatchObject({ skipCashRegistry: true })
  // The answer for branch 2 was kept beside the settings of branch 3 and did not replace them. The
  // line below still gives true, because this user's own copy is laid over the stored settings.
  expect(readStoredSettings().skipCashRegistry).toBe(false)
  expect(getGeneralSettings().skipCashRegistry).toBe(true)
  // On focus the window takes its branch back, and now the stored settings themselves are those of
  // branch 2.
  window.dispatchEvent(new Event('focus'))
  expect(readStoredSettings().skipCashRegistry).toBe(true)
  expect(getGeneralSettings().skipCashRegistry).toBe(true)
})

test('without a network, a till that changes its branch works by what it knows of that branch', async () => {
  server.routes[PATH] = () => answer({ skip_cash_registry: true })
  const stop = followPosPageSettings()
  onTestFinished(stop)
  // Branch 2 must be known before the network goes, or there would be no copy to return to.
  await vi.waitFor(() => expect(getGeneralSettings().skipCashRegistry).toBe(true))
  server.routes[PATH] = () => 'no network'
  const changeTo = (branch_id: number) => {
    user = person({ ...home, branch_id })
    emitAppEvent('scopeChanged')
    return getGeneralSettings().skipCashRegistry
  }
  // Branch 3 was never fetched and gets the default, false. Leaving branch 2 set its settings
  // aside, so coming back restores true.
  expect([changeTo(3), changeTo(2)]).toEqual([false, true])
})
