/*
 * Times how long one employee's salary report for a month takes to be built and shown, against a
 * bare read of his timecards. The year of 200 employees is stored day by day beforehand, so the
 * report has to find its few rows among 73,000 timecards. The stylesheet is loaded so that the
 * sheet is drawn with its styles.
 */
import '../app/ui/ui.css'
import { createElement } from 'react'
import { onTestFinished, test, vi } from 'vitest'
import { authService } from '../app/auth/authService'
import { person } from '../app/auth/testing'
import { ReportSheet } from '../app/backoffice/payroll/report/ReportSheet'
import { buildSalaryReport } from '../app/data/payroll/salaryReport'
import { fill, row, shop } from '../app/storage/commits/testing'
import { withoutOfflineDB } from '../app/storage/testing'
import { addDays } from '../common/time/time'
import { compare } from './compare'
import { open, readBare, shown } from './screens'

const EMPLOYEES = Array.from({ length: 200 }, (_, index) => index + 1)
const PAY = { status: 'clocked_out', working_hours: 8, ot_hours: 1, regular_pay: 800, ot_pay: 150 }

/** Everybody works every day, and takes an advance on every fifteenth. */
function rowsOfDay(day: number) {
  const work_date = addDays('2025-01-01', day)
  const created_at = `${work_date}T03:00:00.000Z`
  return EMPLOYEES.flatMap(employee_id => {
    // Day 0 takes the numbers 1 to 200, day 1 takes 201 to 400, so no two timecards share one. An
    // advance reuses the number of its card, but in another table.
    const id = day * EMPLOYEES.length + employee_id
    const card = row('timecards', id, { ...PAY, employee_id, work_date, clock_in: created_at })
    // Only a remainder of 0 brings an advance. June is days 151 to 180, so each employee has two
    // in it, on the 15th and the 30th.
    return day % 15
      ? card
      : [card, row('salary_payments', id, { employee_id, advance_payment: 500, created_at })]
  })
}

test('the salary report among 200 employees with a year of timecards', async () => {
  await withoutOfflineDB()
  onTestFinished(withoutOfflineDB)
  vi.spyOn(authService, 'getUser').mockResolvedValue(person({ ...shop, role: 'owner' }))
  await fill({ tables: EMPLOYEES.map(id => row('employees', id, { name: `Employee ${id}` })) })
  for (let day = 0; day < 365; day++) await fill({ tables: rowsOfDay(day) })

  async function viewReport() {
    const report = await buildSalaryReport({ id: 77 }, '2025-06-01', '2025-06-30')
    const close = open(createElement(ReportSheet, { report }))
    await shown('tbody tr')
    // Closing the sheet is part of the round: if it stayed open, the next round would find its
    // rows and stop waiting too early.
    close()
  }
  // Reads all 365 timecards of employee 77, while the report asks for June alone.
  const bare = () => readBare('tables', 'table_employee_id', ['timecards', 77])
  await compare("A month's report stands, against reading his bare timecards", { ours: viewReport, bare }, 7)
}, 900_000)
