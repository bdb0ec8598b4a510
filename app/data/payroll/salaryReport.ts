/*
 * Gathers what a salary report needs from the records on this device and hands it to
 * `computeSalaryReport`. The input is checked first, then whether the books have arrived, and only
 * then are the employee and his records read.
 */
import { computeSalaryReport, type SalaryReport } from '../../../common/payroll/salaryReport'
import { Refusal } from '../../../common/refusal'
import { formatBusinessDateYmd } from '../../../common/time/time'
import { areRecordsComing } from '../../storage/live/useRecordsComing'
import { listRowsOfEmployee } from '../employees/payrollRows'
import { type Identified, keyOf } from '../records/links'
import { listRecords } from '../records/listRecords'
import { getLocalTimecards } from '../timecards/timecards'
import { getLocalDayOffs } from './dayOffs'
import { getLocalSalaryPayments } from './salaryPayments'

/** What he earned from one day to another, both counting, and what is taken off it. Nothing is stored. */
export async function buildSalaryReport(
  who: Identified | null,
  start: string,
  end: string,
): Promise<SalaryReport> {
  if (!who) throw new Refusal('Select an employee')
  if (!start || !end) throw new Refusal('Select start and end dates')
  if (end < start) throw new Refusal('End date cannot be before start date')
  // An advance that has not arrived yet would be missing from the deductions, so a wrong sum is
  // prevented by refusing to give one.
  if (await areRecordsComing('books'))
    throw new Refusal('Earlier salary records are still on their way to this device. Please wait a moment.')
  // `who` may hold no more than ids, so the full record is looked up by its key.
  const employee = (await listRecords('employees')).find(one => keyOf(one) === keyOf(who))
  if (!employee) throw new Refusal('Employee not found')
  // Loans are read whatever their date, unlike the other three, which are limited to the period.
  // Cancelled days off come along with their status.
  const [timecards, payments, dayOffs, loans] = await Promise.all([
    getLocalTimecards({ employee, start, end }),
    getLocalSalaryPayments({ employee, start, end }),
    getLocalDayOffs({ employee, start, end }),
    listRowsOfEmployee('employee_loans', employee),
  ])
  const period = { startDate: start, endDate: end }
  return computeSalaryReport(
    { employee, period, timecards, payments, dayOffs, loans },
    formatBusinessDateYmd(),
  )
}
