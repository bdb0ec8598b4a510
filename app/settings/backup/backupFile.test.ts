import { expect, test, vi } from 'vitest'
import { BACKUP_TYPE, backupBlob, readOfflineBackup } from './backupFile'

test('a file that is longer than any text comes back row by row', async () => {
  const notes = 'සිරි\n      {"Traders"},\n    ],'.repeat(500)
  const sale = (id: number) => ({ pk: `sales:${id}`, notes, items: [{ id, tags: [] }], customer: {} })
  const tables = Array.from({ length: 600 }, (_, index) => sale(index))
  const stores = { meta: [], tables, outbox: [{}, { id: 2 }] }
  const head = {
    type: BACKUP_TYPE,
    schemaVersion: 1,
    dbName: 'pos',
    createdAt: '2026-03-05T10:00:00.000Z',
  } as const
  const file = backupBlob({ ...head, stores, counts: { meta: 0, tables: 600, outbox: 2 } })
  vi.spyOn(file, 'text').mockRejectedValue(new Error('Too long'))

  expect(file.size).toBeGreaterThan(8_000_000)
  expect(await readOfflineBackup(file)).toEqual({ stores })
  await expect(readOfflineBackup(file.slice(0, -5))).rejects.toThrow('not valid JSON')
})

test('a file that was written in another form is read too', async () => {
  const stores = { meta: [{ key: 'a' }], outbox: [] }
  const file = new Blob([JSON.stringify({ type: BACKUP_TYPE, stores })])
  expect(await readOfflineBackup(file)).toEqual({ stores })
})
