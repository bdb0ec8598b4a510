/*
 * Tries backup and restore against a real browser database, from the making of the file to reading
 * it and writing it back. Each test starts with an open shop and one supplier not yet sent, so the
 * outbox already holds one entry, which the expected counts include. Most tests compare the stores
 * before and after, since a restore must either bring back everything or change nothing. The last
 * one needs no database and checks when the reminder is due.
 */
import { beforeEach, expect, test } from 'vitest'
import { saveRecords } from '../../data/records/saveRecords'
import { openShop, syncedSale } from '../../data/sales/testing'
import { fill, shop } from '../../storage/commits/testing'
import { PENDING_SALES } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'
import { withoutOfflineDB } from '../../storage/testing'
import { digestOf } from '../../sync/integrity/localDigest'
import { readLocalLines } from '../../sync/integrity/localLines'
import { readOfflineBackup } from './backupFile'
import { createOfflineBackup } from './createBackup'
import { changesLostBy, restoreOfflineBackup } from './offlineBackup'
import { msUntilNextReminderCheck, shouldShowOutboxBackupReminder } from './reminder'

const addSupplier = (supplier_name: string) =>
  saveRecords(records => records.create('suppliers', { supplier_name }))
const readFile = async (file: Blob) => JSON.parse(await file.text())
/**
 * Reads the database by making a backup of it, and keeps only the stores, so that two moments can
 * be compared.
 */
const stored = async () => (await readFile((await createOfflineBackup()).file)).stores
const pendingSale = (id: string) => ({ pk: `${PENDING_SALES}:local:${id}`, table: PENDING_SALES })
/**
 * Digests of the local lines, a second measure that does not go through the backup file. No window
 * of days is set, so old sales count too.
 */
const digests = () =>
  Promise.all(
    (['products', 'sales'] as const).map(async table =>
      digestOf(table, await readLocalLines(table, shop, { windowDays: null })),
    ),
  )

beforeEach(async () => {
  await openShop()
  // Letters outside ASCII, quotes and a line break must all survive the way through JSON.
  await addSupplier('සිරි "Traders"\n')
})

test('a backup comes back on an empty device as it was; paid bills on their way stay where they are', async () => {
  const sales = Array.from({ length: 501 }, (_, index) => syncedSale(index + 1))
  await fill({ tables: [...sales, pendingSale('then')] })
  const [{ file, counts }, before] = [await createOfflineBackup(), await digests()]
  const content = await readFile(file)
  // The text must be exactly what JSON.stringify gives for the whole, down to the indents.
  expect(await file.text()).toBe(JSON.stringify(content, null, 2))
  expect(content).toMatchObject({ counts, stores: { tables: { length: counts.tables } } })
  expect(before.map(({ count }) => count)).toEqual([2, 501])

  await withoutOfflineDB()
  // The emptied device has a pending sale of its own. It must still be there after the restore,
  // and "then", which was pending when the file was made, must not come back.
  await fill({ tables: [pendingSale('now')] })
  expect(await restoreOfflineBackup(await readOfflineBackup(file))).toEqual(counts)
  expect(await digests()).toEqual(before)
  expect(await stored()).toEqual(content.stores)
  const pending = await writeTogether(['tables'], tx => tx.getAllByIndex('tables', 'table', PENDING_SALES))
  expect(pending).toEqual([pendingSale('now')])
})

test('a restore says how far it is, and one that is ended leaves everything as it was', async () => {
  await fill({ tables: Array.from({ length: 1_000 }, (_, index) => syncedSale(index + 1)) })
  const file = await readOfflineBackup((await createOfflineBackup()).file)
  await addSupplier('After the backup')
  // The supplier added since is in `lost`, so the restore is not refused for it and gets as far as
  // being ended.
  const [before, lost] = [await stored(), await changesLostBy(file)]

  const ending = new AbortController()
  const shares: number[] = []
  // push returns the new length, so the fourth report of progress ends the restore.
  const onProgress = (share: number) => void (shares.push(share) === 4 && ending.abort())
  const steps = { signal: ending.signal, onProgress }
  await expect(restoreOfflineBackup(file, lost, steps)).rejects.toThrow('abort')
  // Equal only if no share is repeated and none is lower than the one before.
  expect(shares).toEqual([...new Set(shares)].sort())
  // The stop must come after real progress, or the test would not show that writes are taken back.
  expect(shares[3]).toBeGreaterThan(0)
  expect(await stored()).toEqual(before)
})

const type = 'varnella-pos-offline-backup'

test('a device that has long been offline, and has the longest outbox, gets its file too', async () => {
  const entry = { entity: 'sale', action: 'create', status: 'pending', created_at: '', updated_at: '' }
  await fill({ outbox: Array.from({ length: 21_000 }, () => ({ ...entry })) })
  // The 21,000 entries and the supplier from beforeEach.
  expect((await createOfflineBackup()).pending).toBe(21_001)
})

