/*
 * Times the two ways in which rows of the server get into the offline database: a first download
 * in frames, and a list of single changes. The yardstick for both is `writeBare`, which puts the
 * same generated lines into the store in one plain transaction per call. The first test moves on
 * to new ids in every round, whereas the second writes the same 500 again and again.
 */
import { test } from 'vitest'
import { openOfflineDB } from '../app/storage/database/connection'
import { applyServerRows } from '../app/sync/apply/applyServerRows'
import { importSnapshotFrames } from '../app/sync/apply/importSnapshot'
import { compare } from './compare'

const ROWS = 20_000
const ROWS_PER_FRAME = 2_000
const at = '2026-03-01T09:30:00.000Z'

/** A line of a bill with all that the server sends of it. */
function line(id: number) {
  const times = { created_at: at, updated_at: at, deleted_at: null }
  const goods = { product_id: id % 500, item_code: `P${id % 500}`, product_name: `Milk powder ${id % 500}` }
  const amounts = { quantity: 2, unit_price: 1250.5, line_total: 2501, cost_price: 900, line_cost: 1800 }
  const flags = {
    is_refund: false,
    is_exchange: false,
    is_charge: false,
    is_quick_item: false,
    warranty: null,
  }
  // Four neighbouring ids share a sale: 4 to 7 give sale 2 with number N1. Only the first sale is
  // shorter, since ids start at 1 and it gets 1 to 3.
  const sale = { sale_id: 1 + (id >> 2), sale_number: `N${id >> 2}`, local_id: `line-${id}` }
  return { id, business_id: 1, branch_id: 2, ...times, ...goods, ...amounts, ...flags, ...sale }
}

async function writeBare(rows: readonly object[], table: string): Promise<void> {
  // The database is awaited before the transaction begins, and nothing is awaited between the
  // puts: an IndexedDB transaction left without requests commits by itself.
  const transaction = (await openOfflineDB()).transaction('tables', 'readwrite')
  for (const row of rows) {
    // The key carries the table name, so 'bare_items:5' and 'sale_items:5' stand side by side in
    // the same store.
    const id = Reflect.get(row, 'id')
    transaction
      .objectStore('tables')
      .put({ ...row, pk: `${table}:${id}`, table, entity: table, server_id: id })
  }
  // Settles when the whole transaction has completed, not when the last put was accepted. A failed
  // put that nobody handles aborts the transaction and so rejects here.
  await new Promise((resolve, reject) => {
    transaction.oncomplete = resolve
    transaction.onabort = reject
  })
}

const lines = (from: number, count: number) => Array.from({ length: count }, (_, i) => line(from + i + 1))

test('first download', { timeout: 300_000 }, async () => {
  const download = async (start: number, write: (rows: ReturnType<typeof lines>) => Promise<unknown>) => {
    // Round 1 starts at 20,000 and writes ids 20,001 to 22,000 as its first of ten frames. Each
    // frame is awaited before the next is made.
    for (let from = 0; from < ROWS; from += ROWS_PER_FRAME) await write(lines(start + from, ROWS_PER_FRAME))
  }
  await compare(
    `First download of ${ROWS} sale lines`,
    {
      ours: round => download(round * ROWS, rows => importSnapshotFrames([{ table: 'sale_items', rows }], 1)),
      bare: round => download(round * ROWS, rows => writeBare(rows, 'bare_items')),
    },
    3,
  )
})

test('changes', { timeout: 300_000 }, async () => {
  const changes = lines(0, 500).map(data => ({
    entity: 'sale_items',
    entity_id: data.id,
    action: 'update',
    data,
  }))
  await compare(
    '500 changes of stored lines',
    {
      ours: () => applyServerRows(changes, { road: 'server' }),
      bare: () => writeBare(lines(0, 500), 'sale_items'),
    },
    10,
  )
})
