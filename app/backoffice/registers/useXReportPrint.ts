import { Refusal } from '../../../common/refusal'
import type { XReportPayload } from '../../../common/register/registerReport'
import { NO_PRINTER } from '../../printing/dispatch/printResult'
import { sendXReport } from '../../printing/slips/xReportSlip'
import { useTask } from '../../ui/form/useTask'

/** One print for two presses; `fault` says why nothing came out. What prints by itself stays away without a printer. */
export function useXReportPrint() {
  const { run, ...task } = useTask()
  const print = (report: XReportPayload, failure = 'Print failed', { isPressed = true } = {}) =>
    run(async () => {
      const { success, message } = await sendXReport(report, { isPressed })
      if (success || message === NO_PRINTER) return
      throw new Refusal(`${failure}: ${message || 'Unknown error'}`)
    })
  return { ...task, print }
}
