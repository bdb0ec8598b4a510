/*
 * Compares a device's copy with the server's over the routes and the change stream, and checks
 * that just the differing rows travel. comparedShop fills a shop with odd records and loads them
 * as a device would; its linesOf turns the downloaded rows into compared lines, from which the
 * tests work out the digests and hashes they expect of the server. On the stream a batch has to be
 * confirmed with its own snap_wm before the next one comes, so a test sends an ack wherever it
 * wants to go on. The last test needs no server and puts a fake query under readHashes.
 */
import { expect, test, vi } from 'vitest'
import {
  comparedLine,
  INTEGRITY_TABLES,
  type IntegrityTable,
  sha256Hex,
} from '../../../common/records/fingerprints'
import { hire } from '../../accounts/testing'
import { askFor } from '../../database/askers'
import type { Queries } from '../../database/database'
import { writeRecords } from '../../records/write'
import { pushingShop, sale } from '../push/testing'
import { loadFrames, startDownload } from '../stream/testing'
import { readHashes } from './compare'

/**
 * A table added to INTEGRITY_TABLES joins the digest test by itself.
 */
const TABLES = Object.keys(INTEGRITY_TABLES) as IntegrityTable[]
const days = (count: number) => new Date(Date.now() - count * 24 * 3600_000).toISOString()

/** A shop with records of every compared table, some of them odd, and a device that has just loaded them. */
async function comparedShop() {
  const shop = await pushingShop()
  const { server, place, owner, push, addProduct } = shop
  // Spaces at the ends, a tab, quotes, an accented letter, keys out of order and a word where a
  // yes or no belongs: the server's line and the device's have to come out alike for such values,
  // or the fingerprints differ.
  const soap = await addProduct({
    product_name: ' Soap\t"50 g" ',
    tags: { b: [1.5], a: 'é' },
    is_active: 'yes',
  })
  // In floating point 0.1 + 0.2 is 0.30000000000000004, so this price shows whether both sides
  // write a number with the same digits.
  await push([
    sale(soap, 3),
    { entity: 'customer', action: 'create', local_id: 'c-1', data: { customer_name: 'Nimal' } },
    { entity: 'product', action: 'update', entity_id: soap, data: { selling_price: 0.1 + 0.2, brand: null } },
  ])
  const { business_id } = place
  const written = await writeRecords(server.database, business_id, async records => {
    const add = async (kind: 'sales' | 'held_bills' | 'cash_registers' | 'sale_items', fields: object) =>
      (await records.create(kind, { ...place, ...fields })).record
    // Forty days back lies outside the seven days asked for below and outside the usual window of
    // sales too, so the digests count only the sale pushed above.
    const oldSale = await add('sales', { created_at: days(40), sale_number: 'old' })
    await add('sale_items', { sale_id: oldSale.id, quantity: '2.50' })
    // Neither a closing time that is the text 'null' nor a status updated to undefined may cost a
    // register its line: the second test counts on two.
    await add('cash_registers', { status: 'closed', closed_at: 'null', cashier_id: '7' })
    const register = await add('cash_registers', { status: 'open' })
    const closed_at = records.time.toISOString()
    await records.update('cash_registers', register, { closed_at, status: undefined })
    // Of these three bills just one ends up with a line, as the second test asserts. Rows without
    // a fingerprint are left out of counts, hashes and digests.
    await add('held_bills', { status: ' ', user_id: 7 })
    await add('held_bills', { status: 'deleted' })
    await records.delete('held_bills', await add('held_bills', { status: 'held' }))
    return { oldSale }
  })

  const address = await server.listen()
  const { socket } = await startDownload(address, owner)
  const rows: Record<string, unknown>[] = []
  for (const _stage of [1, 2, 3]) {
    const stage = await socket.next('initial_stage_download')
    rows.push(...(await loadFrames(address, owner, stage)))
    socket.send({ type: 'ack', wm: stage.snap_wm })
  }
  // A row for which comparedLine gives nothing drops out through the empty list, as the server
  // skips rows without a fingerprint.
  const linesOf = (table: IntegrityTable, isWanted = (_row: Record<string, unknown>) => true) =>
    rows
      .filter(row => row.table === table && isWanted(row))
      .flatMap(row => comparedLine(table, Number(row.id), row) ?? [])
  return { ...shop, ...written, socket, soap, linesOf }
}

/**
 * The server joins its lines with a line break in order of id, so these have to be in that order
 * too: the same lines in another order give another fingerprint.
 */
const fingerprintOf = (lines: string[]) => sha256Hex(lines.join('\n'))
/**
 * A line begins with its id, and parseInt stops at the first character that is no digit.
 */
const hashes = (lines: string[]) => lines.map(line => ({ id: Number.parseInt(line, 10), h: sha256Hex(line) }))