test('what is sold while the file is made is in it whole, once, and one that is ended leaves none', async () => {
  await fill({ tables: Array.from({ length: 1_500 }, (_, index) => syncedSale(index + 1)) })
  const ending = new AbortController()
  let sold = 0
  const { file } = await createOfflineBackup({
    // Three suppliers are saved while the file is being made, without waiting for them, so their
    // writes fall between its reads.
    onProgress: () => void (sold < 3 && addSupplier(`Sold meanwhile ${++sold}`)),
  })
  const { stores } = await readFile(file)
  const keys = stores.tables.map((row: { pk: string }) => row.pk)
  expect(new Set(keys).size).toBe(keys.length)
  // A change in the outbox without its record, or the reverse, would be half a sale. Each entry's
  // local_id must therefore appear in the key of some row.
  for (const entry of stores.outbox) expect(keys).toContainEqual(expect.stringContaining(entry.local_id))
  // The three saved meanwhile and the one from beforeEach.
  expect(stores.outbox).toHaveLength(4)

  const onProgress = () => ending.abort()
  await expect(createOfflineBackup({ signal: ending.signal, onProgress })).rejects.toThrow('abort')
})

// The first four are turned down for their form. The last two look right from outside and fail
// only at a row: one is an empty row, the other has `true` as its key, which IndexedDB does not
// accept.
test.each([
  [`{"type": "${type}", "stores": {"meta": [`, 'Backup file is not valid JSON'],
  ['null', 'Invalid backup file type'],
  ['{"type": "other", "stores": {}}', 'Invalid backup file type'],
  [`{"type": "${type}", "stores": []}`, 'Backup file does not contain stores data'],
  [`{"type": "${type}", "stores": {"stock_layers": [{}]}}`, 'Failed writing row into "stock_layers"'],
  [`{"type": "${type}", "stores": {"products": [{"pk": true}]}}`, 'key'],
])('the file %s changes nothing', async (text, message) => {
  // Taken before the file is read, so that reading and restoring are both covered.
  const before = await stored()
  const restore = async () => {
    const file = await readOfflineBackup(new Blob([text]))
    await restoreOfflineBackup(file, await changesLostBy(file))
  }
  await expect(restore()).rejects.toThrow(message)
  expect(await stored()).toEqual(before)
})

test('no unsent change is lost that the user has not been told of', async () => {
  const file = await readOfflineBackup((await createOfflineBackup()).file)
  await addSupplier('After the backup')
  const lost = await changesLostBy(file)
  expect(lost).toMatchObject([{ data: { supplier_name: 'After the backup' } }])

  await addSupplier('While the question was open')
  // `lost` names only the first of the two new suppliers, so the restore must refuse. All three
  // entries are then still in the outbox.
  await expect(restoreOfflineBackup(file, lost)).rejects.toThrow('Nothing was replaced')
  expect((await stored()).outbox).toHaveLength(3)
})

// The second value changes the entry on the device, the third the same entry in the file. In both
// cases the id is in the file, so comparing ids alone would miss the loss.
test.each([
  ['an edit of a new record', { data: { supplier_name: 'Edited' } }, {}],
  ['what the file takes for sent', {}, { status: 'applied' }],
])('the user is told that this would be lost: %s', async (_what, here, inFile) => {
  const file = await readOfflineBackup((await createOfflineBackup()).file)
  const [entry] = (await stored()).outbox
  // As long as both sides are the same, nothing counts as lost.
  expect(await changesLostBy(file)).toEqual([])
  await fill({ outbox: [{ ...entry, ...here }] })
  const outbox = file.outbox.map(row => Object.assign({}, row, inFile))
  expect(await changesLostBy({ ...file, outbox })).toMatchObject([{ id: entry.id }])
})

// The check comes at nine in the morning: one minute away at 08:59, a whole day at 09:00 and 23
// hours at 10:00. A reminder already given that day, or no failed changes, makes it not due.
test.each([
  [2, '08:59', null, false, 1],
  [2, '09:00', '2026-03-04', true, 24 * 60],
  [2, '10:00', '2026-03-05', false, 23 * 60],
  [0, '10:00', null, false, 23 * 60],
])(
  'with %i failed changes at %s, last reminded on %s, the reminder is due: %s',
  (failed, time, last, isDue, minutes) => {
    // Without a zone the time is read as local, so the result is the same wherever the test runs.
    const now = new Date(`2026-03-05T${time}`)
    expect(shouldShowOutboxBackupReminder(failed, now, last)).toBe(isDue)
    expect(msUntilNextReminderCheck(now)).toBe(minutes * 60_000)
  },
)
