/*
 * Puts calls about employees, hours and pay on the window, for journeys that set up a month of
 * work. It starts with hire, whose key the calls for timecards, days off and loans take as their
 * employee. Changes are written on this device first, and isInStep tells when they have all been
 * sent.
 */
import { createEarningsItem } from '../../app/data/employees/earningItems'
import { getLocalEmployees } from '../../app/data/employees/employees'
import { createEmployee, updateEmployee } from '../../app/data/employees/employeeWrites'
import { createDayOff } from '../../app/data/payroll/dayOffs'
import { createLoan, getLocalLoans, payLoanInstallment } from '../../app/data/payroll/loans'
import { createSalaryPayment } from '../../app/data/payroll/salaryPayments'
import { keyOf } from '../../app/data/records/links'
import { createManualTimecard } from '../../app/data/timecards/timecardWrites'
import { hasUnsentChanges } from '../../app/storage/outbox/outbox'
import type { EmployeeFields } from '../../common/records/fields/employees'

/** What journeys do about time and pay without the screens. Employees are named by their keys. */
const services = {
  hire: async (fields: EmployeeFields, pin?: string) => keyOf(await createEmployee(fields, pin)),
  changeTerms: updateEmployee,
  addPieceWork: (product_name: string, rate: number) => createEarningsItem({ product_name, rate }),
  // Both times fall on the work date. The advance is 0 unless one is given.
  work: (employee: string, work_date: string, from: string, to: string, advance = 0) =>
    createManualTimecard(employee, {
      work_date,
      clock_in: `${work_date} ${from}`,
      clock_out: `${work_date} ${to}`,
      advance,
    }),
  // One day off is a range that starts and ends on the same day.
  takeDayOff: (employee: string, day: string) => createDayOff({ employee, start_date: day, end_date: day }),
  payAdvance: createSalaryPayment,

  async lendAndCollectOnce(employee: string, principal_amount: number, installment_count: number) {
    await createLoan({ employee, principal_amount, installment_count })
    // Takes the first loan in the list, which is the new one for sure only while there is no
    // other.
    const [loan] = await getLocalLoans()
    // Pays the first installment only. Without a loan or an installment nothing is paid.
    if (loan?.repayments[0]) await payLoanInstallment(loan, loan.repayments[0].id)
  },

  /** The server has everything, and this device knows the employees by the server's ids. */
  isInStep: async () => !(await hasUnsentChanges()) && (await getLocalEmployees()).every(({ id }) => id),
}

Reflect.set(window, 'monthOfWorkServices', services)
