import { comparedLine, isIntegrityTable } from '../../common/records/fingerprints'
import type { Kind, RecordBase, ShopRecord } from '../../common/records/kinds'

/** The line by which devices compare this record with their copy; null when it is not compared. */
export function comparedLineOf(kind: Kind, record: RecordBase): string | null {
  // Only the shop's own kinds are compared.
  return isIntegrityTable(kind) ? comparedLine(kind, record.id, record as ShopRecord) : null
}
