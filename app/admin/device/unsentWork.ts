import { kindNamed } from '../../../common/records/kinds'
import { listPendingSales } from '../../data/sales/pending/records'
import { UNSENT } from '../../storage/database/schema'
import { listOutbox } from '../../storage/outbox/outbox'
import { listUnsyncedGhostRecords } from '../../storage/upkeep/inspection'

export interface UnsentWork {
  /** Their numbers. */
  bills: string[]
  otherChanges: number
}

/** What only this device has, of every business. Fails when the outbox cannot be read. */
export async function listUnsentWork(): Promise<UnsentWork> {
  // They come first: a bill that is booked meanwhile is in the outbox by then.
  const paid = await listPendingSales()
  const entries = await listOutbox(UNSENT, { strict: true })
  const sales = entries.filter(({ entity, action }) => kindNamed(entity) === 'sales' && action === 'create')
  const ghosts = await listUnsyncedGhostRecords()
  const stored = ghosts.filter(row => kindNamed(row._viewer_entity) === 'sales')
  const queued = new Set(entries.map(({ local_id }) => local_id))
  const unqueued = ghosts.filter(row => !stored.includes(row) && !row.deleted_at && !queued.has(row.local_id))
  const numbers = [
    ...sales.map(({ data, local_id }) => data.sale_number ?? local_id),
    ...stored.map(sale => sale.sale_number ?? sale.local_id),
    ...paid.map(({ saleData, commit_id }) => saleData.sale_number ?? commit_id),
  ]
  return {
    bills: [...new Set(numbers.map(String))],
    otherChanges: entries.length - sales.length + unqueued.length,
  }
}
