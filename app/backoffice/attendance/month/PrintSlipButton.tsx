/*
 * Builds the salary report of one employee for the chosen period, prints it as a brief slip and
 * reports the outcome in a toast.
 */
import { type Employee, employeeName } from '../../../data/employees/employees'
import { buildSalaryReport } from '../../../data/payroll/salaryReport'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { showToast } from '../../../foundation/events'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { print } from '../../../ui/controls/icons'
import type { DayRange } from '../../../ui/form/DateRangeField'
import { useTask } from '../../../ui/form/useTask'
import { printSalarySlip } from '../../payroll/printSalarySlip'

export function PrintSlipButton({ employee, month }: { employee: Employee; month: DayRange }) {
  // `isBusy` spans building the report as well as printing it, since both happen inside the one
  // task.
  const { run, isBusy } = useTask()

  async function printSlip() {
    // Catches a failure of either step here, so it ends in a toast and the task itself finishes
    // normally.
    try {
      // The inner `await` comes first: printing starts only with a finished report.
      await printSalarySlip(await buildSalaryReport(employee, month.start, month.end), { isBrief: true })
      showToast(`Salary slip printed for ${employeeName(employee)}`, { type: 'success' })
    } catch (error) {
      // The fixed text steps in when the error yields no message.
      showToast(errorMessage(error) || 'Failed to print salary slip', { type: 'error' })
    }
  }

  return (
    <Button
      variant="quiet"
      title={isBusy ? 'Printing salary slip' : 'Print salary slip'}
      busy={isBusy}
      onClick={() => run(printSlip)}
    >
      {!isBusy && <Icon of={print} />}
      {isBusy ? 'Printing…' : 'Print slip'}
    </Button>
  )
}
