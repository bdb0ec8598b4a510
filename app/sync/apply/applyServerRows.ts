import { markTableTouched } from '../../../common/records/tableNames'
import { dispatchSyncV3DataUpdated } from '../../data/received/announceChanges'
import { readIncoming, type ServerRow } from './readIncoming'
import { type ApplyOptions, storeIncoming } from './storeIncoming'

export type { ServerRow } from './readIncoming'

export interface AppliedRows {
  /** The tables in which something may have changed. */
  tables: Set<string>
}

/**
 * Stores rows that were changed elsewhere. Once it resolves all of them are stored and the screens know; when it
 * fails, some may be, and the same rows can be applied again.
 */
export async function applyServerRows(
  rows: readonly ServerRow[],
  options: ApplyOptions,
): Promise<AppliedRows> {
  const tables = new Set<string>()
  const incoming = rows.flatMap(row => readIncoming(row, options.road))
  try {
    await storeIncoming(incoming, options, stored => {
      for (const table of stored) markTableTouched(tables, table)
    })
  } finally {
    if (tables.size > 0) dispatchSyncV3DataUpdated(tables, rows)
  }
  return { tables }
}

/** Applies changes of the server and gives the tables that they touched. */
export async function applyChangesCollectTables(changes: readonly ServerRow[]): Promise<Set<string>> {
  return (await applyServerRows(changes, { road: 'server' })).tables
}
