/*
 * Decides right before payment whether a bill can be paid as it stands. A bill without an edit, a
 * token or a voucher is let through at once. For others the cashier is first asked about the two
 * cases that he may confirm, and then tokens, vouchers and the edited sale are checked against
 * what is stored now. A refusal becomes a message and the answer false, so callers need not catch
 * it.
 */
import { formatRupeesCompact, toRupees } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { assertExchangeReturnComplete } from '../../../common/sale/exchangeLines'
import { getExchangeTokenByTokenId } from '../../data/returns/exchangeTokens'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { fetchComing } from '../../sync/service/comingBill'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import type { Bill } from '../cart/bill'
import { hasNoFormerLine, whyNotUndo } from '../cart/settled'
import { describeSaleError } from '../register/describeRegisterError'
import { showTillFault } from '../screen/feedback'
import type { Till } from '../screen/tillStore'
import { whyNotRedeem } from '../tokens/applyToken'
import { missingForVouchers } from '../tokens/tokenRest'
import { hasVouchers, requireVouchers } from '../vouchers/requireVouchers'
import { requireEditable } from './recall'

/**
 * Tokens, vouchers and an edited sale may have changed since they came onto the bill, so they are read again before money is
 * taken. A plain bill does not wait. False when the cashier was told why it cannot be paid.
 */
export function checkBeforeSale(till: Till): true | Promise<boolean> {
  const { bill } = till.getState()
  // The plain answer is true itself and not a promise, so a caller can tell the two apart and go
  // on in the same tick.
  if (!bill.editingSale && tokenIdsOf(bill).size === 0 && !hasVouchers(bill)) return true
  return isPayable(till)
}

async function isPayable(till: Till): Promise<boolean> {
  const { bill } = till.getState()
  // One question at a time: if the cashier declines to replace the sale, the one about the
  // vouchers is not asked.
  if (!(await mayReplaceSale(bill)) || !(await mayReduceVouchers(bill))) return false
  try {
    // The bill is read from the store again, since it may have changed while a question was open.
    await requirePayable(till, till.getState().bill)
    return true
  } catch (error) {
    // A refusal is an expected answer and is only shown. Anything else is logged as an error as
    // well, and also stops the payment.
    if (!(error instanceof Refusal)) logCaughtError('Failed to check the bill', error, { level: 'error' })
    showTillFault(describeSaleError(error), 5000)
    return false
  }
}

/** An edit that was emptied and forgotten would swallow the next customer's bill, and the saved sale with it. */
async function mayReplaceSale(bill: Bill): Promise<boolean> {
  const sale = bill.editingSale
  // Asks only when an edit has none of its former lines left. An edit that still holds one goes on
  // without a question.
  if (!sale || !hasNoFormerLine(bill)) return true
  return confirmDialog({
    title: `Replace everything on sale #${sale.sale_number}?`,
    text: `All its former lines were taken off. If these goods are for another customer, press "Cancel" beside "Editing sale #${sale.sale_number}" and scan them again.`,
    confirm: 'Replace',
    danger: true,
  })
}

/** The customer takes the card home, and what stands on it would not be there. */
async function mayReduceVouchers(bill: Bill): Promise<boolean> {
  // The gap is in cents. If a token of Rs. 400 stands for goods that were paid with Rs. 200, a
  // voucher of Rs. 400 bought with it lacks 20,000 cents, and the question says Rs. 200.
  const cents = await missingForVouchers(bill)
  if (cents <= 0) return true
  const missing = formatRupeesCompact(toRupees(cents))
  return confirmDialog({
    title: `Sell the gift voucher for ${missing} less?`,
    text: `The returned goods had been sold at a discount, so ${missing} of what the card says is not paid and will not be on it. For its full value, refund the goods and sell the voucher for money.`,
    confirm: 'Sell for less',
    danger: true,
  })
}

/**
 * Lines without a token add nothing, and several lines of one token give its id once, so that each
 * token is checked a single time.
 */
const tokenIdsOf = ({ lines }: Bill) => new Set(lines.flatMap(line => line.exchange_token_id ?? []))

async function requirePayable(till: Till, bill: Bill): Promise<void> {
  // Holds the sale as it may be edited now, or nothing for a new bill. Its items tell below which
  // tokens the sale had already spent.
  const edited = bill.editingSale && (await requireEditable(bill.editingSale))
  const undone = whyNotUndo(bill)
  if (undone) throw new Refusal(`${undone} Cancel the edit and recall the bill again.`)
  // Left out for an edit, which goes by the sale that was read above.
  if (!edited) await requireVouchers(till, bill)
  for (const id of tokenIdsOf(bill)) {
    // Read twice on purpose: the first read finds the record to ask about, and the second sees
    // what the fetch in between may have brought, such as another till having spent the token.
    const known = await getExchangeTokenByTokenId(id)
    if (known) await fetchComing(known, 'exchange_tokens')
    const token = known && (await getExchangeTokenByTokenId(id))
    // A token that the edited sale spent itself is not a reason to refuse. It may even be unknown
    // on this device, and if it is known, the test for redeeming it is skipped, but its lines
    // still have to be complete.
    const isOwn = edited?.items.some(line => line.exchange_token_id === id)
    if (!token && isOwn) continue
    if (!token) throw new Refusal('Exchange token is unavailable. Reload it before payment.')
    const fault = !isOwn && whyNotRedeem(till, token)
    if (fault) throw new Refusal(fault)
    assertExchangeReturnComplete(token, bill.lines)
  }
  // Everything above waited, and meanwhile a line may have been scanned. The arrays are compared
  // by identity, so a cart change has to make a new array, and lines that were not checked are not
  // paid.
  if (till.getState().bill.lines !== bill.lines) throw new Refusal('The bill has changed. Please pay again.')
}
