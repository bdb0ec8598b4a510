/*
 * Sets up one employee with two timecards, lets a journey change advances and installments, and
 * gives the result as plain values. The calls after hireAndWork name no employee or loan: they
 * take the first one on the device, so they need a shop that has just one of each.
 */
import { getLocalEmployees } from '../../app/data/employees/employees'
import { createEmployee } from '../../app/data/employees/employeeWrites'
import { changeInstallmentAmount, getLocalLoans, payLoanInstallment } from '../../app/data/payroll/loans'
import { createSalaryPayment, getLocalSalaryPayments } from '../../app/data/payroll/salaryPayments'
import { createManualTimecard } from '../../app/data/timecards/timecardWrites'

/**
 * An empty object stands in for a loan that is not here yet.
 */
const onlyLoan = async () => (await getLocalLoans())[0] ?? {}

/** What journeys do about pay without its screens. The shop has one employee and one loan. */
const services = {
  /** Two days in March 2025: one with an hour of overtime and four candles, one with an advance on the card. */
  async hireAndWork(name: string) {
    const employee = await createEmployee(
      {
        ...{
          name,
          employee_code: 'E7',
          position: 'Candle maker',
          rate: 100,
          ot_rate: 150,
          leave_per_month: 4,
        },
        ...{ regular_work_hours: 8, break_enabled: 1, break_hours: 1, epf_etf_enabled: 1 },
        ...{ allowances: [{ name: 'Meals', amount: 2600 }], is_employees_admin: 1 },
      },
      '4711',
    )
    const day = (work_date: string, until: string) => ({
      work_date,
      clock_in: `${work_date} 08:00`,
      clock_out: `${work_date} ${until}`,
    })
    const candles = { id: 1, item_id: 1, product_name: 'Candle', quantity: 4, rate: 12.5 }
    // From 08:00 to 18:00 are ten hours. Less the break of one hour that makes nine, one more than
    // the regular eight. The candles add 4 × 12.5 = 50. The next day ends at 17:00, which gives
    // exactly eight hours and no overtime.
    await createManualTimecard(employee, day('2025-03-03', '18:00'), [candles])
    await createManualTimecard(employee, { ...day('2025-03-04', '17:00'), advance: 100 })
  },
  advance: async (rupees: number) => createSalaryPayment((await getLocalEmployees())[0] ?? {}, rupees),
  pay: async (id: string) => payLoanInstallment(await onlyLoan(), id),
  lower: async (id: string, rupees: number) => changeInstallmentAmount(await onlyLoan(), id, rupees),
  // Each installment becomes a text of its amount and status. The advances are sorted as text, so
  // 1000 comes before 200, and an expected list has to follow that order.
  state: async () => ({
    installments: (await getLocalLoans()).flatMap(loan =>
      loan.repayments.map(row => `${row.amount} ${row.status}`),
    ),
    advances: (await getLocalSalaryPayments({})).map(payment => payment.advance_payment).sort(),
  }),
}

Reflect.set(window, 'payrollServices', services)
