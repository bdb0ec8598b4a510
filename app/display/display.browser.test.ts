/*
 * Checks the customer display in a real browser, from the cart messages that reach it down to what
 * it keeps in local storage. The cart tests drive a show through `newShow`, and a second show made
 * in the same test plays the part of a display that was reloaded. The others cover the token of a
 * link, the status of the socket and the saving of preferences, with the socket and the server
 * replaced by fakes.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { normalizeDisplayPrefs } from '../../common/display/prefs'
import { storeDisplayToken, tokenOfLink } from './pairing/token'
import { createPrefsEditor } from './settings/createPrefsEditor'
import { createShow } from './stream/createShow'
import { connectDisplaySocket } from './stream/displaySocket'

// Shows, tokens and preferences outlive a test in local storage, so without this one test would
// start from the bill or pairing of another.
beforeEach(() => localStorage.clear())

function newShow() {
  const show = createShow({ isLight: true })
  onTestFinished(show.stop)
  return {
    receive: (cart: object) => show.receive({ type: 'cart', ...cart }),
    celebration: () => show.store.getState().celebration,
  }
}

const open = { items: [{ name: 'Soap' }], total: 100, bill_id: 'first', customer_name: 'Nimal' }
const paid = { ...open, completed: true }

// The last column tells whether the celebration outlasts the next message. An empty cart under the
// paid bill's own id, or under no id, leaves it; a cart or an empty one under another id ends it.
test.each([
  ['its own empty cart', { bill_id: 'first' }, true],
  ['a till that has started again', {}, true],
  ['itself, told again', paid, true],
  ['a repeated delivery', { ...open, delivery_id: 'seen' }, true],
  ['the next item', { ...open, bill_id: 'second' }, false],
  ['the end of a bill that the display has missed', { bill_id: 'second' }, false],
])('a paid bill and %s', (_what, next, stays) => {
  const show = newShow()
  show.receive({ ...open, delivery_id: 'seen' })
  show.receive(paid)
  const before = show.celebration()
  show.receive(next)
  // `toBe` wants the very same object: an equal but new one would mean that the celebration had
  // begun again.
  expect(show.celebration()).toBe(stays ? before : null)
  // A fresh show must agree with the running one, so a celebration that has ended must be gone
  // from storage, too.
  expect(newShow().celebration()?.bill).toEqual(stays ? before?.bill : undefined)
})

test('a customer without a name is not thanked by the name of the one before', () => {
  const show = newShow()
  show.receive(paid)
  show.receive({ ...paid, bill_id: 'second', customer_name: undefined })
  expect(show.celebration()?.bill).toMatchObject({ bill_id: 'second', customer_name: null })
})

test('a paid bill comes back under its own pairing only', () => {
  storeDisplayToken('first')
  newShow().receive(paid)
  // Storing the token already in use keeps the sale; only a different one makes
  // `storeDisplayToken` forget it.
  storeDisplayToken('first')
  expect(newShow().celebration()).not.toBeNull()
  storeDisplayToken('second')
  expect(newShow().celebration()).toBeNull()
})

test('the bookmark of a paired display leaves it paired, an older one too', () => {
  const first = tokenOfLink('?token=new') ?? ''
  for (const token of [first, 'old']) {
    storeDisplayToken(token)
    // The part before the dot is the code of the link. For `old`, which has no dot, that is the
    // whole token, and both must give back what is stored.
    expect(tokenOfLink(`?token=${token.split('.')[0]}`)).toBe(token)
  }
  expect(tokenOfLink('?token=another')).toMatch(/^another\../)
})

test('a display says that it is behind when its network is there and the server is not', () => {
  vi.useFakeTimers()
  vi.stubGlobal(
    'WebSocket',
    class {
      onclose = () => {}
      close() {}
      constructor() {
        // The close waits for a timer, so that the socket code can put its own `onclose` in place
        // first. This socket never opens, so each attempt fails.
        setTimeout(() => this.onclose())
      }
    },
  )
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  const said: string[] = []
  onTestFinished(
    connectDisplaySocket('token', { onStatus: status => said.push(status), onMessage: () => {} }),
  )
  // The first 20 seconds may pass without a word of it; after 40 the last two reports must both be
  // `offline`.
  vi.advanceTimersByTime(20_000)
  expect(said).not.toContain('offline')
  vi.advanceTimersByTime(20_000)
  expect(said.slice(-2)).toEqual(['offline', 'offline'])
})

test('a slider moved before the settings were loaded does not cost the business its greetings', async () => {
  const prefs = normalizeDisplayPrefs({ greetings: [{ id: 'custom_1', text: 'Ayubowan' }] })
  const saved: unknown[] = []
  // A sign-in page answers with status 200 but no JSON, so a good status alone must not count as
  // loaded settings.
  let answer = '<html>Sign in to this Wi-Fi'
  const server = vi.spyOn(window, 'fetch').mockImplementation(async (_address, request) => {
    if (request?.method === 'PUT') saved.push(JSON.parse(String(request.body)))
    return new Response(answer)
  })
  onTestFinished(() => server.mockRestore())
  const { patchPrefs, sync, store } = createPrefsEditor()

  patchPrefs({ gap: 40 })
  await sync()
  expect(saved).toEqual([])
  expect(store.getState().syncError).not.toBe('')
  // Not none: whoever reads so uploads his videos a second time.
  expect(store.getState().media).toBeNull()

  answer = JSON.stringify({ prefs, media: [] })
  await sync()
  // Just one upload, made of the loaded preferences with the early change on top: the greeting is
  // still there and `gap` is 40.
  expect(saved).toEqual([{ prefs: { ...prefs, gap: 40 } }])
  expect(store.getState()).toMatchObject({ changes: [], syncError: '' })
})
