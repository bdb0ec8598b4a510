import { Refusal } from '../../../common/refusal'
import { emitAppEvent } from '../../foundation/events'
import { OFFLINE_STORES, type OutboxEntry, PENDING_SALES, UNSENT } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { isRecord } from '../../storage/outbox/payloadTimes'
import { type BackupSteps, type ChosenBackup, rowsIn } from './backupFile'

const STORES = Object.values(OFFLINE_STORES)

/** Paid bills that are about to become sales belong to this device and this moment: no file brings them. */
const isPendingSale = (row: unknown) => isRecord(row) && row.table === PENDING_SALES

/** Not by its number: a file of another device has the same numbers. An edited bill may still be the same entry. */
const identityOf = ({ entity, action, local_id, entity_id, created_at, data }: Partial<OutboxEntry>) =>
  JSON.stringify([entity, action, local_id ?? entity_id, created_at, data])

const isUnsent = ({ status }: Partial<OutboxEntry>) => UNSENT.some(one => one === status)

async function readLost(tx: WriteTransaction, file: ChosenBackup): Promise<OutboxEntry[]> {
  const inFile = new Set(file.outbox.filter(isRecord).filter(isUnsent).map(identityOf))
  const unsent = await Promise.all(
    UNSENT.map(status => tx.getAllByIndex<OutboxEntry>('outbox', 'status', status)),
  )
  return unsent
    .flat()
    .filter(entry => !inFile.has(identityOf(entry)))
    .sort((a, b) => a.id - b.id)
}

/** The changes that neither the server nor this file has, of whichever business. Fails when they cannot be read. */
export const changesLostBy = (file: ChosenBackup) => writeTogether(['outbox'], tx => readLost(tx, file))

/**
 * Replaces everything with the file's rows, or nothing. `givenUp` are the unsent changes that the user has agreed to
 * lose. Gives the number of rows in each store.
 */
export async function restoreOfflineBackup(
  file: ChosenBackup,
  givenUp: readonly OutboxEntry[] = [],
  steps?: BackupSteps,
): Promise<Record<string, number>> {
  const agreed = new Set(givenUp.map(({ id }) => id))
  const counts = await writeTogether(
    STORES,
    async tx => {
      if ((await readLost(tx, file)).some(({ id }) => !agreed.has(id))) {
        throw new Refusal(
          'A new change was made on this device meanwhile. Nothing was replaced; please try again.',
        )
      }
      const pendingSales = await tx.getAllByIndex('tables', 'table', PENDING_SALES)
      const counts = Object.fromEntries(STORES.map(name => [name, 0]))
      for (const name of STORES) tx.clear(name)
      const portions = rowsIn(file.file, steps)
      for (;;) {
        const { value } = await keptOpen(tx, portions.next())
        if (!value) break
        const [name, rows] = value
        const store = STORES.find(one => one === name)
        if (!store) continue
        for (const row of rows) {
          if (isPendingSale(row)) continue
          if (!isRecord(row) || !hasKey(store, row)) throw new Refusal(`Failed writing row into "${store}"`)
          tx.put(store, row)
          counts[store] = (counts[store] ?? 0) + 1
        }
      }
      for (const sale of pendingSales) tx.put('tables', sale)
      return counts
    },
    { durability: 'strict', failure: 'Backup restore transaction aborted' },
  )
  emitAppEvent('outboxChange', { restored: true })
  return counts
}

/**
 * The database ends a transaction that asks for nothing, so it is asked until the next rows are there. Its answers also
 * come after what was written before, which thus never piles up.
 */
async function keptOpen<Result>(tx: WriteTransaction, reading: Promise<Result>): Promise<Result> {
  let isRead = false
  const end = () => {
    isRead = true
  }
  reading.then(end, end)
  while (!isRead) await tx.get('meta', '')
  return reading
}

/** The outbox numbers its rows itself. */
const hasKey = (store: string, row: Record<string, unknown>) =>
  store === 'outbox' || (store === 'meta' ? row.key : row.pk) != null
