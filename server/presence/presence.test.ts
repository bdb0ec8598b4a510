/*
 * Follows devices through the realtime sockets: coming, leaving, being revoked or blocked, moving
 * between branches, reporting, and losing their session or branch. Most tests start from
 * `shopOnTwoServers`, where the owner's socket and the cashier's are held by different servers, so
 * what one hears of the other has to travel through the shared database. HTTP calls change or read
 * the state, and the sockets show its effect as messages and close codes. The last test leaves
 * servers out and counts how often the lists look at each visit.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { setPassword } from '../accounts/passwords'
import { findMembership } from '../accounts/people'
import { openSession } from '../accounts/sessions'
import { type Caller, callerOf, hire, newShop } from '../accounts/testing'
import { writeRecords } from '../records/write'
import { testServer, unique } from '../testing'
import { connect } from '../testingSockets'
import { listPrinterOwners } from './printers'
import { onlineDevices, type Visit } from './visits'

const REALTIME = '/api/v1/sync/ws'

/** A shop with a cashier, and two server processes over one database: he is connected to the other one. */
async function shopOnTwoServers() {
  const [server, other] = [await testServer(), await testServer()]
  const shop = await newShop(server)
  const cashier = await hire(server, shop.businessId, shop.branchId, 'cashier')
  const [address, otherAddress] = [await server.listen(), await other.listen()]
  const place = { business_id: shop.businessId, branch_id: shop.branchId }
  return {
    ...shop,
    server,
    address,
    cashier,
    /** The cashier signs in once more. */
    async signIn() {
      // A new session with a token of its own for the same person. The former one stays valid, so
      // a test can hold several at once.
      const scope = { businessId: shop.businessId, branchId: shop.branchId }
      return callerOf(server, cashier.person, await openSession(server.database, cashier.person.id, scope))
    },
    /** Opens the socket of a device and sends its first heartbeat. */
    async online(caller: Caller, device: string, beat: object = {}) {
      // Compares the caller itself: only the `owner` object of this shop connects to the first
      // server. The cashier, each of his new sign-ins and owners of other shops go to the other
      // one.
      const socket = await connect(caller === shop.owner ? address : otherAddress, REALTIME, caller.token)
      const { session_id } = await socket.next('connected')
      // `beat` comes last, so a test can replace the usual branch or business with another.
      socket.send({ type: 'heartbeat', client_device_id: device, ...place, ...beat })
      // These two messages follow a first heartbeat. Taking them here leaves nothing of the
      // greeting in `waiting`, which later expectations rely on.
      await socket.next('heartbeat_ack')
      await socket.next('customer_display_disconnected')
      return { ...socket, session_id }
    },
  }
}

test('a shop sees who comes, who is there and who has left, through any server process', async () => {
  const { owner, cashier, online, branchId } = await shopOnTwoServers()
  // The office must be there first, or it would miss the arrival of the till.
  const office = await online(owner, 'office')
  const till = await online(cashier, 'till-1')
  const { username } = cashier.person
  expect(await office.next('user_online')).toMatchObject({ user_id: cashier.person.id, username })
  // The notice excepts the visit that it is about, so the till hears nothing of its own arrival.
  expect(till.waiting).toEqual([])

  till.send({
    type: 'printer_status_update',
    has_connected_printer: true,
    printer_count: 1,
    printer_names: ['XP-80'],
  })
  // Waiting for this notice makes sure that the report is stored before the list is read.
  await office.next('printer_status_changed')
  const users = await owner.call('GET', `/api/v1/sync/online-users?branch_id_param=${branchId}`)
  expect(users.body.users).toContainEqual(
    expect.objectContaining({
      username,
      has_connected_printer: true,
      printer_names: ['XP-80'],
      receipt_device_ids: ['till-1'],
      barcode_device_ids: [],
      devices: [expect.objectContaining({ device_id: 'till-1', printer_names: ['XP-80'] })],
    }),
  )

  const sessions = () => owner.call('GET', `/api/v1/sync/online-sessions?branch_id_param=${branchId}&_rt=1`)
  // The till came last and is listed first.
  expect((await sessions()).body).toMatchObject({
    count: 2,
    sessions: [
      { session_id: till.session_id, client_device_id: 'till-1', role: 'cashier' },
      { user_id: owner.person.id },
    ],
  })
  expect(await till.close()).toBe(1000)
  await office.next('user_offline')
  expect((await sessions()).body.count).toBe(1)
  const { history } = (await owner.call('GET', '/api/v1/sync/online-presence')).body
  expect(history[0]).toMatchObject({
    username,
    disconnected_at: expect.stringMatching(/\.\d{3}Z$/),
    revoked: false,
  })

  // The same session on the same device continues its former visit instead of opening a second
  // one.
  const back = await online(cashier, 'till-1')
  expect(back.session_id).toBe(till.session_id)
})

