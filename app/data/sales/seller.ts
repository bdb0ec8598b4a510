/*
 * Finds the cashier id, cashier name and register number of one bill. The session is settled
 * first, the bill's own or else the till's open one, because all three answers draw on it. Id and
 * name then fall through weaker sources to the signed-in user, though the name can still end as
 * null.
 */
import type { Seller } from '../../../common/sale/newSale'
import type { SalePayload, SaleRegisterSession } from '../../../common/sale/records'
import { getCurrentUserName, type UserContext } from '../../auth/scope'
import { resolveCashRegisterIdentity } from '../registers/registerIdentity'
import { getSelectedCashierId } from '../selectedCashier'
import { tillSession } from './tillSession'

/** Who sold the bill and at which register. No sale fails for it: the signed-in user is the last answer. */
export async function readSeller(
  bill: SalePayload,
  context: UserContext,
): Promise<Pick<Seller, 'cashierId' | 'cashierName' | 'registerNumber'>> {
  const session = bill._registerSession ?? (await readOpenSession())
  // With a session that has neither id, the chosen cashier is not asked: `Number` gives NaN or 0,
  // and the signed-in user takes over.
  const cashierId =
    Number(session ? session.cashier_id || session.user_id : getSelectedCashierId(context.branch_id)) ||
    context.user_id
  const cashierName =
    bill._cashierName ||
    session?.employee_name ||
    session?.cashier_name ||
    tillSession.getCashierName()?.trim() ||
    (cashierId === context.user_id ? await getCurrentUserName() : null)
  const { register_number } = await resolveCashRegisterIdentity(session, bill)
  return { cashierId, cashierName, registerNumber: register_number }
}

async function readOpenSession(): Promise<SaleRegisterSession | null> {
  try {
    return await tillSession.getRegisterSession()
  } catch (error) {
    console.warn('[Sales] Could not get register session, using current user as cashier:', error)
    return null
  }
}
