import { isServerId } from '../../common/records/ids'
import type { Member } from '../accounts/rights'
import type { Database, Queries } from '../database/database'
import { Refusal } from '../http/refusal'
import { findRecord } from '../records/read'
import { writeRecords } from '../records/write'
import { rememberChange } from '../sync/push/fieldEdits'
import { requireBranch } from '../sync/push/work'

interface Asker {
  businessId: number
  member: Member
}

export async function requireProduct(queries: Queries, { businessId, member }: Asker, id: string | number) {
  if (!isServerId(id)) throw new Refusal(404, 'This product is not saved on the server yet')
  const record = await findRecord(queries, 'products', businessId, Number(id))
  if (!record || record.deleted_at) throw new Refusal(404, 'Product not found')
  requireBranch({ member }, record)
  return record
}

/** For the few fields that a route sets, not a push. The right to do so is the caller's to ask for. */
export function changeProduct(
  database: Database,
  asker: Asker,
  id: number,
  changes: Record<string, unknown>,
): Promise<void> {
  return writeRecords(database, asker.businessId, async records => {
    const record = await requireProduct(records, asker, id)
    await records.updateAll('products', [{ record, changes }])
    // A device that pushes its older choice late must not publish again what was hidden here.
    await rememberChange(records, record, { key: 'publish', names: Object.keys(changes), by: 'route' })
  })
}
