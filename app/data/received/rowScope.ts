import { goesToEveryBranch } from '../../../common/records/tableNames'
import { readNumber } from '../../../common/text/numbers'
import { branchScopeId } from '../../auth/scope'

interface ShopRow {
  business_id?: unknown
  branch_id?: unknown
}

/** Both are there and mean the same record: 12 and "12" do. */
export function sameNumericId(a: unknown, b: unknown): boolean {
  const number = readNumber(a)
  return number !== null && number === readNumber(b)
}

/** Whether clearing a branch's old rows may touch this one: only if it names the branch or belongs to all. */
export function isRowInBranchScope(table: string, row: ShopRow, branchId: unknown): boolean {
  const branch = readNumber(branchId)
  return branch === null || goesToEveryBranch(table, row) || readNumber(row.branch_id) === branch
}

/** Whether a row that another till sent concerns this user: a row without branch concerns everybody. */
export function isRelayRowInUserBranch(table: string, row: ShopRow, user: ShopRow | null): boolean {
  const own = branchScopeId(user)
  const branch = readNumber(row.branch_id)
  return own === null || branch === null || branch === own || goesToEveryBranch(table, row)
}
