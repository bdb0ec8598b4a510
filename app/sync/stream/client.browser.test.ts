/*
 * Drives the sync client through whole sessions while the test plays the server: a scripted socket
 * takes the place of the global WebSocket, and stored rows are read back through the normal
 * queries. Tests wait for what the device sends, answer with `say`, and poll until the effect
 * shows, since storing goes on after a message is handed over. `followingDevice` takes a device
 * through its first load to position 1, so later batches begin at 2. The constructor adds to
 * `sockets` in the order of opening, which makes `connection(1)` the first reconnect. The client
 * is one shared object and has to be stopped after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { authService } from '../../auth/authService'
import { newToken, person } from '../../auth/testing'
import { onAppEvent } from '../../foundation/events'
import { setUiBusy } from '../../storage/database/busy'
import { writeTogether } from '../../storage/database/writeTogether'
import { getById } from '../../storage/reads/queries'
import { withoutOfflineDB } from '../../storage/testing'
import { areRecordsComing, awaitArrival } from '../service/arrival'
import { syncV3Client } from './client'
import { queueKey } from './streamKeys'
import type { StreamMessage } from './streamSocket'
import { clearForResync, markInitialDone, putPosition } from './streamState'

/** The server's side of one connection. */
class ServerSocket {
  /**
   * The stub replaces the whole global, so without this a comparison with `WebSocket.OPEN` would
   * be one with undefined.
   */
  static readonly OPEN = 1
  /**
   * Follows the numbers of the WebSocket standard: 0 connecting, 1 open, 3 closed. The state 2,
   * closing, is left out.
   */
  readyState = 0
  readonly received: StreamMessage[] = []
  onopen = () => {}
  onclose = () => {}
  onmessage = (_event: { data: string }) => {}

  constructor(readonly address: string) {
    sockets.push(this)
    // Opens in a later task, because handlers can be assigned only after the constructor has
    // returned. Called at once, `onopen` would still be the empty default.
    setTimeout(() => {
      this.readyState = 1
      this.onopen()
    })
  }

  send(text: string): void {
    this.received.push(JSON.parse(text))
  }

  close(): void {
    // A second close must not report the end twice.
    if (this.readyState === 3) return
    this.readyState = 3
    queueMicrotask(() => this.onclose())
  }

  /**
   * Calls the handler synchronously, whatever the ready state. What the client then does
   * asynchronously is not finished on return, so callers have to wait for its effect.
   */
  say(message: object): void {
    this.onmessage({ data: JSON.stringify(message) })
  }

  /**
   * Looks from the first message of this connection on, including those that came before the call.
   * A second message of the same type is therefore not found this way; tests that need the latest
   * one read `received.at(-1)`.
   */
  async heard(type: string): Promise<StreamMessage> {
    return vi.waitFor(() => {
      const message = this.received.find(message => message.type === type)
      if (!message) throw new Error(`The device has not sent ${type}`)
      return message
    }, WAIT)
  }
}

const WAIT = { timeout: 10_000 }
let sockets: ServerSocket[] = []
/**
 * Counts from 0 within one test and waits until that many connections have been opened.
 */
const connection = (index: number) =>
  vi.waitFor(() => {
    const socket = sockets[index]
    if (!socket) throw new Error('The device has not connected')
    return socket
  }, WAIT)

const shop = person({ id: 6, business_id: 1, branch_id: 2 })
const cut = '2026-03-01T10:00:00.000'
const soap = { id: 7, business_id: 1, branch_id: 2, product_name: 'Soap', selling_price: 150, stock: 5 }
const product = () => getById('products', 'product:7')

const rowsOverSocket = { type: 'initial_batch', table: 'products', rows: [soap], epoch: 9, total_rows: 1 }
/**
 * `no` is both the cursor and the last digit of the seconds, so it must stay between 0 and 9:
 * `position(2)` gives 10:00:02.000 with cursor 2.
 */
const position = (no: number) => ({
  phase: 'changes',
  since: cut,
  next_since: `2026-03-01T10:00:0${no}.000`,
  next_cursor_id: no,
})
/**
 * Without a price the batch has no rows and only moves the position on. `batch(2, 160)` sets the
 * soap to 160 and leads to position 2.
 */