test('a revoked device signs out at once, or when it comes back, and stays blocked for this person only', async () => {
  const { owner, cashier, online, server, address, signIn, businessId, branchId } = await shopOnTwoServers()
  const device = unique('till')
  // Two sessions of one person on one device name: the first stays connected, the second has been
  // there and left. The revocation has to reach both.
  const atWork = await online(cashier, device)
  const away = await signIn()
  await (await online(away, device)).close()

  // Names the visit of the open socket, not the device. The server finds the device by it, as the
  // messages below show.
  const about = { user_id: cashier.person.id, session_id: atWork.session_id, except_device_id: 'office' }
  const revoke = (by: Caller, form: object) => by.call('POST', '/api/v1/sync/online-sessions/revoke', form)
  // Refused in turn: a cashier against the owner, the owner of another shop, and an admin against
  // the owner.
  expect((await revoke(cashier, { user_id: owner.person.id, client_device_id: 'office' })).status).toBe(403)
  expect((await revoke((await newShop(server)).owner, about)).status).toBe(403)
  const admin = await hire(server, businessId, branchId, 'admin')
  expect((await revoke(admin, { user_id: owner.person.id, client_device_id: 'office' })).status).toBe(403)
  // A form with neither a visit nor a device id does not say what to revoke.
  expect((await revoke(owner, { user_id: cashier.person.id, device: 'Windows' })).status).toBe(400)
  expect((await revoke(owner, about)).status).toBe(200)

  // The request went to the first server while this socket is held by the other.
  expect(await atWork.next('session_revoked')).toMatchObject({ target_device_id: device })
  expect(await atWork.closed).toBe(1008)
  expect((await cashier.call('GET', '/api/v1/auth/me')).status).toBe(401)
  // No heartbeat is sent here. The device is known from the earlier visit of this session, so the
  // greeting is enough to turn it away.
  const comesBack = await connect(address, REALTIME, away.token)
  expect(await comesBack.next('session_revoked')).toMatchObject({ target_device_id: device })
  expect(await comesBack.closed).toBe(1008)

  const { blocks } = (await owner.call('GET', '/api/v1/sync/online-presence')).body
  expect(blocks).toMatchObject([{ user_id: cashier.person.id, client_device_id: device }])

  const access = (caller: Caller) =>
    caller.call('GET', `/api/v1/sync/device-access?client_device_id=${device}`)
  const again = await signIn()
  // The first question after signing in gives the answer and also ends the session, as the 401
  // below shows. Asked again with the ended session, it still says blocked, so that the device can
  // tell this from an ordinary sign-out.
  expect((await access(again)).body).toEqual({ blocked: true })
  expect((await again.call('GET', '/api/v1/auth/me')).status).toBe(401)
  expect((await access(again)).body).toEqual({ blocked: true })
  // The owner on the very same device is let in, because a block holds for a person and a device
  // together.
  expect((await access(owner)).body).toEqual({ blocked: false })

  const unblock = (by: Caller) => by.call('POST', '/api/v1/sync/online-sessions/unblock', about)
  // A new sign-in is not enough to lift one's own block; that takes somebody with the right to it.
  expect((await unblock(await signIn())).status).toBe(403)
  expect((await unblock(owner)).status).toBe(200)
  expect((await access(await signIn())).body).toEqual({ blocked: false })
  // With the block gone, the ended session is merely an ended session and gets a plain 401.
  expect((await access(again)).status).toBe(401)
})

test('a new password ends the session of a device without calling it blocked', async () => {
  const { server, cashier, online, address } = await shopOnTwoServers()
  await (await online(cashier, unique('till'))).close()
  // The hash is never checked here. What matters is that setting it ends the sessions that are
  // open.
  await setPassword(server.database, cashier.person.id, 'new hash')
  const socket = await connect(address, REALTIME, cashier.token)
  expect(await socket.closed).toBe(1008)
  // The array must match in length too, so this also proves that no `session_revoked` was sent.
  expect(socket.waiting).toMatchObject([{ type: 'error', code: 'SESSION_ENDED' }])
})

