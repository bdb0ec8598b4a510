import { clockByEmployeeQr } from '../../data/timecards/toggleClock'
import { useEmployeeQrScanner } from '../approval/useEmployeeQrScanner'
import { showClockToast } from './clockToast'

/** While it stands, an ID card under the hand scanner clocks its holder in or out. */
export function EmployeeQrClockListener() {
  useEmployeeQrScanner(code => clockByEmployeeQr(code).then(showClockToast))
  return null
}
