/*
 * Sets up one shop with two branches and calls the read routes as the owner in the first branch
 * and as a cashier in the second. Both ask for the same records, so a row given to the wrong
 * branch breaks a comparison. At the end it pages through the changes until none are left, then
 * asks once more from the last position.
 */
import { expect, test } from 'vitest'
import { hire, newShop } from '../accounts/testing'
import { writeRecords } from '../records/write'
import { testServer } from '../testing'

test('devices read lines, held bills, history, people and changes of their own branch', async () => {
  const server = await testServer()
  const { owner, businessId: business_id, branchId: branch_id } = await newShop(server)
  const second = await owner.call('POST', '/api/v1/branches/branches', { business_id, branch_name: 'Second' })
  const elsewhere = await hire(server, business_id, second.body.data.id, 'cashier')
  const place = { business_id, branch_id }
  const { sale, line, held } = await writeRecords(server.database, business_id, async records => {
    const { record: sale } = await records.create('sales', {
      ...place,
      created_at: '2026-01-02T03:04:05.678Z',
    })
    const { record: line } = await records.create('sale_items', { ...place, sale_id: sale.id })
    const { record: held } = await records.create('held_bills', place)
    // Created and deleted within one write, this bill stands for a closed one: missing from the
    // plain list, present with include_deleted=1.
    await records.delete('held_bills', (await records.create('held_bills', place)).record)
    return { sale, line, held }
  })

  const read = async (caller: typeof owner, path: string) =>
    (await caller.call('GET', `/api/v1/sync/${path}`)).body
  expect(await read(owner, `sale_items?sale_ids=${sale.id},5&_rt=1`)).toEqual({ sale_items: [line] })
  expect(await read(elsewhere, `sale_items?sale_ids=${sale.id}`)).toEqual({ sale_items: [] })
  expect(await read(owner, 'held_bills')).toEqual({ held_bills: [held] })
  const withClosed = await read(owner, 'held_bills?include_deleted=1&deleted_within_days=90')
  expect(withClosed.held_bills).toMatchObject([held, { deleted_at: expect.any(String) }])
  expect(await read(elsewhere, 'held_bills?include_deleted=1')).toEqual({ held_bills: [] })
  // One sale fills a page of limit=1, yet has_more must be false, because nothing follows it.
  expect(await read(owner, 'history_page?table=sales&limit=1')).toEqual({
    rows: [sale],
    has_more: false,
    next_after_id: sale.id,
  })
  // People are listed for the whole business, so the cashier of the second branch sees the owner
  // too.
  const { users } = await read(elsewhere, 'offline_users')
  expect(users.map((user: { id: number }) => user.id)).toEqual([owner.person.id, elsewhere.person.id])

  let position = { next_since: '2026-01-01T00:00:00.000Z', next_cursor_id: 0, has_more: true }
  const tables: string[] = []
  while (position.has_more) {
    const { next_since, next_cursor_id } = position
    const page = await read(owner, `changes?since=${next_since}&cursor_id=${next_cursor_id}&limit=2`)
    tables.push(...page.changes.map((change: { entity: string }) => change.entity))
    position = page
  }
  // Setting up the shop has left changes of its own, hence the last four. The deleted bill counts
  // once, by its newest state.
  expect(tables.slice(-4)).toEqual(['sales', 'sale_items', 'held_bills', 'held_bills'])
  expect(
    await read(owner, `changes?since=${position.next_since}&cursor_id=${position.next_cursor_id}`),
  ).toEqual({
    ...position,
    changes: [],
  })
})