test('a device that has just loaded its data has the digests of the server', async () => {
  const { server, owner, place, oldSale, linesOf, socket } = await comparedShop()
  const { body } = await owner.call('GET', `/api/v1/sync/integrity?tables=${TABLES},people`)
  // Sales have a window even when no days are asked for. The device has loaded the old sale as
  // well, so only their count is checked, below.
  for (const table of TABLES.filter(table => table !== 'sales')) {
    const lines = linesOf(table)
    expect(body.tables[table], table).toMatchObject({
      count: lines.length,
      fingerprint: fingerprintOf(lines),
    })
  }
  expect(body.tables.sales).toMatchObject({ count: 1 })
  // An unknown name gets an entry of its own instead of failing the whole request.
  expect(body.tables.people).toEqual({ error: 'unknown_table' })

  // Days asked for hold for the lines of a sale too.
  socket.send({
    type: 'integrity_digest',
    request_id: 'a',
    tables: ['sales', 'sale_items', 'products'],
    window_days: 7,
  })
  // The server goes by the date of the sale, looked up through sale_id, so the line of the old
  // sale drops out and one of two is left.
  const recent = linesOf('sale_items', row => row.sale_id !== oldSale.id)
  expect((await socket.next('integrity_digest')).tables).toMatchObject({
    sales: { count: 1 },
    sale_items: { count: 1, fingerprint: fingerprintOf(recent) },
    products: { count: 1 },
  })

  const second = await owner.call('POST', '/api/v1/branches/branches', {
    business_id: place.business_id,
    branch_name: 'Second',
  })
  const elsewhere = await hire(server, place.business_id, second.body.data.id, 'cashier')
  const there = await elsewhere.call('GET', '/api/v1/sync/integrity')
  // The products belong to the first branch, so a cashier of the second finds none. Without rows
  // the query gives 0 as max_id, not null.
  expect(there.body.tables.products).toMatchObject({ count: 0, max_id: 0 })
})

test('a device gets exactly the rows that it lacks or holds differently', async () => {
  const { owner, soap, linesOf, socket } = await comparedShop()
  const products = linesOf('products')
  const [paid, ...bills] = linesOf('held_bills')
  expect(bills).toEqual([])
  const registers = hashes(linesOf('cash_registers'))

  // The soap has a hash that can't match, so it counts as changed. The server finds no product
  // with id 1, so that one is surplus and only raises total_missing_on_server to 1.
  const changed = [
    { id: soap, h: 'other' },
    { id: 1, h: 'only here' },
  ]
  // The digest of held bills matches, so their hashes are not needed. The other two tables come
  // without a digest, which never equals the server's, and go on to the hashes: the register left
  // out by slice is the missing one.
  const { body: check } = await owner.call('POST', '/api/v1/sync/check', {
    machine_id: 'till',
    tables: ['products', 'cash_registers', 'held_bills'],
    local_digests: { held_bills: { count: 1, fingerprint: fingerprintOf([String(paid)]) } },
    local_hashes: { products: changed, cash_registers: registers.slice(1) },
  })
  expect(check).toMatchObject({
    checked: true,
    in_sync: false,
    tables: {
      products: { missing_on_client_ids: [], changed_conflict_ids: [soap] },
      cash_registers: { missing_on_client_ids: [registers[0]?.id], changed_conflict_ids: [] },
      held_bills: { missing_on_client_ids: [], changed_conflict_ids: [] },
    },
    total_missing_on_server: 1,
  })

  socket.send({
    type: 'integrity_v2_start',
    request_id: 'b',
    digests: { products: { count: 2, fingerprint: 'other' } },
    local_hashes: { products: changed, cash_registers: [] },
    tables: ['products', 'cash_registers'],
    window_days: 7,
    batch_size: 1,
  })
  // local_count is taken from the digest that the device sent, 0 where it sent none. need_ids adds
  // up missing and changed rows: 1 soap and 2 registers make 3. The surplus id 1 is not among
  // them, since the server has no row to send for it.
  expect(await socket.next('integrity_v2_totals')).toMatchObject({
    matched: [],
    mismatched: [
      { table: 'products', local_count: 2, server_count: 1, need_ids: 1 },
      { table: 'cash_registers', local_count: 0, server_count: 2, need_ids: 2 },
    ],
    need_total: 3,
  })
  const repaired: unknown[] = []
  // A batch_size of 1 turns the 3 needed rows into 3 batches, in the order in which the tables
  // were named.
  for (const _batch of [1, 2, 3]) {
    const { table, rows, snap_wm } = await socket.next('integrity_v2_batch')
    // The next one waits until this one is stored.
    expect(socket.waiting.filter(message => message.type === 'integrity_v2_batch')).toEqual([])
    repaired.push(...(rows as { id: number }[]).map(row => `${table}:${row.id}`))
    socket.send({ type: 'ack', wm: snap_wm })
  }
  expect(repaired).toEqual([`products:${soap}`, ...registers.map(row => `cash_registers:${row.id}`)])
  expect(await socket.next('integrity_v2_done')).toMatchObject({ request_id: 'b', repaired_ids: 3 })

  // Id 1 is asked for too, but there is no such row: the answer is just the soap.
  socket.send({ type: 'integrity_rows', request_id: 'c', table: 'products', ids: [soap, 1] })
  const { rows } = (await socket.next('integrity_rows')) as { rows: Record<string, unknown>[] }
  expect(rows.map(row => comparedLine('products', Number(row.id), row))).toEqual(products)
  expect(rows[0]).toHaveProperty('_stock_snapshot_at')
  socket.send({ type: 'integrity_hashes', request_id: 'd', table: 'products' })
  expect(await socket.next('integrity_hashes')).toMatchObject({ rows: hashes(products), done: true })
})

