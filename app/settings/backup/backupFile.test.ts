/*
 * Proves that rows written by `backupBlob` come back unchanged from `rowsIn`, without the file
 * ever being read as one text. `storesIn` gathers the portions by store so that they can be
 * compared with the input.
 */
import { expect, test, vi } from 'vitest'
import { rowsAsText } from '../../data/reports/worker/readPortions'
import { BACKUP_TYPE, backupBlob, rowsIn } from './backupFile'

async function storesIn(file: Blob) {
  const stores: Record<string, unknown[]> = {}
  // A store can be yielded more than once, so its rows are appended and not replaced.
  for await (const [name, rows] of rowsIn(file)) stores[name] = [...(stores[name] ?? []), ...rows]
  return stores
}

test('a file that is longer than any text comes back row by row', async () => {
  // The text imitates the lines on which a row begins and ends. JSON escapes its line breaks, so
  // they must not split a row.
  const notes = 'සිරි\n      {"Traders"},\n    ],'.repeat(500)
  const sale = (id: number) => ({ pk: `sales:${id}`, notes, items: [{ id, tags: [] }], customer: {} })
  const tables = Array.from({ length: 600 }, (_, index) => sale(index))
  const stores = { tables, outbox: [{}, { id: 2 }] }
  const portion = (rows: unknown[]) => ({ text: new Blob([rowsAsText(rows)]), rows: rows.length })
  const file = await backupBlob({
    meta: [portion([])],
    tables: [portion(tables.slice(0, 500)), portion(tables.slice(500))],
    outbox: [portion(stores.outbox)],
  })
  // A reader that asks for the whole file as one string fails here.
  vi.spyOn(file, 'text').mockRejectedValue(new Error('Too long'))

  expect(file.size).toBeGreaterThan(8_000_000)
  expect(await storesIn(file)).toEqual(stores)
  // The last five characters hold both closing braces, so every row still parses and only the
  // check of the remainder fails.
  await expect(storesIn(file.slice(0, -5))).rejects.toThrow('not valid JSON')
})

test('a file that was written in another form is read too', async () => {
  const stores = { meta: [{ key: 'a' }] }
  // Without line breaks no row is recognised on the way, and all of them come from the final
  // parse.
  const file = new Blob([JSON.stringify({ type: BACKUP_TYPE, stores })])
  expect(await storesIn(file)).toEqual(stores)
})
