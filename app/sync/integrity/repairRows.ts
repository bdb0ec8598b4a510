import type { IntegrityTable } from '../../../common/records/fingerprints'
import { isServerId } from '../../../common/records/ids'
import { authService } from '../../auth/authService'
import { applyRepairRows } from '../apply/applyRepairRows'
import { fetchRows } from './transports'

/** Fetches records that a screen or a check has found damaged. Fails when the server cannot be asked. */
export async function repairRowsByIds(table: IntegrityTable, ids: readonly unknown[]): Promise<void> {
  const wanted = [...new Set(ids.filter(isServerId).map(Number))]
  if (wanted.length === 0) return
  if (!(await authService.getToken())) throw new Error('Nobody is signed in')
  await fetchRows(table, wanted, (rows, askedAt) => applyRepairRows(table, rows, askedAt))
}
