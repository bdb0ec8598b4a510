import { Refusal } from '../../../common/refusal'
import type { XReportPayload } from '../../../common/register/registerReport'
import { sendXReport } from '../../printing/slips/xReportSlip'
import { useTask } from '../../ui/form/useTask'

/** One print for two presses; `fault` says why nothing came out. */
export function useXReportPrint() {
  const { run, ...task } = useTask()
  const print = (report: XReportPayload, failure = 'Print failed') =>
    run(async () => {
      const { success, message } = await sendXReport(report)
      if (!success) throw new Refusal(`${failure}: ${message || 'Unknown error'}`)
    })
  return { ...task, print }
}
