/*
 * Starts a test server and plays devices that hold nothing of a shop yet. openShop fills a shop
 * with one record for each rule about what travels, and the tests compare the tables and rows that
 * arrive with fixed lists. A download moves on only when the device acknowledges the mark it was
 * sent, so the tests steer the server by sending or withholding acks. The last test asks
 * PostgreSQL itself how the stored files are cleaned up.
 */
import { expect, test } from 'vitest'
import { openSession } from '../../accounts/sessions'
import { businessForm, callerOf, newShop } from '../../accounts/testing'
import { writeRecords } from '../../records/write'
import { testServer, unique } from '../../testing'
import { emptyCopy, greet, loadFrames, startDownload, storeBatch } from './testing'

const DAY_MS = 24 * 3600_000

async function openShop() {
  const server = await testServer()
  const address = await server.listen()
  const shop = await newShop(server)
  const place = { business_id: shop.businessId, branch_id: shop.branchId }
  await writeRecords(server.database, shop.businessId, async records => {
    // Forty days are enough to put a sale in the last stage: 'new' is expected in stage 2 and
    // 'old' in stage 3.
    const old = new Date(Date.now() - 40 * DAY_MS).toISOString()
    await records.create('products', { ...place, product_name: 'Soap' })
    await records.create('employees', { ...place, name: 'Amal' })
    await records.create('sales', { ...place, sale_number: 'new' })
    // An edit has taken it off its bill, and a device may still hold it.
    await records.delete('sale_items', (await records.create('sale_items', place)).record)
    await records.create('refunds', place)
    await records.create('sales', { ...place, sale_number: 'old', created_at: old })
    // Its bill says the same, and no device keeps it for so long.
    await records.create('stock_movements', {
      ...place,
      movement_type: 'out',
      movement_id: 'SALE-1-1',
      created_at: new Date(Date.now() - 100 * DAY_MS).toISOString(),
    })
    // A deleted customer is in none of the lists expected below, while the deleted held bill after
    // it is expected in the first stage.
    await records.delete('customers', (await records.create('customers', place)).record)
    await records.delete('held_bills', (await records.create('held_bills', place)).record)
    await records.create('user_permissions', {
      ...place,
      business_user_id: 7,
      items: [{ module: 'pos', action: 'refund', is_granted: true }],
    })
  })
  return { ...server, ...shop, address, place }
}

/**
 * Repeats are dropped and names sorted, so a comparison depends neither on the order of rows nor
 * on how many a table has.
 */
const tablesOf = (rows: { table: string }[]) => [...new Set(rows.map(row => row.table))].sort()

test('a new device can sell after the first stage and goes on where it was interrupted', async () => {
  const { address, owner, place, database } = await openShop()
  const { socket, ready } = await startDownload(address, owner)
  const first = await socket.next('initial_stage_download')
  expect(first).toMatchObject({ stage: 1, stages: 3, epoch: ready.epoch })
  const rows = await loadFrames(address, owner, first)
  expect(tablesOf(rows)).toEqual([
    'accounts',
    'branches',
    'business_users',
    'businesses',
    'employees',
    'held_bills',
    'pos_v3_payment_methods',
    'products',
    'user_permissions',
    'users',
  ])
  // The list above has shown that these tables are there, so no indexOf gives -1 here and the
  // comparison really tells their order.
  const order = rows.map(row => row.table)
  for (const table of ['user_permissions', 'employees'])
    expect(order.indexOf('business_users')).toBeGreaterThan(order.indexOf(table))
  // The watermark carries no time zone, so the row's stock time is the same text with a Z behind
  // it.
  expect(rows.find(row => row.table === 'products')).toMatchObject({
    product_name: 'Soap',
    _stock_snapshot_at: `${ready.changes_wm0}Z`,
  })
  // The stored record holds its rights in items; the device gets a flat row for each of them, with
  // an id of its own.
  expect(rows.find(row => row.table === 'user_permissions')).toMatchObject({
    id: expect.any(Number),
    business_user_id: 7,
    module: 'pos',
    action: 'refund',
    is_granted: true,
  })
  // This mark does two things: it confirms stage 1, and given back as last_ack_wm it tells the
  // server where to go on.
  socket.send({ type: 'ack', wm: first.snap_wm })
  await socket.close()

  // Written after the snapshot was taken, Rice may not appear in stage 2 or 3 and has to come as a
  // change.
  await writeRecords(database, place.business_id, records =>
    records.create('products', { ...place, product_name: 'Rice' }),
  )
  // With stage 1 in the mark, sendStages skips one stage, which leaves 2 and 3. Equal epoch and
  // changes_wm0 show that the first snapshot is used again.
  const again = await startDownload(address, owner, { epoch: ready.epoch, last_ack_wm: first.snap_wm })
  expect(again.ready).toMatchObject({ epoch: ready.epoch, changes_wm0: ready.changes_wm0 })
  for (const [stage, wanted] of [
    // A sale without its refund could be paid back again.
    [2, ['refunds', 'new', 'sale_items']],
    [3, ['old']],
  ] as const) {
    const file = await again.socket.next('initial_stage_download')
    expect(file.stage).toBe(stage)
    const rows = await loadFrames(address, owner, file)
    // Sales are named by their number and other rows by their table, so one list checks content
    // and order, and a surplus row fails it.
    expect(rows.map(row => row.sale_number ?? row.table)).toEqual(wanted)
    again.socket.send({ type: 'ack', wm: file.snap_wm })
  }
  // Changes follow only once both stages are confirmed. The copy starts empty, so Rice alone in it
  // means that nothing from before the snapshot is sent twice.
  const copy = emptyCopy()
  await storeBatch(again.socket, copy)
  expect([...copy.rows.values()].map(row => row.product_name)).toEqual(['Rice'])
})