test('a device that missed a deletion is told of it, also when it has given up on an earlier answer', async () => {
  const { soap, push, place, socket, owner } = await comparedShop()
  // The server keeps the deleted row without a fingerprint, so it is no longer among the compared
  // hashes and is looked up separately.
  await push([{ entity: 'product', action: 'delete', entity_id: soap, data: place }])
  const local_hashes = { products: [{ id: soap, h: 'still sold here' }] }
  const question = { digests: {}, local_hashes, tables: ['products'], window_days: 7, batch_size: 10 }
  for (const request_id of ['first', 'second']) {
    // The second start opens no second comparison. It replaces the question and wakes the wait for
    // the first batch, whose loop then stops and turns to the new question.
    socket.send({ type: 'integrity_v2_start', request_id, ...question })
    // The first is never confirmed: the device could not store it.
    const { rows, ...batch } = await socket.next('integrity_v2_batch')
    expect(batch).toMatchObject({ request_id, table: 'products' })
    expect(rows).toMatchObject([{ id: soap, deleted_at: expect.any(String) }])
    if (request_id === 'second') socket.send({ type: 'ack', wm: batch.snap_wm })
  }
  expect(await socket.next('integrity_v2_done')).toMatchObject({ request_id: 'second', repaired_ids: 1 })

  const check = { tables: ['products'], local_digests: {}, local_hashes }
  const { body } = await owner.call('POST', '/api/v1/sync/check', check)
  // An id found among the deleted rows is taken off the surplus: 1 changed, and 1 - 1 = 0 missing
  // on the server.
  expect(body).toMatchObject({ total_changed_conflicts: 1, total_missing_on_server: 0 })
})

test('a table that is named again and again is read once', async () => {
  const { server, owner } = await pushingShop()
  const tables = Array(500).fill('sales')
  const query = vi.spyOn(server.database, 'query')
  await owner.call('GET', `/api/v1/sync/integrity?tables=${tables}`)
  await owner.call('POST', '/api/v1/sync/check', { tables, local_digests: {}, local_hashes: {} })
  // Only the query for digests contains string_agg. One read for each of the two requests makes 2;
  // the hashes that the check reads afterwards come from another query.
  expect(query.mock.calls.filter(([sql]) => sql.includes('string_agg'))).toHaveLength(2)
})

test('what a device lacks comes in small batches, since each stays in memory until it is stored', async () => {
  const { server, place, socket } = await comparedShop()
  await writeRecords(server.database, place.business_id, async records => {
    for (let count = 0; count < 100; count++)
      await records.create('products', { ...place, notes: 'x'.repeat(10_000) })
  })
  // By batch_size all 100 rows would fit into one batch, with about 1,000,000 bytes of notes. The
  // limit of 400,000 bytes a batch is reached at about 40 rows, hence fewer than 50.
  const question = { digests: {}, local_hashes: {}, tables: ['products'], window_days: 7, batch_size: 1000 }
  socket.send({ type: 'integrity_v2_start', request_id: 'all', ...question })
  const { rows } = (await socket.next('integrity_v2_batch')) as { rows: unknown[] }
  expect(rows.length).toBeLessThan(50)
})

test('whoever compares in many businesses waits for his own, and nobody else for all of them', async () => {
  const compared: unknown[] = []
  // The business is the first parameter of the query, so this records the order in which
  // comparisons reach the database. No rows come back, so the pause after long lists plays no
  // part.
  const query = async (_sql: string, [businessId]: unknown[]) => {
    compared.push(businessId)
    return []
  }
  const compare = (founder: string, businessId: number) => {
    const place = { businessId, branchId: null }
    return askFor([founder], () => readHashes({ queries: { query } as Queries, place, table: 'products' }))
  }
  await Promise.all([compare('one', 1), compare('one', 2), compare('one', 3), compare('other', 4)])
  // Business 4 was asked for last but goes second, because its asker has nothing else running,
  // while 2 and 3 wait behind 1, which has the same asker.
  expect(compared).toEqual([1, 4, 2, 3])
})
