import { Refusal } from '../../../common/refusal'
import { saveFile } from '../../documents/files'
import { emitAppEvent } from '../../foundation/events'
import { IDB_NAMES } from '../../foundation/slot'
import { openOfflineTransaction } from '../../storage/database/connection'
import { answer } from '../../storage/database/requests'
import { OFFLINE_STORES, type OutboxEntry, PENDING_SALES, UNSENT } from '../../storage/database/schema'
import { type WriteTransaction, writeTogether } from '../../storage/database/writeTogether'
import { isRecord } from '../../storage/outbox/payloadTimes'
import {
  BACKUP_TYPE,
  backupBlob,
  type ChosenBackup,
  OFFLINE_BACKUP_SCHEMA_VERSION,
  type OfflineBackupFile,
  offlineBackupFileName,
  rowsOf,
} from './backupFile'

const STORES = Object.values(OFFLINE_STORES)

/** Paid bills that are about to become sales belong to this device and this moment: no file takes or brings them. */
const isPendingSale = (row: unknown) => isRecord(row) && row.table === PENDING_SALES

/** Read in one transaction, so that a sale of the same moment is in the file wholly or not at all. */
export async function createOfflineBackup(): Promise<OfflineBackupFile> {
  const transaction = await openOfflineTransaction(STORES, 'readonly')
  const lists = await Promise.all(
    STORES.map(async name => {
      const rows = await answer(transaction.objectStore(name).getAll(), `Failed reading store "${name}"`)
      return [name, rows.filter(row => !isPendingSale(row))] as const
    }),
  )
  return {
    type: BACKUP_TYPE,
    schemaVersion: OFFLINE_BACKUP_SCHEMA_VERSION,
    dbName: IDB_NAMES.offline,
    createdAt: new Date().toISOString(),
    stores: Object.fromEntries(lists),
    counts: Object.fromEntries(lists.map(([name, rows]) => [name, rows.length])),
  }
}

export async function downloadOfflineBackup(): Promise<OfflineBackupFile> {
  const file = await createOfflineBackup()
  await saveFile(backupBlob(file), offlineBackupFileName())
  return file
}

/** Not by its number: a file of another device has the same numbers. */
const identityOf = ({ entity, action, local_id, entity_id, created_at }: Partial<OutboxEntry>) =>
  [entity, action, local_id ?? entity_id, created_at].join(' ')

async function readLost(tx: WriteTransaction, file: ChosenBackup): Promise<OutboxEntry[]> {
  const inFile = new Set(rowsOf(file, 'outbox').filter(isRecord).map(identityOf))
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
      const counts = STORES.map(name => {
        const rows = rowsOf(file, name).filter(row => !isPendingSale(row))
        tx.clear(name)
        for (const row of rows) {
          if (!isRecord(row) || !hasKey(name, row)) throw new Refusal(`Failed writing row into "${name}"`)
          tx.put(name, row)
        }
        return [name, rows.length] as const
      })
      for (const sale of pendingSales) tx.put('tables', sale)
      return Object.fromEntries(counts)
    },
    { durability: 'strict', failure: 'Backup restore transaction aborted' },
  )
  emitAppEvent('outboxChange', { restored: true })
  return counts
}

/** The outbox numbers its rows itself. */
const hasKey = (store: string, row: Record<string, unknown>) =>
  store === 'outbox' || (store === 'meta' ? row.key : row.pk) != null