test('devices that start at the same time share one snapshot', async () => {
  const { address, owner } = await openShop()
  const devices = await Promise.all([1, 2, 3].map(() => startDownload(address, owner)))
  const files = await Promise.all(devices.map(({ socket }) => socket.next('initial_stage_download')))
  // Each stored file gets a random id, so one id among three devices means that the first stage
  // was stored once.
  expect(new Set(files.map(file => file.download_id)).size).toBe(1)
})

test('devices that say they have newer data than there is share one snapshot, too', async () => {
  const { address, owner } = await openShop()
  const epoch = Date.now() + DAY_MS
  await startDownload(address, owner)
  const downloads = await Promise.all(
    Array.from({ length: 6 }, () => startDownload(address, owner, { epoch })),
  )
  expect(new Set(downloads.map(({ ready }) => ready.epoch)).size).toBeLessThan(3)
})

// No feature leads to plain batches; with both, prepareDownload prefers the single file. The
// staged feature is left out, as it would win over all of these.
test.each([
  ['over the socket', []],
  ['in a file for each batch', ['initial_brotli_http']],
  ['in one file', ['initial_brotli_http', 'initial_brotli_snapshot']],
])('a device gets the same rows %s', async (_way, features) => {
  const { address, owner } = await openShop()
  const tables: string[] = []
  const socket = await greet(address, owner, { initial_done: false, features })
  const { epoch, changes_wm0 } = await socket.next('session_ready')
  socket.send({ type: 'start_initial' })
  // It only looks and takes nothing out, so the message is still there for the check after the
  // loop.
  const isDone = () => socket.waiting.some(message => message.type === 'initial_done')
  while (!isDone()) {
    const [message] = socket.waiting.splice(0, 1)
    if (!message) await new Promise(resolve => setTimeout(resolve, 5))
    else if (message.type === 'initial_snapshot_download')
      tables.push(...(await loadFrames(address, owner, message)).map(row => row.table))
    else if (message.type === 'initial_batch') tables.push(message.table as string)
    else if (message.type === 'initial_batch_download' && tables.length === 0) {
      // The first file cannot be loaded, and its rows come over the socket.
      socket.send({ type: 'initial_download_fallback', download_id: message.download_id })
      // An ack here would confirm the very mark that the server waits for, and the rows would
      // count as stored instead of being sent again over the socket.
      continue
    } else tables.push(message.table as string)
    if (message) socket.send({ type: 'ack', wm: message.snap_wm })
  }
  // A branch's first payment methods are one batch, or three rows of a file.
  expect(tables).toContain('pos_v3_payment_methods')
  expect(tables.filter(table => table !== 'pos_v3_payment_methods').sort()).toEqual([
    'accounts',
    'branches',
    'business_users',
    'businesses',
    'employees',
    'held_bills',
    'products',
    'refunds',
    'sale_items',
    'sales',
    'sales',
    'user_permissions',
    'users',
  ])
  expect(await socket.next('initial_done')).toMatchObject({ epoch, changes_wm0 })
  expect(await socket.next('changes_batch')).toMatchObject({ live: true })
})

test('many older devices of a founder wait for each other, and those of others for none of them', async () => {
  const shop = await openShop()
  const { address, owner, database } = shop
  const download = async (caller = owner) => (await startDownload(address, caller, { features: [] })).socket
  const crowd = await Promise.all(Array.from({ length: 8 }, () => download()))
  // A first batch proves that the device has its turn. None of the eight acknowledges it, so they
  // keep all the turns that one founder may have.
  for (const socket of crowd) await socket.next('initial_batch')
  const ninth = await download()
  const business = await owner.call('POST', '/api/v1/branches/businesses', businessForm(unique('second')))
  const branch = await owner.call('POST', '/api/v1/branches/branches', {
    business_id: business.body.data.id,
    branch_name: 'Main',
  })
  const place = { businessId: business.body.data.id, branchId: branch.body.data.id }
  const token = await openSession(database, owner.person.id, place, unique('till'))
  // The same person in another business still counts as the same founder, so this download has to
  // wait as well.
  const elsewhere = await download(callerOf(shop, owner.person, token))
  const neighbour = await openShop()
  await (await download(neighbour.owner)).next('initial_batch')
  // A neighbour's download has run up to its first batch meanwhile, so these two had time to get
  // something if they were not held back.
  expect([...ninth.waiting, ...elsewhere.waiting]).toEqual([])
  await crowd[0]?.close()
  await ninth.next('initial_batch')
})

test('the place of deleted files is cleared without pauses, as fast as new ones are made', async () => {
  const { database } = await testServer()
  // PostgreSQL moves large values to a separate TOAST table with its own settings, so the option
  // has to be read there and not on stream_files.
  const [stored] = await database.query<{ reloptions: string[] }>(
    `select bytes.reloptions from pg_class files join pg_class bytes on bytes.oid = files.reltoastrelid
      where files.relname = 'stream_files'`,
  )
  expect(stored?.reloptions).toEqual(['autovacuum_vacuum_cost_delay=0'])
})
