import { isCashierAdminEmployee } from '../../../common/staff/employees'
import { getActivePosCashierEmployees } from '../access/cashiers'
import { closeLayer, openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { logPosActionApproval } from './approvalLog'
import type { ApprovalAction, ApprovalRequest, Approver } from './approvalRequest'

let requests = 0

/** Asks, waits and notes who approved. Null when the dialog is closed, or a newer request takes its place. */
export function requestPosActionApproval(
  till: Till,
  action: ApprovalAction,
  details: { discount_percent?: number } = {},
): Promise<Approver | null> {
  return new Promise(resolve => {
    let approver: Approver | null = null
    const isAsked = () => till.getState().layers.some(({ data }) => data === request)
    const request: ApprovalRequest = {
      number: ++requests,
      action,
      approve(given) {
        // A check that ends after its dialog must not answer the next question.
        if (!isAsked()) return
        approver = given
        logPosActionApproval({ action, ...details, ...given })
        closeLayer(till, 'approval')
      },
    }
    openLayer(till, 'approval', request)
    if (!isAsked()) return resolve(null)
    const stop = till.subscribe(() => {
      if (isAsked()) return
      stop()
      resolve(approver)
    })
  })
}

/** Whether it may go ahead now. Owners are asked too: they answer with their password. The caller words a refusal. */
export async function checkPosActionAllowed(
  till: Till,
  action: Exclude<ApprovalAction, 'discount'>,
): Promise<boolean> {
  // A till that has only just opened does not know its cashiers yet.
  const isNeeded =
    till.getState().hasCashierAdmin || (await getActivePosCashierEmployees()).some(isCashierAdminEmployee)
  return !isNeeded || (await requestPosActionApproval(till, action)) !== null
}
