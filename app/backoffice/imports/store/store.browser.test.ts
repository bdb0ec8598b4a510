/*
 * Checks the file store and the recovery of receipts against stored data; only the `push` to the
 * server is replaced. The first test uses a random user key, so that it meets no earlier files.
 * The second first calls `withoutOfflineDB`, then writes its own markers.
 */
import { expect, test, vi } from 'vitest'
import { setMeta } from '../../../storage/database/meta'
import { withoutOfflineDB } from '../../../storage/testing'
import { recoverImportOperationsOnce } from '../sharing/recovery'
import { ImportRequestError } from '../sharing/requests'
import { SharedImportClient } from '../sharing/sharedImportClient'
import {
  deleteImportFile,
  getImportFile,
  getImportProgress,
  saveImportFile,
  saveRowRates,
  updateImportProgress,
} from './fileStore'
import { listUnsharedReceipts } from './markers'

test('rates of a row add up, a failed change stores nothing, and a deletion takes only its own file', async () => {
  const user = crypto.randomUUID()
  for (const fileId of ['a', 'b'])
    await saveImportFile(user, { fileId, name: fileId, bytes: new Uint8Array(1) })
  // Both changes start together. The second result must hold both fields, which fails if either
  // save works from an outdated read.
  const [, rates] = await Promise.all([
    saveRowRates(user, 'a', 'List:3', { calculator: { originalRate: '50' } }),
    saveRowRates(user, 'a', 'List:3', { calculator: { clearanceBasis: 'kg' } }),
  ])
  expect(rates).toEqual({ 'List:3': { calculator: { originalRate: '50', clearanceBasis: 'kg' } } })
  // The broken JSON throws inside `change`, which aborts the transaction.
  await expect(updateImportProgress(user, 'a', () => JSON.parse('{'))).rejects.toThrow(
    'File storage was interrupted.',
  )
  expect((await getImportProgress(user, 'a'))?.rowRates).toEqual(rates)

  await deleteImportFile(user, 'a')
  expect([await getImportFile(user, 'a'), await getImportProgress(user, 'a')]).toEqual([undefined, undefined])
  expect((await getImportFile(user, 'b'))?.fileId).toBe('b')
})

test('a receipt that cannot be shared keeps no other back, and one of a deleted file is given up', async () => {
  await withoutOfflineDB()
  const user = { id: 7, business_id: 1, branch_id: 2 }
  for (const id of ['broken', 'deleted', 'elsewhere', 'sound']) {
    // The user works in branch 2, so the receipt of branch 3 must be left waiting.
    const place = { user_id: 7, business_id: 1, branch_id: id === 'elsewhere' ? 3 : 2 }
    const marker = { id, fileId: id, row_id: 'List:3', quantity: 1, ...place, status: 'local_saved' }
    await setMeta(`product-import-operation:${id}`, marker)
  }
  const push = vi.spyOn(SharedImportClient.prototype, 'push').mockImplementation(async fileId => {
    if (fileId === 'sound') return {}
    throw new ImportRequestError(fileId, fileId === 'deleted' ? 404 : 500)
  })

  const pass = recoverImportOperationsOnce(user)
  // A call during a running pass gets the same promise.
  expect(recoverImportOperationsOnce(user)).toBe(pass)
  await expect(pass).rejects.toThrow('broken')
  // The 404 ends the waiting of `deleted`, while the 500 leaves `broken` for another pass.
  expect((await listUnsharedReceipts()).map(({ id }) => id)).toEqual(['broken', 'elsewhere'])
  push.mockResolvedValue({})
  // Only `broken` is left for this branch, hence 1.
  expect(await recoverImportOperationsOnce(user)).toBe(1)
})
