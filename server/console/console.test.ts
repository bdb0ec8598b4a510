/*
 * The console is used here as the platform owner uses it, by requests and over sockets: logs,
 * waiting changes of devices, visits, server health and registrations. Shops and tills are played
 * by new accounts whose sockets send heartbeats, and the console is then asked what it knows of
 * them. Lists can hold rows from elsewhere, so the tests look for their own by a unique word, a
 * user or a branch. Waiting for `heartbeat_ack` before asking keeps the order of events certain.
 */
import { expect, test } from 'vitest'
import { CRASH_MESSAGE } from '../../common/console/logs'
import type { PlatformPresence, Registration } from '../../common/console/people'
import { openSession } from '../accounts/sessions'
import { hire, newPerson, newShop } from '../accounts/testing'
import { testServer, unique } from '../testing'
import { serverWithRoutes, withId } from '../testingRoutes'
import { connect } from '../testingSockets'
import { withoutPasswords } from './health/processes'
import { watchProcesses } from './processWatch'
import { newPlatformOwner } from './testing'

test('everybody but the platform owner gets 403 from every route and socket of the console', async () => {
  const { server, routes } = await serverWithRoutes()
  await newPlatformOwner(server)
  const { owner } = await newShop(server)
  // The routes are picked from those the server really has, so a new one whose address matches is
  // tested without being added here.
  const closed = routes.filter(
    ({ url, isPublic }) => !isPublic && /\/logs|admin|backoffice|platform-subscriptions|ws-health/.test(url),
  )
  // Should the pattern stop matching, the loop below would pass without testing anything; this
  // count prevents that.
  expect(closed.length).toBeGreaterThan(25)
  for (const { method, url } of closed)
    expect((await owner.call(method, withId(url, 'sales'))).status, `${method} ${url}`).toBe(403)
  await expect(connect(await server.listen(), '/api/v1/sync/ws-health', owner.token)).rejects.toThrow('403')
})

test('errors are searched and paged, and a process that went without a word is one of them', async () => {
  const server = await testServer()
  const admin = await newPlatformOwner(server)
  const word = unique('100%')
  for (const level of ['ERROR', 'INFO', 'CRITICAL'])
    await admin.call('POST', '/api/v1/logs', { level, message: word })
  // `path` must already hold a `?`, because the search is added with `&`. The word contains a
  // percent sign, which has to be encoded to survive in an address.
  const list = async (path: string) =>
    (await admin.call('GET', `/api/v1/logs${path}&search=${encodeURIComponent(word)}`)).body
  // ERROR and CRITICAL count as errors, INFO does not, so the total is 2 even though one is
  // skipped. The one left is the ERROR, which was logged first: the newest come first.
  expect(await list('/errors?skip=1')).toMatchObject({ total: 2, logs: [{ level: 'ERROR' }] })
  expect(await list('/?level=INFO')).toMatchObject({ total: 1 })
  expect(await list('/?start_date=2999-01-01T00:00:00.000Z')).toEqual({ total: 0, logs: [] })
  // Zero days is refused rather than taken as "delete everything". 9000 days is more than 24
  // years, so nothing is old enough to go.
  expect((await admin.call('DELETE', '/api/v1/logs/cleanup?days=0')).status).toBe(422)
  expect((await admin.call('DELETE', '/api/v1/logs/cleanup?days=9000')).body).toEqual({ deleted_count: 0 })
  expect((await admin.call('GET', '/api/v1/logs/stats')).body.by_level.CRITICAL).toBeGreaterThan(0)

  // `watchProcesses` gives back the function that reports a proper end. The first process calls it
  // at once, the second never does, and the third starts after that. One crash is expected,
  // although a log with the very text of a crash is posted as well.
  await (await watchProcesses(server.database))()
  await watchProcesses(server.database)
  const endThird = await watchProcesses(server.database)
  await admin.call('POST', '/api/v1/logs', { level: 'CRITICAL', message: CRASH_MESSAGE })
  expect((await admin.call('GET', '/api/v1/logs/workers')).body).toEqual({
    configured_workers: 1,
    crash_count: 1,
    healthy: false,
  })
  // Ended properly, so that this process is not left open like the second.
  await endThird()
})

