import type { TableRow } from '../database/schema'

/** Records of another branch are never changed along, whatever id they share. */
export function isSameShop(
  a: Pick<TableRow, 'business_id' | 'branch_id'>,
  b: Pick<TableRow, 'business_id' | 'branch_id'>,
): boolean {
  return String(a.business_id) === String(b.business_id) && String(a.branch_id) === String(b.branch_id)
}
