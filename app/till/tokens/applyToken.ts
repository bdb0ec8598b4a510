import { formatRupeesCompact, toRupees } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import { ORDER_BILL_ID } from '../../../common/shop/orders'
import { getSlTodayBoundsMs } from '../../../common/time/time'
import {
  type ExchangeToken,
  getExchangeTokenByTokenId,
  getExchangeTokenByTokenNumber,
  getExchangeTokensSince,
} from '../../data/returns/exchangeTokens'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { checkPosActionAllowed } from '../approvals/approval'
import { putAtEnd } from '../cart/bill'
import { showScanFault, showTillFault, showTillToast } from '../screen/feedback'
import { closeLayer } from '../screen/openLayers'
import { changeBill, followBill, type Till } from '../screen/tillStore'
import { buildExchangeReturnRows, newExchangeRows } from './tokenLines'

const isOfBranch = (till: Till, { branch_id }: ExchangeToken) =>
  !branch_id || String(branch_id) === String(till.scope.branch_id)

/** Why this till does not take the token; null when it does. */
export function whyNotRedeem(till: Till, token: ExchangeToken): string | null {
  const { status, new_bill_number: bill } = token
  if (status === 'completed')
    return `This exchange token has already been used${bill ? ` in bill: ${bill}` : ''}.`
  if (status === 'cancelled') return 'This exchange token has been cancelled.'
  // The server names the bill once the goods are on it. Only its own copies say whether they were deleted.
  if (token.deleted_at !== undefined && !isServerId(token.sale_id))
    return String(token.local_sale_id).startsWith(ORDER_BILL_ID)
      ? 'These goods were ordered online. If they have been paid, mark the order as completed, then try again.'
      : 'The goods of this exchange token are not on a bill that the server knows yet. Let the till that made it sync, then try again.'
  return isOfBranch(till, token) ? null : 'Exchange token belongs to another branch'
}

/** Today's tokens of this branch that wait to be spent. Older ones still work by their code. */
export async function listPendingTokens(till: Till): Promise<ExchangeToken[]> {
  const tokens = await getExchangeTokensSince(getSlTodayBoundsMs().startMs)
  return tokens.filter(token => !whyNotRedeem(till, token))
}

/** Puts the token's value on the bill; it is spent when that is paid. False when the cashier was told why not. */
export async function applyExchangeToken(till: Till, listed: ExchangeToken): Promise<boolean> {
  const isSameBill = followBill(till)
  const refuse = (reason: string) => {
    showTillFault(reason, 4000)
    return false
  }
  try {
    const token = await getExchangeTokenByTokenId(listed.token_id)
    if (!token) return refuse('Token not found or already used')
    if (token.products.length === 0) return refuse('Invalid exchange token or no products found.')
    const fault = whyNotRedeem(till, token)
    if (fault) return refuse(fault)
    if (!(await checkPosActionAllowed(till, 'exchange')))
      return refuse('You do not have permission to use exchange tokens')
    if (!isSameBill() || till.getState().isPaying)
      return refuse('The bill was finished before the token was added. Enter it again.')
    const rows = buildExchangeReturnRows(token)
    if (rows.length === 0) return refuse('No valid products found for this exchange token.')
    const { toAdd, addedCents } = newExchangeRows(till.getState().bill.lines, rows)
    if (toAdd.length === 0) return refuse('This exchange token is already applied in the cart.')
    closeLayer(till, 'saleComplete')
    changeBill(till, bill => putAtEnd(bill, ...toAdd))
    showTillToast(`Exchange return added! Returned: -${formatRupeesCompact(toRupees(addedCents))}`, 5000)
    return true
  } catch (error) {
    logCaughtError('Error processing exchange token', error, { level: 'error' })
    return refuse('Failed to process exchange token. Please try again.')
  }
}

/** False when no token has this id or number. */
export async function applyTokenByCode(till: Till, code: string): Promise<boolean> {
  const find = /^EXCH-/i.test(code) ? getExchangeTokenByTokenId : getExchangeTokenByTokenNumber
  const token = await find(code)
  if (!token) return false
  if (token.status === 'completed')
    showScanFault(`Exchange token already used in bill: ${token.new_bill_number ?? 'N/A'}`, 5000)
  else await applyExchangeToken(till, token)
  return true
}