const batch = (no: number, selling_price?: number) => ({
  type: 'changes_batch',
  rows: selling_price
    ? [
        {
          entity: 'products',
          entity_id: 7,
          action: 'update',
          timestamp: `2026-03-01T10:00:0${no}.000Z`,
          data: { ...soap, selling_price, updated_at: `2026-03-01T10:00:0${no}.000Z` },
        },
      ]
    : [],
  live: true,
  catchup_sent: 0,
  catchup_total: 0,
  wm: position(no),
})

beforeEach(async () => {
  await withoutOfflineDB()
  // Emptied before anything connects, so that the indexes start at 0 again in each test.
  sockets = []
  vi.stubGlobal('WebSocket', ServerSocket)
  await authService.signIn({ token: newToken(), user: shop })
})
afterEach(() => {
  // Must come before the stub is removed: a client that still waits to reconnect could otherwise
  // open a real WebSocket.
  syncV3Client.stop()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/** A device that has everything and follows the changes. */
async function followingDevice(): Promise<ServerSocket> {
  await syncV3Client.ensureRunning(shop)
  const socket = await connection(0)
  expect(await socket.heard('hello')).toMatchObject({ initial_done: false, branch_id: 2, last_ack_wm: null })
  // Some networks let a socket open and hold back what the server says.
  expect(syncV3Client.isConnected()).toBe(false)
  socket.say({ type: 'session_ready', changes_wm0: cut, features: [] })
  await socket.heard('start_initial')
  const snap_wm = { phase: 'initial', epoch: 9, step: 11 }
  socket.say({ ...rowsOverSocket, snap_wm })
  // The acknowledgement has to repeat the position of the batch unchanged.
  expect(await socket.heard('ack')).toEqual({ type: 'ack', wm: snap_wm })
  socket.say({ type: 'initial_done', epoch: 9, changes_wm0: cut, tables_done: ['products'] })
  // Empty on purpose: the device gets a position of its own, cursor 1, and the soap keeps its
  // price of 150.
  socket.say(batch(1))
  // Returning earlier would let a test compete with the storing of the first rows.
  await vi.waitUntil(() => !syncV3Client.isChangesApplyBusy(), WAIT)
  return socket
}

/**
 * Enough rows for bills to count as still coming, which the 40 of a short catch-up are not.
 */
const manyCustomers = Array.from({ length: 600 }, (_, index) => ({
  entity: 'customers',
  entity_id: index + 1,
  action: 'create',
  data: { id: index + 1, business_id: 1, branch_id: 2, customer_name: 'Perera' },
}))

/** Another window of this device is just storing changes, until it is told to end. */
async function storeInOtherWindow(): Promise<() => void> {
  let release = () => {}
  await new Promise<void>(locked => {
    // The lock is held for as long as the inner promise is pending, and `release` resolves it. The
    // request is not awaited, as it would end only after the release. `release` is set before the
    // outer await goes on, so the caller gets the real function.
    void navigator.locks.request(queueKey(shop), () => {
      locked()
      return new Promise<void>(resolve => {
        release = resolve
      })
    })
  })
  return release
}

test('the first rows, then every change, and after a break what is missing', async () => {
  const socket = await followingDevice()
  expect(await product()).toMatchObject({ product_name: 'Soap', selling_price: 150 })
  socket.say(batch(2, 160))
  await vi.waitFor(async () => expect(await product()).toMatchObject({ selling_price: 160 }), WAIT)
  // The next hello is to name position 2, so the batch has to be finished before the break.
  await vi.waitUntil(() => !syncV3Client.isChangesApplyBusy(), WAIT)

  socket.close()
  const next = await connection(1)
  expect(await next.heard('hello')).toMatchObject({
    initial_done: true,
    since: position(2).next_since,
    next_cursor_id: 2,
  })
})

test('bills are coming from the begin of a long catch-up to its end, also after a reload; a short one is none', async () => {
  const socket = await followingDevice()
  const areComing = () => Promise.all([areRecordsComing('goods'), areRecordsComing('bills')])
  // Answers the hello of the given connection and announces how many changes are to be caught up.
  const begin = async (index: number, catchup_total: number) => {
    const next = await connection(index)
    await next.heard('hello')
    next.say({ type: 'session_ready', catchup_total, features: [] })
    return next
  }
  socket.close()
  const short = await begin(1, 40)
  short.say({ ...batch(2, 160), live: false, catchup_sent: 40, catchup_total: 40 })
  await vi.waitFor(async () => expect(await product()).toMatchObject({ selling_price: 160 }), WAIT)
  expect(await areComing()).toEqual([false, false])

  short.close()
  const cutOff = await begin(2, 600)
  // The announcement of 600 is enough; no row has arrived yet.
  await expect.poll(areComing).toEqual([false, true])
  cutOff.close()
  // A closed connection brings nothing more, so the bills stop counting as coming.
  await expect.poll(areComing).toEqual([false, false])

  const long = await begin(3, 600)
  await expect.poll(areComing).toEqual([false, true])
  // With the lock taken, the 600 customers can be received but not yet applied.
  const release = await storeInOtherWindow()
  long.say({ ...batch(3), rows: manyCustomers, live: false, catchup_sent: 600, catchup_total: 600 })
  await long.heard('changes_received')
  syncV3Client.stop()
  expect(await areComing()).toEqual([false, false])
  await syncV3Client.ensureRunning(shop)
  // This server announces nothing to catch up. That bills are coming again is due to the batch
  // received before the restart, which still waits for the lock.
  const last = await begin(4, 0)
  last.say(batch(4))
  await expect.poll(areComing).toEqual([false, true])
  release()
  await expect.poll(areComing, WAIT).toEqual([false, false])
  // The last of the 600 customers shows that the kept batch was stored to its end.
  expect(await getById('tables', 'customers:600')).not.toBeNull()
})

test('they are coming, too, while others send more at once than this device can store', async () => {
  const socket = await followingDevice()
  const seen: unknown[] = []
  // Notes the answer at each progress event: true while the batches wait, false once they are
  // stored.
  const stop = onAppEvent('syncV3Progress', async () => seen.push(await areRecordsComing('bills')))
  const release = await storeInOtherWindow()
  socket.say(batch(2, 160))
  socket.say({ ...batch(3), rows: manyCustomers })
  // Both batches must have been received before the lock is released, or there would be no backlog
  // to see.
  await vi.waitUntil(() => socket.received.at(-1)?.wm?.next_cursor_id === 3, WAIT)
  release()
  await expect.poll(() => seen, WAIT).toEqual([true, false])
  stop()
})

test('a change that was received is kept when the page is closed before it is applied', async () => {
  const socket = await followingDevice()
  const release = await storeInOtherWindow()
  socket.say(batch(2, 160))
  await vi.waitFor(() => {
    expect(socket.received.at(-1)).toEqual({ type: 'changes_received', wm: position(2) })
  }, WAIT)
  // Stopped before the release, since otherwise the batch would be applied right here and nothing
  // would be left for the restart.
  syncV3Client.stop()
  release()
  expect(await product()).toMatchObject({ selling_price: 150 })

  await syncV3Client.ensureRunning(shop)
  // The device asks from 2 on although the price is still 150: what it has confirmed will not be
  // sent again, so it must keep it itself.
  expect(await (await connection(1)).heard('hello')).toMatchObject({ next_cursor_id: 2 })
  // The new connection is sent no batch, so the 160 can only come from what the device had kept.
  await vi.waitFor(async () => expect(await product()).toMatchObject({ selling_price: 160 }), WAIT)
})

test('a change that cannot be stored is said to be missing, holds up no close, and is tried again', async () => {
  const socket = await followingDevice()
  // The scripted server replies to no probe, so the question whether it is there gets a fixed yes.
  vi.spyOn(syncV3Client, 'answers').mockResolvedValue(true)
  const put = IDBObjectStore.prototype.put
  let failures = 0
  // Fails only for the soap at 160; other writes go through. A plain `function` is needed, as
  // `this` is the store that is written to.
  const broken = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (
    this: IDBObjectStore,
    ...args
  ) {
    if (args[0].selling_price !== 160) return put.apply(this, args)
    failures++
    throw new Error('The disk is full')
  })
  socket.say(batch(2, 160))
  await vi.waitUntil(() => failures === 1, WAIT)
  expect(await awaitArrival({ withinMs: 100 })).toBe('arriving')
  // For the same person this does not begin a new stream but makes the present one try at once.
  await syncV3Client.ensureRunning(shop)
  await vi.waitUntil(syncV3Client.isStuck, WAIT)
  expect(await awaitArrival({ withinMs: 100 })).toBe('cutOff')

  broken.mockRestore()
  // Nothing is sent anew: the change that failed is applied from what the device already holds.
  expect(await awaitArrival()).toBe('complete')
  await vi.waitFor(async () => expect(await product()).toMatchObject({ selling_price: 160 }), WAIT)
  await vi.waitUntil(() => !syncV3Client.isStuck(), WAIT)
})

test('after another window has loaded everything anew, the changes since then come again', async () => {
  const socket = await followingDevice()
  // Stands for the other window: the state is cleared and a newer load, epoch 10, is marked done
  // at cursor 0.
  await clearForResync(shop)
  await markInitialDone(shop, 10, { since: cut, cursor_id: 0 })
  socket.say(batch(2, 160))
  await vi.waitFor(async () => expect(await product()).toMatchObject({ selling_price: 160 }), WAIT)
  await vi.waitUntil(() => !syncV3Client.isChangesApplyBusy(), WAIT)
  socket.close()
  const next = await connection(1)
  // The batch was applied, yet the position stays at 0 instead of 2. Moving it would skip the
  // changes between the new load and this batch.
  expect(await next.heard('hello')).toMatchObject({ initial_done: true, since: cut, next_cursor_id: 0 })

  await clearForResync(shop)
  next.close()
  expect(await (await connection(2)).heard('hello')).toMatchObject({ initial_done: false })
})

test('what was still on its way for another branch changes nothing', async () => {
  const socket = await followingDevice()
  const former = socket.received.length
  socket.say(batch(2, 999))
  // Another branch is another scope, so the former stream is stopped while its batch is still
  // under way.
  await syncV3Client.ensureRunning({ ...shop, branch_id: 3 })
  expect(socket.readyState).toBe(3)
  const next = await connection(1)
  expect(await next.heard('hello')).toMatchObject({ initial_done: false, branch_id: 3, next_cursor_id: 0 })
  // The batch was not even confirmed, so the price of 999 counts neither as received nor as
  // stored.
  expect(socket.received).toHaveLength(former)
  expect(await product()).toMatchObject({ selling_price: 150 })
})

test('what another till tells is stored when nobody is at work here', async () => {
  const socket = await followingDevice()
  setUiBusy(true)
  const edit = { entity: 'product', action: 'update', entity_id: 7, data: { selling_price: 120 } }
  socket.say({ type: 'relay_change', ...edit, relay_id: 'r1' })
  // Gives the change time to be stored too early; the price must still be 150.
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(await product()).toMatchObject({ selling_price: 150 })
  setUiBusy(false)
  await vi.waitFor(async () => expect(await product()).toMatchObject({ selling_price: 120 }), WAIT)
})

test('what a peer told before is old news, also when another window has stored the newer change', async () => {
  const socket = await followingDevice()
  setUiBusy(true)
  const data = { ...soap, selling_price: 140 }
  socket.say({
    type: 'relay_change',
    entity: 'product',
    action: 'update',
    entity_id: 7,
    data,
    relay_id: 'r1',
  })
  // Plays the other window: the price of 160 and position 2 are written in one transaction, past
  // this client.
  await writeTogether(['products', 'meta'], async tx => {
    tx.put('products', { ...(await tx.get('products', 'product:7')), selling_price: 160 })
    putPosition(tx, shop, { since: position(2).next_since, cursor_id: 2 })
  })
  socket.say(batch(2, 160))
  await vi.waitUntil(() => socket.received.at(-1)?.wm?.next_cursor_id === 2, WAIT)
  await vi.waitUntil(() => !syncV3Client.isChangesApplyBusy(), WAIT)
  setUiBusy(false)
  // Long enough for the held change to come through. If it were applied now, the older 140 would
  // replace the 160.
  await new Promise(resolve => setTimeout(resolve, 1_000))
  expect(await product()).toMatchObject({ selling_price: 160 })
})

test('a server that was restored from a backup sends everything again', async () => {
  const socket = await followingDevice()
  socket.say({ type: 'resync_required', reason: 'position_expired' })
  const next = await connection(1)
  // The device gives up its position and loads from the beginning, but still names the epoch it
  // had.
  expect(await next.heard('hello')).toMatchObject({ initial_done: false, last_ack_wm: null, epoch: 9 })
  // The old rows stay usable until new ones arrive.
  expect(await product()).toMatchObject({ selling_price: 150 })
})

test('a person whom the server has in another branch is moved there once, then somebody has to look', async () => {
  const move = vi.spyOn(authService, 'switchBranch').mockRejectedValue(new Error('not allowed'))
  const paused = vi.fn()
  const stop = onAppEvent('syncV3ScopeMismatch', paused)
  await syncV3Client.ensureRunning(shop)
  // Both sessions report the mismatch, but only one attempt to move may follow. After the second
  // the client pauses.
  for (const index of [0, 1]) {
    const socket = await connection(index)
    await socket.heard('hello')
    socket.say({ type: 'session_ready', scope: { mismatch: true, branch_id: 5 } })
  }
  await vi.waitFor(
    () => expect(paused).toHaveBeenCalledWith({ client_branch_id: 2, server_branch_id: 5 }),
    WAIT,
  )
  expect(move).toHaveBeenCalledExactlyOnceWith(2, 1)
  expect(syncV3Client.isActive()).toBe(false)
  stop()
})

test('a connection that says nothing any more is given up', async () => {
  // `setTimeout` stays real, because the scripted socket opens with it.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  const socket = await followingDevice()
  vi.advanceTimersByTime(60_000)
  expect(socket.readyState).toBe(1)
  // A silence of 60 seconds was still accepted, one of 100 is not.
  vi.advanceTimersByTime(40_000)
  expect(socket.readyState).toBe(3)
  vi.useRealTimers()

  const next = await connection(1)
  await next.heard('hello')
  // This connection was opened but never got a `session_ready`, so it must not be kept either.
  await syncV3Client.ensureRunning(shop)
  await vi.waitFor(() => expect(next.readyState).toBe(3), WAIT)
})

test('a batch that could not be taken is asked for again, though the next one is here already', async () => {
  const socket = await followingDevice()
  vi.stubGlobal('fetch', async () => new Response('', { status: 503 }))
  socket.say({ type: 'changes_batch_download', download_id: 'x', wm: position(2) })
  socket.say(batch(3, 170))
  // Asks from 1, not from 3: batch 2 could not be downloaded, and taking the position of batch 3
  // would lose its rows for good.
  expect(await (await connection(1)).heard('hello')).toMatchObject({ next_cursor_id: 1 })
})

test('where files cannot be loaded, everything comes over the socket', async () => {
  await syncV3Client.ensureRunning(shop)
  const socket = await connection(0)
  expect((await socket.heard('hello')).features).toContain('initial_brotli_staged_v1')
  // A status of 403 counts as a refusal, unlike a 503, so the next hello no longer offers this way
  // of loading.
  vi.stubGlobal('fetch', async () => new Response('', { status: 403 }))
  socket.say({ type: 'session_ready', changes_wm0: cut, features: [] })
  socket.say({ type: 'initial_stage_download', stage: 1, epoch: 9, download_id: 'x', snap_wm: {} })
  const next = await connection(1)
  expect((await next.heard('hello')).features).not.toContain('initial_brotli_staged_v1')
})
