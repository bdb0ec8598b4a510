import type { TableRow } from '../database/schema'
import { writeTogether } from '../database/writeTogether'
import { type OutboxChange, queueChange } from '../outbox/outbox'

/** Any rows with any changes, together. The caller announces them. */
export async function commitRowsWithOutbox(
  rows: readonly TableRow[],
  changes: readonly OutboxChange[],
): Promise<void> {
  const now = new Date().toISOString()
  await writeTogether(
    ['tables', 'outbox'],
    tx => {
      for (const row of rows) tx.put('tables', row)
      for (const change of changes) queueChange(tx, change, now)
    },
    { durability: 'strict', failure: 'Save aborted' },
  )
}
