import { isEmployeeQrCode } from '../../../common/staff/cardCodes'
import { showClockToast } from '../../backoffice/attendance/clockToast'
import type { Employee } from '../../data/employees/employees'
import {
  clockByEmployeeQr,
  searchEmployeesByQrPrefix,
  toggleEmployeeClock,
} from '../../data/timecards/toggleClock'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { showScanFault, showTillToast } from '../screen/feedback'
import { clearSearch } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'

/** An "&" with something behind it that is not yet a whole card. */
export const isEmployeeSearch = (text: string) => /^&./.test(text.trim()) && !isEmployeeQrCode(text.trim())

/** By the code of his ID card, or as he was chosen. */
export async function clockEmployeeFromPos(till: Till, who: string | Employee): Promise<void> {
  clearSearch(till)
  showClockToast(await (typeof who === 'string' ? clockByEmployeeQr(who) : toggleEmployeeClock(who)))
}

/** Enter behind a text that begins with "&": clocks the one employee whom it finds. */
export async function enterEmployee(till: Till, typed: string, isScanned: boolean): Promise<void> {
  // The next code may be on its way.
  if (isScanned) clearSearch(till)
  const [employee, ...others] = await searchEmployeesByQrPrefix(typed).catch(error => {
    logCaughtError('[POSPage] Error searching employees:', error)
    return []
  })
  if (others.length > 0 && !isScanned) return showTillToast('Select an employee from the list')
  clearSearch(till, typed)
  if (!employee) showScanFault('No employee found')
  else if (others.length > 0) showScanFault('Multiple employees — type & to search')
  else showClockToast(await toggleEmployeeClock(employee))
}