test('a heartbeat tells a blocked device apart that never asked for access', async () => {
  const { owner, cashier, address, signIn } = await shopOnTwoServers()
  const device = unique('till')
  const about = { user_id: cashier.person.id, client_device_id: device }
  // Blocks a device that has not connected yet, by person and device id.
  await owner.call('POST', '/api/v1/sync/online-sessions/revoke', about)
  const caller = await signIn()
  const socket = await connect(address, REALTIME, caller.token)
  // The session itself is valid, so the socket opens. Only the heartbeat tells the server which
  // device this is.
  socket.send({ type: 'heartbeat', client_device_id: device })
  expect(await socket.next('session_revoked')).toMatchObject({ target_device_id: device })
  expect(await socket.closed).toBe(1008)
  expect((await caller.call('GET', '/api/v1/auth/me')).status).toBe(401)
})

test('a device moves with its socket, but only to places that are open to its person', async () => {
  const { owner, cashier, online, businessId, server } = await shopOnTwoServers()
  const other = await newShop(server)
  const form = { business_id: businessId, branch_name: 'Harbour' }
  const harbour = (await owner.call('POST', '/api/v1/branches/branches', form)).body.data.id
  // Gives undefined when the list is refused, because the body of a refusal has no count.
  const count = async (by: Caller, branch: number) =>
    (await by.call('GET', `/api/v1/sync/online-sessions?branch_id_param=${branch}`)).body.count

  await online(owner, 'office', { branch_id: harbour })
  await online(cashier, 'till', { branch_id: harbour })
  // Both sockets asked for Harbour, but the cashier was hired for the first branch, so only the
  // owner is counted there.
  expect(await count(owner, harbour)).toBe(1)
  // The place of another business is not taken over either, and its owner sees no stranger online.
  await online(cashier, 'till', { business_id: other.businessId, branch_id: other.branchId })
  expect(await count(other.owner, other.branchId)).toBe(0)
  expect(await count(cashier, harbour)).toBeUndefined()
})

test('what a device reports is kept without its secrets, and odd messages harm nobody', async () => {
  const { cashier, online, server, address } = await shopOnTwoServers()
  // Three things to clean: a NUL in the label, a password in the data, and a PIN inside a text
  // that is itself JSON.
  const row = { label: 'user \0', data: { password: 'letmein1' }, detail_json: '{"pos_cashier_pin": "4711"}' }
  // The unreadable `outbox_error` is dropped without spoiling the rest of the heartbeat, and
  // `storeOutbox` writes 0 in its place.
  const till = await online(cashier, 'till', { outbox_pending: 3, outbox_preview: [row], outbox_error: 'x' })
  const [report] = await server.database.query<{ outbox_preview: object }>(
    'select * from device_outboxes where visit_id = $1',
    [till.session_id],
  )
  expect(report).toMatchObject({
    outbox_pending: 3,
    outbox_error: 0,
    outbox_preview: [{ label: 'user ' }],
  })
  expect(JSON.stringify(report)).not.toMatch(/letmein1|4711/)
  // Each row has about 17,500 characters and a preview has room for 200,000. Eleven rows take some
  // 192,500; a twelfth would need about 210,000, so the last four are left out.
  const long = Array.from({ length: 15 }, () => ({ detail_json: 'x'.repeat(12_000), msg: 'x'.repeat(5500) }))
  const busy = await online(cashier, 'busy', { outbox_pending: 15, outbox_preview: long })
  const kept = await server.database.query(
    'select jsonb_array_length(outbox_preview) as count from device_outboxes where visit_id = $1 and device_id = $2',
    [busy.session_id, 'busy'],
  )
  expect(kept).toEqual([{ count: 11 }])

  // A list, the name of a property that every object inherits, an unknown type and a type that is
  // no text. The acknowledged heartbeat after them shows that the socket has survived.
  for (const message of [[], { type: 'toString' }, { type: 'echo' }, { type: 7 }]) till.send(message)
  till.send({ type: 'heartbeat' })
  await till.next('heartbeat_ack')
  till.send({ type: 'heartbeat', outbox_preview: ['x'.repeat(5_000_000)] })
  // 1009 is the close code for a message that is too big.
  expect(await till.closed).toBe(1009)

  const nobody = await connect(address, REALTIME, 'no.such.token')
  expect(await nobody.next('error')).toMatchObject({ fatal: true })
  expect(await nobody.closed).toBe(1008)
})

