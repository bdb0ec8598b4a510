import type { SalaryReport } from '../../../common/payroll/salaryReport'
import { Refusal } from '../../../common/refusal'
import { employeeName } from '../../data/employees/employees'
import { type SalarySlipData, sendSalarySlip } from '../../printing/slips/salarySlip'

export function slipOf(report: SalaryReport): SalarySlipData {
  const { employee, period, attendance, earnings, deductions, employer, loans, netPay } = report
  return {
    employeeName: employeeName(employee),
    epfNumber: employee.epf_number ?? '',
    empId: employee.employee_code || employee.employee_id || String(employee.id ?? ''),
    designation: employee.position ?? '',
    department: employee.department ?? '',
    periodStart: period.startDate,
    periodEnd: period.endDate,
    ...{ ...attendance, ...earnings, ...deductions, ...employer, netPay },
    epfDeduction: deductions.epfEmployee,
    loanDueAmount: loans.dueAmount,
    loanPaidAmount: loans.paidAmount,
  }
}

/** On the receipt printer. Throws the reason when nothing was printed. */
export async function printSalarySlip(report: SalaryReport): Promise<void> {
  const result = await sendSalarySlip(slipOf(report))
  if (!result.success) throw new Refusal(result.message || 'Print failed')
}
