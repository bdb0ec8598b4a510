/*
 * Drives the realtime connection from the server's end: a fake socket class records each
 * connection that the device opens, and the tests accept, speak on and end these lines by hand.
 * Before each test a person signs in and realtime starts against the fake; afterwards it is
 * stopped and the globals are restored. Reconnects are told by the number of lines opened so far,
 * which is why ended lines stay in the list.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { authService } from '../../auth/authService'
import { fakeServer, newToken, person } from '../../auth/testing'
import { onAppEvent } from '../../foundation/events'
import { listOutbox, updateOutboxStatus } from '../../storage/outbox/outbox'
import { addOutboxChange } from '../../storage/outbox/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { startRealtime, webSocketService } from './webSocketService'

type Message = Record<string, unknown>

/** The server's end of each connection that the device has opened. */
class Line {
  /**
   * The class takes the place of the global WebSocket, so it carries the browser's own numbers for
   * the states; 3, set at the end of a line, is closed.
   */
  static readonly OPEN = 1
  static readonly CONNECTING = 0
  static all: Line[] = []
  readyState = 0
  readonly heard: Message[] = []
  onopen = () => {}
  onmessage = (_event: { data: string }) => {}
  onclose = (_event: { code: number }) => {}

  constructor(readonly address: string) {
    Line.all.push(this)
  }
  accept() {
    this.readyState = 1
    this.onopen()
  }
  say(message: Message) {
    this.onmessage({ data: JSON.stringify(message) })
  }
  end(code: number) {
    this.readyState = 3
    this.onclose({ code })
  }
  send(text: string) {
    this.heard.push(JSON.parse(text))
  }
  /**
   * Unlike a browser, this reports the close at once, before the call returns.
   */
  close() {
    this.end(1000)
  }
}

let stop = () => {}

/**
 * Counts all lines since the test began, ended ones included. The length must match exactly, so
 * one connection too many fails as well.
 */
async function nextLine(count: number): Promise<Line> {
  await vi.waitFor(() => expect(Line.all).toHaveLength(count))
  return Line.all[count - 1] as Line
}