test('a socket ends with its session, and a restart asks devices to come back', async () => {
  // Set before the servers start, since an interval begun earlier would run on the real clock.
  // Other timers stay real, so that sockets and queries go on as usual.
  vi.useFakeTimers({ toFake: ['setInterval'] })
  onTestFinished(() => {
    vi.useRealTimers()
  })
  const { owner, cashier, online, server } = await shopOnTwoServers()
  const [office, till] = [await online(owner, 'office'), await online(cashier, 'till')]
  // Written straight to the database, so no server is told. Only the regular check can find it.
  await server.database.query('update sessions set ended_at = now() where person_id = $1', [
    cashier.person.id,
  ])
  vi.advanceTimersByTime(60_000)
  expect(await till.closed).toBe(1008)
  await office.next('user_offline')
  // Closes the first server only, the one that holds the socket of the office. 1001 means that the
  // server is going away, which invites a new connection.
  await server.app.close()
  expect(await office.closed).toBe(1001)
})

test('a socket ends when its branch is closed to its person, whatever the device does', async () => {
  vi.useFakeTimers({ toFake: ['setInterval'] })
  onTestFinished(() => {
    vi.useRealTimers()
  })
  const { owner, cashier, server, address, businessId } = await shopOnTwoServers()
  const stream = await connect(address, '/api/v3/sync/ws', cashier.token)
  // The answer proves that the stream is fully open before the membership changes.
  stream.send({ type: 'ping' })
  await stream.next('pong')
  const form = { business_id: businessId, branch_name: 'Harbour' }
  const branch_id = (await owner.call('POST', '/api/v1/branches/branches', form)).body.data.id
  const member = await findMembership(server.database, businessId, cashier.person.id)
  // Moves the cashier to Harbour, which closes his former branch to him while his session goes on.
  // The empty member only satisfies the type in case none is found.
  await writeRecords(server.database, businessId, records =>
    records.update('business_users', member ?? { id: 0, business_id: 0 }, { branch_id }),
  )
  vi.advanceTimersByTime(60_000)
  // The session is still good, so the code is 1011 and not the 1008 of an ended one.
  expect(await stream.closed).toBe(1011)
})

test('whoever works in a branch that is deleted hears of it at once', async () => {
  const { owner, address, businessId } = await shopOnTwoServers()
  const form = { business_id: businessId, branch_name: 'Harbour' }
  const branch_id = (await owner.call('POST', '/api/v1/branches/branches', form)).body.data.id
  // The switch gives a new token for the Harbour session, and the stream has to use that one.
  const session = await owner.call('POST', '/api/v1/auth/switch-branch', { branch_id })
  const stream = await connect(address, '/api/v3/sync/ws', session.body.access_token)
  stream.send({ type: 'ping' })
  await stream.next('pong')
  await owner.call('DELETE', `/api/v1/branches/branches/${branch_id}`)
  // The clock is real here and nothing moves it on, so the close has to come from the deletion
  // itself and not from the check by the minute.
  expect(await stream.closed).toBe(1011)
})

test('a failure closes the socket for a new try, and prints no token', async () => {
  const printed = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => printed.mockRestore())
  const { owner, online, server } = await shopOnTwoServers()
  const office = await online(owner, 'office')
  // Replaced only after the device is online, because connecting needs the database. From here on
  // each query through this server's database object fails.
  server.database.query = async () => {
    throw new Error('The database is away')
  }
  office.send({ type: 'heartbeat' })
  expect(await office.closed).toBe(1011)
  expect(printed).toHaveBeenCalled()
  expect(JSON.stringify(printed.mock.calls)).not.toContain(owner.token)
})

test('of many people online each is looked at a few times, not once for every other', async () => {
  let looks = 0
  const visits = Array.from({ length: 2000 }, (_, id) => ({
    session_id: String(id),
    disconnected_at: null,
    // Counts each reading of the person, which is how a search through the visits shows its cost.
    get user_id() {
      looks += 1
      return id
    },
  })) as Visit[] // all that is asked of them here
  // Stands in for the database: no device has a report, and any other query gives the 2000 visits.
  const query = async <Row>(sql: string) => (sql.includes('device_reports') ? [] : visits) as Row[]
  expect(onlineDevices(visits)).toHaveLength(2000)
  expect(await listPrinterOwners({ query }, { businessId: 1, branchId: 1 })).toHaveLength(2000)
  // Both lists together may look 40,000 times. Comparing each visit with every other would take
  // 4,000,000.
  expect(looks).toBeLessThan(20 * 2000)
})
