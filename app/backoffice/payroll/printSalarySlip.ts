/*
 * Turns a salary report into the flat data of a slip and sends it to be printed. The report is
 * only read, nothing is calculated anew, so the slip carries the same figures.
 */
import type { SalaryReport } from '../../../common/payroll/salaryReport'
import { Refusal } from '../../../common/refusal'
import { employeeName } from '../../data/employees/employees'
import { type SalarySlipData, sendSalarySlip } from '../../printing/slips/salarySlip'

/** A brief slip tells the pay alone, without the days and the loans. */
function slipOf(report: SalaryReport, { isBrief = false } = {}): SalarySlipData {
  // The groups are spread into one flat object. For the id the employee code comes first, then
  // `employee_id`, then the record's own id; text that is missing is sent as an empty string.
  const { employee, period, attendance, earnings, deductions, employer, loans, netPay } = report
  return {
    employeeName: employeeName(employee),
    epfNumber: employee.epf_number ?? '',
    empId: employee.employee_code || employee.employee_id || String(employee.id ?? ''),
    designation: employee.position ?? '',
    department: employee.department ?? '',
    periodStart: period.startDate,
    periodEnd: period.endDate,
    ...{ ...earnings, ...deductions, ...employer, netPay },
    epfDeduction: deductions.epfEmployee,
    ...(!isBrief && { ...attendance, loanDueAmount: loans.dueAmount, loanPaidAmount: loans.paidAmount }),
  }
}

/** On the receipt printer. Throws the reason when nothing was printed. */
export async function printSalarySlip(report: SalaryReport, { isBrief = false } = {}): Promise<void> {
  // A failed print comes back as a result, not as an exception, so it is turned into one here for
  // callers that wait for a throw.
  const result = await sendSalarySlip(slipOf(report, { isBrief }))
  if (!result.success) throw new Refusal(result.message || 'Print failed')
}