beforeEach(async () => {
  await withoutOfflineDB()
  localStorage.clear()
  // The id must be stored before realtime starts: heartbeats report it, and a revoked session is
  // compared with it.
  localStorage.setItem('tavro_pos_device_id', 'till-1')
  Line.all = []
  vi.stubGlobal('WebSocket', Line)
  await authService.signIn({ token: newToken(), user: person() })
  stop = startRealtime()
})
afterEach(() => {
  stop()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('after a switch of the branch the device is connected there at once', async () => {
  const former = await nextLine(1)
  former.accept()
  const body = { access_token: newToken(), user: person({ branch_id: 11 }) }
  fakeServer().routes['auth/switch-branch'] = () => ({ body })
  await authService.switchBranch(11, 1)
  expect((await nextLine(2)).address).toContain('branch_id=11')
})

test('the device reports itself, and comes back after a break with the token of that time', async () => {
  const first = await nextLine(1)
  first.accept()
  await vi.waitFor(() =>
    expect(first.heard).toMatchObject([
      { type: 'heartbeat', client_device_id: 'till-1', business_id: 1, branch_id: 10, outbox_pending: 0 },
    ]),
  )
  const token = newToken()
  await authService.signIn({ token, user: person() })
  // The fake clock has to be in place before the line ends, or the wait before the reconnect would
  // run on the real one.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  first.end(1006)
  expect(webSocketService.getStatus()).toEqual({ connected: false, connecting: false })
  vi.advanceTimersByTime(3_000)
  vi.useRealTimers()
  const second = await nextLine(2)
  expect(new URL(second.address).searchParams.get('token')).toBe(token)
  second.accept()
  expect(webSocketService.getStatus().connected).toBe(true)
  stop()
  expect(webSocketService.getStatus().connected).toBe(false)
})

test('a line that has gone silent is replaced, or it would swallow every bill meant for the display', async () => {
  const silent = await nextLine(1)
  // With this, no close event ever arrives, so the device has to give up the line by itself.
  silent.close = () => {} // The browser waits minutes for an answer to this, too.
  // Timers set before this point are real ones; the option lets the faked clearTimeout clear those
  // too.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldClearNativeTimers: true })
  silent.accept()
  vi.advanceTimersByTime(40_000)
  silent.say({ type: 'heartbeat_ack' })
  vi.advanceTimersByTime(40_000)
  // By now 80 seconds have passed since the line opened, but only 40 since the acknowledgement,
  // which has started the wait anew. Ten more make 50 seconds of silence, and the line is given
  // up.
  expect(webSocketService.getStatus().connected).toBe(true)
  vi.advanceTimersByTime(10_000)
  expect(webSocketService.getStatus().connected).toBe(false)
  vi.useRealTimers()
  await nextLine(2)
})

test('a session is ended on the device that is meant', async () => {
  const revoked = vi.fn()
  const stopListening = onAppEvent('tavro-session-revoked', revoked)
  const line = await nextLine(1)
  line.accept()
  line.say({ type: 'session_revoked', target_device_id: 'till-2' })
  expect(revoked).not.toHaveBeenCalled()
  line.say({ type: 'session_revoked', target_device_id: 'till-1' })
  expect(revoked).toHaveBeenCalledOnce()
  expect(line.readyState).toBe(3)
  stopListening()
})

test('a session that the server has ended, as after a new password, signs out without the notice of a block', async () => {
  const revoked = vi.fn()
  const stopListening = onAppEvent('tavro-session-revoked', revoked)
  // Replaced only after the sign-in of the setup, so that just the question about the present
  // token gets the "no".
  vi.stubGlobal('fetch', async () => Response.json({ success: false }, { status: 401 }))
  const line = await nextLine(1)
  line.accept()
  line.say({ type: 'error', code: 'SESSION_ENDED' })
  await expect.poll(() => authService.isAuthenticated()).toBe(false)
  expect(revoked).not.toHaveBeenCalled()
  stopListening()
})

test('a server that switches this off is left alone until the next start', async () => {
  const line = await nextLine(1)
  line.accept()
  line.say({ type: 'error', code: 'WS_DISABLED' })
  webSocketService.ensureConnected()
  // That nothing happens cannot be waited for, so an unwanted second connection gets a moment to
  // show itself.
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(Line.all).toHaveLength(1)
})

test('support cancels the change that it means, and nothing with the same id', async () => {
  const { handleMessage } = await import('./messages')
  const change = (entity: string) => addOutboxChange({ entity, action: 'update', entity_id: 42, data: {} })
  const failed = await change('customers')
  await updateOutboxStatus([failed], 'error')
  await change('products')
  // Resolves when the heartbeat is asked for, which comes after the action has ended, so the
  // outbox can be checked right away. An action that fails never resolves this, and the test times
  // out.
  const act = (message: Message) =>
    new Promise<void>(resolve =>
      handleMessage(
        { type: 'admin_outbox_action', ...message },
        { disconnect() {}, sendHeartbeat: async () => resolve() },
      ),
    )
  // An id without its entity names nothing for certain, so both changes stay: one failed, one
  // still waiting.
  await act({ action: 'cancel', entity_id: 42 })
  expect([...(await listOutbox()), ...(await listOutbox('error'))]).toHaveLength(2)
  // The singular finds the entry stored as "customers", since both names are resolved to a kind
  // before they are compared. The product with the same id 42 stays.
  await act({ action: 'cancel', entity: 'customer', entity_id: 42 })
  expect(await listOutbox('error')).toEqual([])
  expect(await listOutbox()).toHaveLength(1)
  await act({ action: 'cancel_all' })
  expect(await listOutbox()).toEqual([])
})
