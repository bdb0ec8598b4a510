/*
 * Checks that a call to the server ends as a value, whatever the network, the server or the
 * session does. The tests put their own `location` or `fetch` in place of the global one, so
 * nothing is sent.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { callServer, extractApiErrorMessage, getAPIConfig, setTokenSource } from './api'

afterEach(() => {
  vi.unstubAllGlobals()
  // The token source is a variable of the module and would otherwise reach into the next test.
  setTokenSource(() => null)
})

// In the mixed list, `{}` yields no text and is dropped before the join, so it leaves no extra
// space. An empty list joins to an empty text, which gives way to the fallback.
test.each([
  [{ detail: ' Wrong code. ' }, 'Wrong code.'],
  [{ message: 'Too late' }, 'Too late'],
  [
    { detail: [{ msg: 'Name missing.' }, 'Phone missing.', { message: 'Try again.' }, {}] },
    'Name missing. Phone missing. Try again.',
  ],
  [{ detail: [] }, 'Request failed'],
  [{ detail: { code: 5 } }, 'Request failed'],
  ['<html>', 'Request failed'],
  [null, 'Request failed'],
])('the answer %o says "%s"', (answer, text) => {
  expect(extractApiErrorMessage(answer)).toBe(text)
})

test('the sockets lead to the same place as the calls', () => {
  vi.stubGlobal('location', { origin: 'https://shop.lk:8443' })
  expect(getAPIConfig()).toMatchObject({ baseURL: 'https://shop.lk:8443', wsUrl: 'wss://shop.lk:8443' })
})

// An empty body parses to `null` and passes as data, whereas "<html>" parses to `undefined`. With
// status 200 that is "unreadable"; with 502 the status is looked at first, and the fallback
// speaks.
test.each([
  ['JSON', () => Response.json({ id: 7 }), { ok: true, status: 200, data: { id: 7 } }],
  ['nothing', () => new Response(null, { status: 204 }), { ok: true, status: 204, data: null }],
  ['the page of a public Wi-Fi', () => new Response('<html>'), { ok: false, failure: 'unreadable' }],
  [
    'a refusal',
    () => Response.json({ detail: 'No right.' }, { status: 403 }),
    { failure: 'refused', status: 403, message: 'No right.' },
  ],
  [
    'an error page',
    () => new Response('<html>', { status: 502 }),
    { failure: 'refused', message: 'Not saved' },
  ],
])('the server answers with %s', async (_, answer, expected) => {
  vi.stubGlobal('fetch', async () => answer())
  expect(await callServer('/api/x', { body: {}, fallback: 'Not saved' })).toMatchObject(expected)
})

test('a call that gets no answer ends as a value that says why', async () => {
  // Like a real `fetch`, this one rejects when its signal is aborted; otherwise it stays pending
  // for good.
  const silent = (_: string, { signal }: RequestInit) =>
    new Promise((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
  vi.stubGlobal('fetch', silent)
  expect(await callServer('/api/x', { timeoutInMs: 5 })).toMatchObject({
    ok: false,
    failure: 'timeout',
    status: 0,
  })
  const leaving = new AbortController()
  const call = callServer('/api/x', { signal: leaving.signal })
  // The call is still waiting for its token here, so `fetch` is not reached. Handed a signal that
  // is already aborted, `silent` would wait for an event that has passed.
  leaving.abort()
  expect(await call).toMatchObject({ failure: 'aborted' })
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  expect(await callServer('/api/x')).toMatchObject({ failure: 'unreachable' })
})

test('the session gives the token, or its reason for giving none', async () => {
  const send = vi.fn(async (..._: Parameters<typeof fetch>) => Response.json({}))
  vi.stubGlobal('fetch', send)
  const sentToken = () => new Headers(send.mock.lastCall?.[1]?.headers).get('authorization')
  setTokenSource(async () => 'abc')
  await callServer('/api/x')
  expect(sentToken()).toBe('Bearer abc')
  await callServer('/api/x', { token: null })
  expect(sentToken()).toBeNull()

  setTokenSource(() => Promise.reject(new Error('The branch switch is not confirmed yet.')))
  expect(await callServer('/api/x')).toMatchObject({
    failure: 'session',
    message: 'The branch switch is not confirmed yet.',
  })
  // Both sends belong to the calls above; the failing source ended the third before `fetch`.
  expect(send).toHaveBeenCalledTimes(2)
})
