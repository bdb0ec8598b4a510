/*
 * Exercises the pull side of the sync against a running test server: the download in one answer,
 * the history and change pages, the frames beneath them and the realtime socket. Each test sets up
 * a shop with two branches and writes its records straight into the database, so that it holds
 * their ids. It then reads through a route, a socket or the frame reader and compares ids. Mostly
 * the order counts as well, so a missing, doubled or misplaced record fails the test.
 */
import { expect, test, vi } from 'vitest'
import { hire, newShop } from '../../accounts/testing'
import { writeRecords } from '../../records/write'
import { testServer } from '../../testing'
import { connect } from '../../testingSockets'
import { cutAt, readFrames } from '../stream/snapshotFrames'

async function shopOfTwoBranches() {
  const server = await testServer()
  const { owner, businessId: business_id, branchId: here } = await newShop(server)
  const second = await owner.call('POST', '/api/v1/branches/branches', { business_id, branch_name: 'Second' })
  const there: number = second.body.data.id
  // All records of one call go through a single write and so belong together. The extra fields are
  // spread last and could replace even the business or branch.
  const create = (kind: 'products' | 'sales', branch_id: number, fields: object = {}, count = 1) =>
    writeRecords(server.database, business_id, async records => {
      const ids: number[] = []
      // One after another, so that the ids stand in the order of creation, which later comparisons
      // rely on.
      while (ids.length < count)
        ids.push((await records.create(kind, { business_id, branch_id, ...fields })).record.id)
      return ids
    })
  return { server, owner, business_id, here, there, create }
}

const idsOf = (rows: unknown, field = 'id') => (rows as Record<string, unknown>[]).map(row => row[field])

test('a branch comes in one answer, its older bills in pages, and what follows as changes', async () => {
  const { server, owner, business_id, here, there, create } = await shopOfTwoBranches()
  const products = await create('products', here, { product_name: 'Soap' })
  await create('products', there, { product_name: 'Rice' })
  // Its date makes this bill too old for the download, so it has to turn up in a history page
  // instead.
  const old = await create('sales', here, { created_at: '2020-01-02T03:04:05.678Z' })
  // Created and deleted within the same write. The history page is still expected to name it.
  const lineTakenOff = await writeRecords(server.database, business_id, async records => {
    const line = { business_id, branch_id: here, created_at: '2020-01-02T03:04:05.678Z' }
    const { record } = await records.create('sale_items', line)
    await records.delete('sale_items', record)
    return record.id
  })
  // More than one frame.
  const recent = await create('sales', here, {}, 2_001)

  const answer = await fetch(`${await server.listen()}/api/v1/sync/initial_all_v2?branch_id=${here}`, {
    headers: { authorization: `Bearer ${owner.token}` },
  })
  const text = await answer.text()
  const { timestamp, tables } = JSON.parse(text)
  expect(text).not.toContain('password')
  // Exact lists: they also prove that the second branch's product and the old bill are absent.
  expect([idsOf(tables.products), idsOf(tables.sales)]).toEqual([products, recent])

  const read = (path: string) => owner.call('GET', `/api/v1/sync/${path}`)
  expect(idsOf((await read('history_page?table=sales')).body.rows)).toEqual(old)
  expect(idsOf((await read('history_page?table=sale_items')).body.rows)).toEqual([lineTakenOff])
  // The timestamp of the download serves as the starting position, so just the sale written after
  // it may come back.
  const later = await create('sales', here)
  expect(idsOf((await read(`changes?since=${timestamp}`)).body.changes, 'entity_id')).toEqual(later)
  // Each path ends in "?" or "&", so that branch_id can be appended to it.
  for (const path of ['initial_all_v2?', 'history_page?table=sales&', `changes?since=${timestamp}&`])
    expect((await read(`${path}branch_id=${there}`)).status, path).toBe(412)
})

test('large records come in frames that the server sends off in a moment, each record once', async () => {
  const { server, business_id, here, create } = await shopOfTwoBranches()
  // Twelve notes of 900,000 characters make 10.8 million, which takes at least three frames below
  // 5 million each. The small sales before and after show that order survives the cuts.
  const ids = [
    ...(await create('sales', here)),
    ...(await create('sales', here, { notes: 'x'.repeat(900_000) }, 12)),
    ...(await create('sales', here, {}, 3)),
  ]
  const place = { businessId: business_id, branchId: here }
  const frames = readFrames(server.database, place, cutAt(new Date()), { steps: [{ kind: 'sales' }] })
  const sent: unknown[] = []
  for await (const { rows } of frames) {
    expect(rows.length).toBeLessThan(5_000_000)
    sent.push(...idsOf(JSON.parse(rows)))
  }
  expect(sent).toEqual(ids)
})

