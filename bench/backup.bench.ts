/*
 * Times making and restoring an offline backup against a plain JSON dump of the `tables` store.
 * The shop is filled once, and both files are made before the restores begin, because those write
 * to the store that the files are read from.
 */
import { test } from 'vitest'
import { openShop, syncedLine, syncedSale } from '../app/data/sales/testing'
import { readOfflineBackup } from '../app/settings/backup/backupFile'
import { createOfflineBackup } from '../app/settings/backup/createBackup'
import { restoreOfflineBackup } from '../app/settings/backup/offlineBackup'
import { bulkUpsert } from '../app/storage/database/bulk'
import { openOfflineDB } from '../app/storage/database/connection'
import { allOrNothing, answer } from '../app/storage/database/requests'
import { compare } from './compare'

const BILLS = 10_000

async function readBare(): Promise<Blob> {
  const rows = await answer((await openOfflineDB()).transaction('tables').objectStore('tables').getAll())
  return new Blob([JSON.stringify(rows, null, 2)])
}

/**
 * The file is parsed before the transaction opens, since IndexedDB commits one that is left
 * without requests. Clearing and writing share that transaction, and strict durability makes it
 * wait for the disk.
 */
async function writeBare(file: Blob): Promise<void> {
  const rows: object[] = JSON.parse(await file.text())
  const transaction = (await openOfflineDB()).transaction('tables', 'readwrite', { durability: 'strict' })
  await allOrNothing(transaction, () => {
    const store = transaction.objectStore('tables')
    store.clear()
    for (const row of rows) store.put(row)
  })
}

test('backup', { timeout: 600_000 }, async () => {
  await openShop()
  // Line ids leave room for the digit: bill 7 has 71 to 73 and bill 8 starts at 81. That makes
  // 40,000 rows in all.
  const bill = (id: number) => [syncedSale(id), ...[1, 2, 3].map(line => syncedLine(id * 10 + line, id))]
  await bulkUpsert('tables', Array.from({ length: BILLS }, (_, index) => bill(index + 1)).flat())

  const backUp = async () => (await createOfflineBackup()).file
  await compare('A backup of 10,000 bills of three lines', { ours: backUp, bare: readBare }, 3)
  // Made outside the timing, so that the restore is measured without the cost of the backup.
  const [file, bareFile] = [await backUp(), await readBare()]
  await compare(
    'Restoring it',
    {
      ours: async () => restoreOfflineBackup(await readOfflineBackup(file)),
      bare: () => writeBare(bareFile),
    },
    1,
  )
})