test('an action reaches only the device that holds that very change, also after it was away', async () => {
  const server = await testServer()
  const address = await server.listen()
  const admin = await newPlatformOwner(server)
  const { owner, businessId, branchId } = await newShop(server)
  const user_id = owner.person.id
  // Both devices use outbox id 7, so that id alone cannot tell their changes apart; `local_id`
  // does.
  const saleOf = (device: string) => ({ outbox_id: 7, local_id: `sale-${device}`, entity: 'sale' })
  // Every call opens a new session and socket, even for a device that was here before, as when a
  // till comes back.
  async function report(device: string, outbox_preview = [saleOf(device)]) {
    const token = await openSession(server.database, user_id, { businessId, branchId })
    const socket = await connect(address, '/api/v1/sync/ws', token)
    socket.send({
      type: 'heartbeat',
      client_device_id: device,
      outbox_error: outbox_preview.length,
      outbox_preview,
    })
    await socket.next('heartbeat_ack')
    return socket
  }
  // The request names the user and the change but no device, so the server has to find the device
  // by what it last reported.
  const act = (device: string) =>
    admin.call('POST', '/api/v1/sync/superadmin/outbox-action', {
      user_id,
      action: 'cancel',
      ...saleOf(device),
    })
  // The high `max_users` keeps this user from being cut off the list by others.
  async function seen() {
    const all: PlatformPresence = (
      await admin.call('GET', '/api/v1/sync/online-users-superadmin?max_users=5000')
    ).body
    return {
      user: all.users.find(user => user.user_id === user_id),
      devices: all.outbox_pending_by_branch
        .find(row => row.branch_id === branchId)
        ?.devices.map(one => one.is_online),
    }
  }

  const [front, back] = [await report('front'), await report('back')]
  expect((await seen()).user).toMatchObject({
    session_count: 2,
    role: 'owner',
    sessions: [{ ip: '127.0.0.1', outbox_error: 1 }, {}],
  })
  // No device reported a change called `sale-side`, hence 404. For `front` the answer `queued:
  // false` means that the action went straight to an open socket.
  expect((await act('side')).status).toBe(404)
  expect((await act('front')).body).toEqual({ queued: false })
  expect(await front.next('admin_outbox_action')).toMatchObject({ action: 'cancel', ...saleOf('front') })

  await back.close()
  expect(back.waiting.map(message => message.type)).not.toContain('admin_outbox_action')
  // The server notices a closed socket a little later, so this is polled. The device that is away
  // is listed before the one online.
  await expect.poll(async () => (await seen()).devices).toEqual([false, true])
  expect((await act('back')).body).toEqual({ queued: true })
  // The device is back, but with another change in its outbox, so the action is held back. It must
  // also not be lost: the next report, with the old change, receives it.
  const withAnother = await report('back', [saleOf('newer')])
  expect(withAnother.waiting.map(message => message.type)).not.toContain('admin_outbox_action')
  expect(await (await report('back')).next('admin_outbox_action')).toMatchObject(saleOf('back'))
  // An empty outbox takes the device off the list, which leaves `front`.
  await report('back', [])
  expect((await seen()).devices).toEqual([true])
})

test('one business with many devices takes no room from what waits on those of others', async () => {
  const server = await testServer()
  const address = await server.listen()
  const admin = await newPlatformOwner(server)
  const [many, one] = [await newShop(server), await newShop(server)]
  async function report({ owner, businessId: business_id, branchId: branch_id }: typeof many) {
    const socket = await connect(address, '/api/v1/sync/ws', owner.token)
    const beat = { type: 'heartbeat', business_id, branch_id, client_device_id: 'till' }
    socket.send({ ...beat, outbox_error: 1, outbox_preview: [{ outbox_id: 1, label: 'Bill 7' }] })
    await socket.next('heartbeat_ack')
  }
  await report(one)
  // The rows are given without column names, so their values must follow the order of the table's
  // columns. Each of the 250 devices has a label of 100,000 characters.
  await server.database.query(
    `insert into device_outboxes select $1, $2, 'device-' || no, $3, 1, 'Windows', 1, 0,
       jsonb_build_array(jsonb_build_object('label', repeat('x', 100000))), now() - interval '1 hour'
       from generate_series(1, 250) no`,
    [many.businessId, many.owner.person.id, many.branchId],
  )
  await report(many)
  const { body } = await admin.call('GET', '/api/v1/sync/online-users-superadmin')
  const devicesOf = (branchId: number) =>
    (body as PlatformPresence).outbox_pending_by_branch.find(row => row.branch_id === branchId)?.devices ?? []
  // Of the 251 devices 200 are listed. Their labels alone would make 20,000,000 characters, so
  // staying below 11,000,000 means that not every preview is sent in full. The other shop's single
  // preview must arrive whole.
  expect(devicesOf(many.branchId)).toHaveLength(200)
  expect(JSON.stringify(devicesOf(many.branchId)).length).toBeLessThan(11_000_000)
  expect(devicesOf(one.branchId)).toMatchObject([{ outbox_preview: [{ label: 'Bill 7' }] }])
})

