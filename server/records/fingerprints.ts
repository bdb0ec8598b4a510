import { comparedLine, isIntegrityTable } from '../../common/fingerprints'
import type { Kind } from '../../common/kinds'

/** The line by which devices compare this record with their copy; null when it is not compared. */
export function comparedLineOf(kind: Kind, record: { id: number }): string | null {
  return isIntegrityTable(kind) ? comparedLine(kind, record.id, { ...record }) : null
}
