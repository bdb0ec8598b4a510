import { requestPosActionApproval } from '../approvals/approval'
import { showTillFault } from '../screen/feedback'
import type { Till } from '../screen/tillStore'
import { isApproved } from './bill'

/** Whether this person may give a discount of so many percent. Beyond his own limit somebody else has to. */
export async function checkDiscountAllowed(till: Till, percent: number): Promise<boolean> {
  const { cashier, rights, hasCashierAdmin } = till.getState()
  const isFree = percent <= 0 || !hasCashierAdmin || rights.isOwnerOrAdmin || cashier?.is_cashier_admin
  if (isFree || isApproved(percent, cashier?.maxDiscountPercent ?? 0)) return true
  if (await requestPosActionApproval(till, 'discount', { discount_percent: percent })) return true
  showTillFault('Discount requires approval')
  return false
}
