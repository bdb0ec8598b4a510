import { Refusal } from '../../../common/refusal'
import type { XReportPayload } from '../../../common/register/registerReport'
import { NO_PRINTER } from '../../printing/dispatch/printResult'
import { sendXReport } from '../../printing/slips/xReportSlip'
import { useTask } from '../../ui/form/useTask'

/** One print for two presses; `fault` says why nothing came out. Not every till `needsPrinter`. */
export function useXReportPrint() {
  const { run, ...task } = useTask()
  const print = (report: XReportPayload, failure = 'Print failed', { needsPrinter = true } = {}) =>
    run(async () => {
      const { success, message } = await sendXReport(report)
      if (success || (message === NO_PRINTER && !needsPrinter)) return
      throw new Refusal(`${failure}: ${message || 'Unknown error'}`)
    })
  return { ...task, print }
}
