import { KINDS, type Kind } from '../../../common/records/kinds'
import { getCurrentUserContext, matchesScope } from '../../auth/scope'
import type { StoredOf } from './recordOf'
import { readShopRows } from './shopRows'

export type { RecordOf } from './recordOf'

/**
 * The signed-in shop's records of one kind, without deleted ones. Those of its other branches come last: of two that
 * are called alike, a list by name then offers its own first. Not for kinds that grow daily.
 */
export async function listRecords<K extends Kind>(kind: K): Promise<StoredOf<K>[]> {
  const shop = await getCurrentUserContext()
  const rows = await readShopRows(kind, shop)
  if (!KINDS[kind].everyBranch) return rows
  const isOwn = (row: StoredOf<K>) => matchesScope(row, null, shop.branch_id)
  return [...rows.filter(isOwn), ...rows.filter(row => !isOwn(row))]
}
