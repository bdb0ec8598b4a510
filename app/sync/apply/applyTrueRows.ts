import type { AskedRecord } from '../../../common/records/trueRecords'
import { readHeldChanges } from '../../data/sales/pending/records'
import { readLinesToChange } from '../../data/sales/saleLines'
import { serverIdOf } from '../../storage/database/records'
import { type OutboxEntry, UNSENT } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'
import { applyServerRows } from './applyServerRows'
import type { ServerRow } from './readIncoming'
import { isOvertaken } from './storeIncoming'

interface Question {
  /** Records made here that are to go, unless the server has them. */
  unwanted: readonly AskedRecord[]
  /** By `performance.now()`. */
  askedAt: number
  isCurrent: () => boolean
}

/**
 * Puts the server's records in the place of this device's. False when the change stream has brought one of them
 * meanwhile: then the answer may be the older word, and has to be asked for again.
 */
export async function applyTrueRows(
  rows: readonly ServerRow[],
  { unwanted, askedAt, isCurrent }: Question,
): Promise<boolean> {
  const options = { road: 'truth', isCurrent } as const
  const isWhole = !rows.some(({ entity, entity_id }) =>
    isOvertaken({ table: entity, id: Number(entity_id), receivedAt: askedAt }),
  )
  const gone = unwanted.flatMap(({ kind, local_id }) =>
    local_id ? [{ entity: kind, entity_id: local_id, action: 'delete', data: { local_id } }] : [],
  )
  await applyServerRows(
    rows.map(row => ({ ...row, received_at: askedAt })),
    options,
  )
  await applyServerRows(gone, options)
  if (isWhole) await dropUnsentLines(rows.filter(({ entity }) => entity === 'sales'))
  return isWhole
}

/** The lines that an edit of a bill wrote go with that edit. Those that the server has are stored under its ids by now. */
async function dropUnsentLines(sales: readonly ServerRow[]): Promise<void> {
  if (sales.length === 0) return
  await writeTogether(['tables', 'outbox'], async tx => {
    const unsent = await Promise.all(
      UNSENT.map(status => tx.getAllByIndex<OutboxEntry>('outbox', 'status', status)),
    )
    const edits = [
      ...unsent.flat().filter(entry => entry.data.items && !entry.is_refused),
      ...(await readHeldChanges(tx)),
    ]
    for (const { entity_id, data } of sales) {
      const local_id = data?.local_id ? String(data.local_id) : undefined
      const isOfSale = (id: unknown) => id === entity_id || (local_id !== undefined && id === local_id)
      // A held edit names a bill that was made offline by its local id.
      if (edits.some(edit => isOfSale(edit.entity_id) || isOfSale(edit.local_id))) continue
      for (const line of await readLinesToChange(tx, { id: Number(entity_id), local_id }))
        if (!serverIdOf(line)) tx.delete('tables', line.pk)
    }
  })
}
