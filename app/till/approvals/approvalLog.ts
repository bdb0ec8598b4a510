import { nowIsoUtc } from '../../../common/time/time'
import { readPosCashierSession } from '../access/cashierSession'

const KEY = 'tavro_pos_action_approval_log'
const MOST_ENTRIES = 100

function readLog(): unknown[] {
  try {
    const log: unknown = JSON.parse(sessionStorage.getItem(KEY) ?? '[]')
    return Array.isArray(log) ? log : []
  } catch {
    return []
  }
}

/** Who approved what for whom, for as long as this window and its sign-in last. */
export function logPosActionApproval(approval: object): void {
  const cashier = readPosCashierSession()
  const entry = {
    ...approval,
    cashier_employee_id: cashier?.employee_id ?? null,
    cashier_name: cashier?.name ?? null,
    main_user_id: cashier?.main_user_id ?? null,
    main_user_name: cashier?.main_user_name ?? null,
    at: nowIsoUtc(),
  }
  try {
    sessionStorage.setItem(KEY, JSON.stringify([...readLog(), entry].slice(-MOST_ENTRIES)))
  } catch {
    // The approval stands without its note.
  }
}

export const clearApprovalLog = () => sessionStorage.removeItem(KEY)
