/*
 * Checks that deleting the site data is refused while an offline database or the list of unstored
 * bills holds unsent work, and that it removes everything afterwards. The stages of the one test
 * share their state, so their order matters: each refusal must leave in place what later stages
 * look for.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { IDB_NAMES } from '../../foundation/slot'
import { OFFLINE_DB_VERSION, upgradeSchema } from '../database/schema'
import { addOutboxChange } from '../outbox/testing'
import { withoutOfflineDB } from '../testing'
import { deleteSiteData } from './siteData'

/**
 * Must fit the name pattern by which `deleteSiteData` recognises offline databases; otherwise it
 * would be deleted without a look at its outbox.
 */
const OTHER_SLOT = 'TavroTestOtherOfflineDB'

beforeEach(withoutOfflineDB)

/** What another slot of the application left on this device. */
function fillOtherSlot(record: object): Promise<void> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(OTHER_SLOT, OFFLINE_DB_VERSION)
    // Runs only when the database does not exist yet, so it has to be deleted before it can be
    // filled again.
    request.onupgradeneeded = () => {
      const { result, transaction } = request
      if (!transaction) return
      upgradeSchema(result, transaction)
      transaction.objectStore('outbox').put(record)
    }
    request.onsuccess = () => {
      // A connection left open would block the deletion under test.
      request.result.close()
      resolve()
    }
    request.onerror = () => reject(request.error)
  })
}

const databases = async () => (await indexedDB.databases()).map(({ name }) => name)

test('nothing is deleted while any slot holds unsent work, and everything afterwards', async () => {
  await addOutboxChange({ entity: 'customer', action: 'create', data: {} })
  localStorage.setItem('kept', 'yes')
  const pending = 'Pending changes must finish syncing before offline data can be reset.'
  await expect(deleteSiteData()).rejects.toThrow(pending)

  await withoutOfflineDB()
  // A change that is just being sent counts as unsent too, unlike the applied one below.
  await fillOtherSlot({ id: 1, status: 'syncing' })
  await expect(deleteSiteData()).rejects.toThrow(pending)
  expect(await databases()).toContain(OTHER_SLOT)

  // Needs no `await`: requests for the same database name are handled in order, so the next open
  // waits for it.
  indexedDB.deleteDatabase(OTHER_SLOT)
  await fillOtherSlot({ id: 1, status: 'applied' })
  localStorage.setItem('tavro_app_pending_sale_commits', '[{"sale":{}}]')
  await expect(deleteSiteData()).rejects.toThrow('A bill is still being stored.')
  expect(localStorage.getItem('kept')).toBe('yes')

  localStorage.removeItem('tavro_app_pending_sale_commits')
  // As on a device that came by plain http.
  vi.stubGlobal('caches', undefined)
  onTestFinished(() => void vi.unstubAllGlobals())
  await deleteSiteData()
  expect(await databases()).not.toContain(OTHER_SLOT)
  expect(await databases()).not.toContain(IDB_NAMES.offline)
  expect(localStorage.getItem('kept')).toBeNull()
})
