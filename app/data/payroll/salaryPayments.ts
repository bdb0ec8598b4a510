/*
 * Records advances to employees and lists them by business day. Writing resolves the employee
 * first, so that each payment carries the name held at that time. Reading takes either the rows of
 * one employee or those of the current branch, then narrows them to the days asked for and brings
 * older field names into today's form.
 */
import { roundToCents } from '../../../common/payroll/rounding'
import { ADVANCE_NAMES } from '../../../common/payroll/salaryReport'
import { Refusal } from '../../../common/refusal'
import { formatBusinessDateYmd, getApiDateTimeMs } from '../../../common/time/time'
import { getCurrentUserContext, matchesScope } from '../../auth/scope'
import { listRowsOfEmployee } from '../employees/payrollRows'
import type { Identified } from '../records/links'
import type { RecordOf } from '../records/listRecords'
import { readRowsSince } from '../records/recordsSince'
import { type RecordRef, saveRecords } from '../records/saveRecords'
import { linkToEmployee } from './ofEmployee'

export type SalaryPayment = RecordOf<'salary_payments'>

/** An advance on his next pay. */
export function createSalaryPayment(employee: RecordRef, rupees: number, notes = ''): Promise<SalaryPayment> {
  return saveRecords(async records => {
    // Rounding comes before the check, so that an amount such as 0.004, which rounds to nothing,
    // is refused too.
    const advance_payment = roundToCents(rupees)
    if (advance_payment <= 0) throw new Refusal('Amount must be greater than 0')
    const receiver = await linkToEmployee(records, employee)
    return records.create('salary_payments', { ...receiver, advance_payment, notes: notes.trim() || null })
  })
}

/**
 * `sinceMs` bounds the reading only at its early end; 0 reads from the beginning. Deleted rows and
 * those outside the user's business and branch are dropped here.
 */
async function readOfBranch(sinceMs: number): Promise<SalaryPayment[]> {
  const { business_id, branch_id } = await getCurrentUserContext()
  const rows = await readRowsSince('salary_payments', branch_id ?? 0, sinceMs)
  return rows.filter(row => !row.deleted_at && matchesScope(row, business_id, branch_id))
}

/** Older records have other names for the same. */
function normalized(row: SalaryPayment): SalaryPayment {
  // Takes the first name that holds anything but null or undefined, so a stored 0 or empty text
  // still wins over the names after it.
  const first = (...names: string[]) => names.map(name => Reflect.get(row, name)).find(one => one != null)
  return {
    ...row,
    employee_id: first('employee_id', 'staff_id', 'user_id') ?? null,
    employee_name: first('employee_name', 'name', 'staff_name') ?? '',
    advance_payment: Number(first(...ADVANCE_NAMES)) || 0,
  }
}

/** Of one employee or of all, the newest first. The days count only when both are given. */
export async function getLocalSalaryPayments(asked: {
  employee?: Identified
  start?: string
  end?: string
}): Promise<SalaryPayment[]> {
  const { employee, start, end } = asked
  const rows = await (employee
    ? listRowsOfEmployee('salary_payments', employee)
    : readOfBranch(start && end ? getApiDateTimeMs(start) : 0))
  // Makes the exact cut by business day, both ends included, since neither way of reading applies
  // the end.
  const isAsked = (day: string) => !start || !end || (day >= start && day <= end)
  return rows
    .filter(row => isAsked(formatBusinessDateYmd(row.created_at)))
    .map(normalized)
    .sort((a, b) => getApiDateTimeMs(b.created_at) - getApiDateTimeMs(a.created_at))
}