test('large records are read a few at a time, each comes once, and together what was written together', async () => {
  const { server, owner, business_id, here, create } = await shopOfTwoBranches()
  const ask = async (path: string, body?: object) =>
    (await owner.call(body ? 'POST' : 'GET', `/api/v1/sync/${path}`, body)).body
  // Read while there are no sales yet. It gives the position from which the loop below starts.
  let page = await ask('changes?since=2020-01-01T00:00:00.000')
  const large = { notes: 'x'.repeat(900_000), created_at: '2020-01-02T03:04:05.678Z' }
  // Four separate writes of three sales each; the grouping matters for the pages expected below.
  const [one, two, three, four] = [
    await create('sales', here, large, 3),
    await create('sales', here, large, 3),
    await create('sales', here, large, 3),
    await create('sales', here, large, 3),
  ]
  const ids = [...one, ...two, ...three, ...four]
  // Set up after the writes, so that it records just the queries made for reading.
  const query = vi.spyOn(server.database, 'query')

  const changes: unknown[] = []
  // The flag is set by hand to enter the loop. The push runs after each request and before
  // has_more is looked at, so the last page is counted too.
  for (page.has_more = true; page.has_more; changes.push(idsOf(page.changes, 'entity_id')))
    page = await ask(`changes?since=${page.next_since}&cursor_id=${page.next_cursor_id}&limit=5000`)
  // Despite the limit of 5000, a page ends after two writes, 6 × 900,000 = 5.4 million characters,
  // and never in the middle of one.
  expect(changes).toEqual([
    [...one, ...two],
    [...three, ...four],
  ])
  const history: unknown[] = []
  for (page = { has_more: true, next_after_id: 0 }; page.has_more; history.push(...idsOf(page.rows)))
    page = await ask(`history_page?table=sales&after_id=${page.next_after_id}&limit=5000`)
  expect(history).toEqual(ids)
  expect(idsOf((await ask('pull-missing', { table: 'sales', ids })).rows)).toEqual(ids)
  const records = ids.map(id => ({ kind: 'sales', id, local_id: null }))
  // Asked for by name, they come in any order.
  const asked = idsOf((await ask('records', { business_id, records })).rows, 'entity_id')
  // Compared as numbers, since sort without a function would order them as text.
  expect(asked.map(Number).sort((a, b) => a - b)).toEqual(ids)

  // The spy holds promises, so they are awaited first. All twelve sales in one result would exceed
  // the bound with 10.8 million characters.
  const answers = await Promise.all(query.mock.results.map(({ value }) => value))
  expect(Math.max(...answers.map(rows => JSON.stringify(rows).length))).toBeLessThan(10_000_000)
})

test('the realtime socket brings the changes of its branch without a gap, and only to those who ask', async () => {
  const { server, owner, business_id, here, there, create } = await shopOfTwoBranches()
  const cashier = await hire(server, business_id, here, 'cashier')
  const address = await server.listen()
  const asking = await connect(address, '/api/v1/sync/ws', cashier.token)
  const silent = await connect(address, '/api/v1/sync/ws', owner.token)
  const { body: page } = await cashier.call('GET', '/api/v1/sync/changes?since=2020-01-01T00:00:00.000')
  // Written between the HTTP page and the request on the socket: the gap that the first answer has
  // to close.
  const missed = await create('sales', here)

  asking.send({ type: 'request_sync', since: page.next_since, cursor_id: page.next_cursor_id })
  const first = await asking.next('sync_changes')
  expect(first).toMatchObject({ business_id, branch_id: here, cursor_id: page.next_cursor_id })
  expect(idsOf(first.changes, 'entity_id')).toEqual(missed)

  // The other branch's sale comes first and must cause no message. The next one therefore still
  // begins at the number where the first ended.
  await create('sales', there)
  const live = await create('sales', here)
  const second = await asking.next('sync_changes')
  expect([second.cursor_id, idsOf(second.changes, 'entity_id')]).toEqual([first.next_cursor_id, live])
  expect(idsOf(silent.waiting, 'type')).not.toContain('sync_changes')

  // No change has a number this high, so no position is found and the answer carries neither
  // cursor nor branch.
  asking.send({ type: 'request_sync', since: page.next_since, cursor_id: 1e12 })
  expect(await asking.next('sync_changes')).toEqual({ type: 'sync_changes', changes: [] })
})

test('who may enter one branch only does not get the whole business by naming no branch', async () => {
  const { server, business_id, here, there, create } = await shopOfTwoBranches()
  const cashier = await hire(server, business_id, here, 'cashier')
  const socket = await connect(await server.listen(), '/api/v1/sync/ws', cashier.token)
  const { body: page } = await cashier.call('GET', '/api/v1/sync/changes?since=2020-01-01T00:00:00.000')
  await create('sales', there)
  // This names the business but no branch. Waiting for the acknowledgement makes sure that it has
  // been handled before the changes are requested.
  socket.send({ type: 'heartbeat', business_id })
  await socket.next('heartbeat_ack')
  socket.send({ type: 'request_sync', since: page.next_since, cursor_id: page.next_cursor_id })
  // The first answer is sent even when nothing in it concerns the branch, which is why an empty
  // list arrives here.
  expect(await socket.next('sync_changes')).toMatchObject({ branch_id: here, changes: [] })
})
