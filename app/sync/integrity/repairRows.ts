import { isIntegrityTable } from '../../../common/records/fingerprints'
import { isServerId } from '../../../common/records/ids'
import { authService } from '../../auth/authService'
import { applyRepairRows } from '../apply/applyRepairRows'
import { fetchRows } from './roads'

/** Fetches records that a screen or a check has found damaged. Fails when the server cannot be asked. */
export async function repairRowsByIds(
  table: string,
  ids: readonly unknown[],
  { source = 'repair_by_ids' } = {},
): Promise<{ repaired: number; ids: number[]; source: string; reason?: 'unknown_table' | 'no_token' }> {
  const wanted = [...new Set(ids.filter(isServerId).map(Number))]
  const nothing = { repaired: 0, ids: wanted, source }
  if (wanted.length === 0) return nothing
  if (!isIntegrityTable(table)) return { ...nothing, reason: 'unknown_table' }
  if (!(await authService.getToken())) return { ...nothing, reason: 'no_token' }
  const repaired = await fetchRows(table, wanted, (rows, askedAt) => applyRepairRows(table, rows, askedAt))
  return { ...nothing, repaired }
}