test('who was last here weeks ago is still listed, after others have come since', async () => {
  const server = await testServer()
  const address = await server.listen()
  const admin = await newPlatformOwner(server)
  const { owner, businessId, branchId } = await newShop(server)
  const visit = async ({ token }: typeof owner) => {
    const socket = await connect(address, '/api/v1/sync/ws', token)
    socket.send({ type: 'heartbeat' })
    await socket.next('heartbeat_ack')
    await socket.close()
  }
  await visit(owner)
  // The end of a visit is written after the socket has closed. Waiting for it keeps that write
  // from coming after the date is set back below. The `select` names no columns, as just the
  // number of rows matters.
  await expect
    .poll(() =>
      server.database.query('select from visits where business_id = $1 and ended_at is not null', [
        businessId,
      ]),
    )
    .toHaveLength(1)
  await server.database.query(
    `update visits set last_seen_at = now() - interval '30 days' where business_id = $1`,
    [businessId],
  )
  // Hired after the update, so that the cashier's visit is recent and just the owner's is 30 days
  // old.
  await visit(await hire(server, businessId, branchId, 'cashier'))
  const path = '/api/v1/sync/online-users-superadmin?include_offline_recent=1&max_users=5000'
  const { users }: PlatformPresence = (await admin.call('GET', path)).body
  expect(users.find(user => user.user_id === owner.person.id)).toMatchObject({
    is_online: false,
    session_count: 1,
  })
})

test('the health of the server is measured, over the socket as by request', async () => {
  const server = await testServer()
  const admin = await newPlatformOwner(server)
  const socket = await connect(await server.listen(), '/api/v1/sync/ws-health', admin.token)
  // The measured values differ from one moment to the next, so mostly their types are compared.
  // The same shape is expected from the socket and from the request.
  const measured = {
    cpu: { percent: expect.any(Number) },
    memory: { ram: { percent: expect.any(Number) } },
    database: { connected: true, connections: expect.any(Number) },
    replication: { role: 'primary', summary: 'No replication' },
    redis: { in_use: false },
    process: { pid: process.pid },
  }
  expect((await socket.next('system_metrics')).data).toMatchObject(measured)
  expect((await admin.call('GET', '/api/v1/logs/system-metrics')).body).toMatchObject(measured)
  // Without a Redis in use there are no key groups to list, and the route answers 404.
  expect((await admin.call('GET', '/api/v1/logs/redis/key-groups')).status).toBe(404)
  const { rows } = (await admin.call('GET', '/api/v1/logs/system-metrics/processes?sort=memory')).body
  if (process.platform === 'linux') expect(rows[0].memory_percent).toBeGreaterThan(0)
  // The same password stands in an address, as an argument after a space and behind an equals
  // sign, so one check covers all three.
  expect(
    withoutPasswords('run postgres://me:s3cret@db:5432/x --password s3cret --api-key=s3cret'),
  ).not.toContain('s3cret')
})

test('registrations list who signed up by himself, until he is marked as read', async () => {
  const server = await testServer()
  const admin = await newPlatformOwner(server)
  const { owner, businessId, branchId } = await newShop(server)
  const cashier = await hire(server, businessId, branchId, 'cashier')
  const newcomer = await newPerson(server)
  const path = '/api/v1/platform-subscriptions/registrations'
  // For id 41 this asks for the one newest registration before 42. If that person is not listed,
  // an older one comes back instead, which is why the id is compared.
  async function listed({ person }: typeof owner): Promise<Registration | undefined> {
    const [first] = (await admin.call('GET', `${path}?limit=1&before_id=${person.id + 1}`)).body.registrations
    return first?.id === person.id ? first : undefined
  }
  expect(await listed(owner)).toMatchObject({ businesses: [{ id: businessId, phone: '+94771234567' }] })
  expect(await listed(cashier)).toBeUndefined()
  expect(await listed(newcomer)).toMatchObject({ businesses: [] })
  // Marking somebody as read a second time must succeed as well.
  for (const _ of [1, 2])
    expect((await admin.call('POST', `${path}/${newcomer.person.id}/read`)).status).toBe(200)
  expect(await listed(newcomer)).toBeUndefined()
})
