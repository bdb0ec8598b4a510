import { CREDIT_SALE } from '../../../common/customers/credit'
import { tenDigitMobile } from '../../../common/customers/mobile'
import { formatRupeesCompact, readCents, sumOf, toCents, toRupees } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { isExchangeReturn } from '../../../common/sale/lineKinds'
import { applyPayments, GIFT_VOUCHER, isCashPayment } from '../../../common/sale/payments'
import type { SalePayment } from '../../../common/sale/records'
import type { FoundVoucher } from '../../../common/vouchers/voucher'
import type { PaymentMethod } from '../../data/registers/methodRules'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { isGateAsking } from '../access/runGate'
import { checkPosActionAllowed } from '../approvals/approval'
import { checkBeforeSale } from '../bills/checkBeforeSale'
import { type Bill, computeBillTotals } from '../cart/bill'
import { ensureCartDiscountsPreApproved } from '../cart/discounts'
import { describeWays, tellWhatToHandBack } from '../cart/handBack'
import { givePartsBack, takeParts } from '../cart/partPayments'
import { catalogue } from '../catalogue/catalogue'
import { recordCustomerAccountPayment } from '../customer/accountPayment'
import { prepareCreditSale } from '../customer/creditSale'
import { takeCustomerWait } from '../customer/waiting'
import { isHeldForRecheck } from '../recheck/checking'
import { describeSaleError } from '../register/describeRegisterError'
import { showTillFault, showTillToast } from '../screen/feedback'
import { clearSearch } from '../screen/openLayers'
import { setSearchText, type Till } from '../screen/tillStore'
import { changeOf, describeOwed, paidBackBeside, splitTokenRest, type TokenRest } from '../tokens/tokenRest'
import { askVoucherTender } from '../vouchers/voucherTender'
import { changeOffer, completeSale } from './completeSale'
import { confirmMethod } from './confirmMethod'
import { isCode, isMistypedTender, readTender } from './paymentKeys'
import { type SalePorts, salePorts } from './salePorts'

export interface Tender {
  method: Pick<PaymentMethod, 'method_code' | 'method_name'>
  /** What is handed over, as it stands in the search bar. Without an amount it is exactly what is left to pay. */
  typed?: string
  /** The same, from elsewhere. */
  tenderCents?: number
  /** The gift voucher that was scanned to pay. */
  voucher?: FoundVoucher
  withReceipt: boolean
}

/** Takes a payment. Once nothing is left to pay, the bill becomes a sale. Only one payment is taken at a time. */
export async function payBill(till: Till, tender: Tender, ports: SalePorts = salePorts): Promise<void> {
  const { isPaying, bill } = till.getState()
  if (isPaying || isGateAsking(till)) return
  const isByVoucher = tender.method.method_code === GIFT_VOUCHER
  if (isByVoucher && bill.lines.length === 0)
    return showTillFault('Add items to the bill before using a gift voucher.', 3500)
  if (bill.lines.length === 0 && bill.customer)
    return recordCustomerAccountPayment(till, bill.customer, tender.method, tender.typed ?? '')
  if (bill.lines.length === 0) return showTillFault('Cart is empty. Please add items first.')
  if (isHeldForRecheck(till)) return
  const typed = tender.typed?.trim() ?? ''
  if (isMistypedTender(typed)) return showTillFault(`"${typed}" is not an amount. Nothing was paid.`)
  // From a scanner that sends no Enter. Before a credit sale stands a phone number.
  const isArticle =
    readTender(typed) === null && (isCode(typed) || catalogue.byCode(typed).matches.length > 0)
  if (isArticle && !(tender.method.method_code === CREDIT_SALE && tenDigitMobile(typed)))
    return showTillFault(`${typed} is not on the bill yet. Press Enter to add it, then pay.`, 5000)
  till.setState({ isPaying: true })
  try {
    const answer = ensureCartDiscountsPreApproved(till)
    // Without a wait all that a payment changes is drawn in one go: a weak device shows the change sooner.
    if (answer !== true && !(await answer)) return
    const check = checkBeforeSale(till)
    if (check !== true && !(await check)) return
    if (bill.editingSale && !(await confirmMethod(till, tender.method))) return
    takeCustomerWait(till)
    const take = tender.method.method_code === CREDIT_SALE ? sellOnCredit : takePayment
    await (isByVoucher ? takeVoucher : take)(till, tender, ports)
  } catch (error) {
    // The bill is as it was, but a key that seems to do nothing is pressed again and again.
    if (!(error instanceof Refusal)) logCaughtError('Failed to take the payment', error, { level: 'error' })
    showTillFault(describeSaleError(error), 5000)
  } finally {
    till.setState({ isPaying: false })
  }
}

async function sellOnCredit(till: Till, tender: Tender, ports: SalePorts): Promise<void> {
  const { method, typed = '', withReceipt } = tender
  const ending = await prepareCreditSale(till, typed, withReceipt)
  if (ending === 'credit') await takePayment(till, { method, withReceipt }, ports)
  if (ending === 'cash')
    await takePayment(
      till,
      { typed, withReceipt, method: { method_code: 'cash', method_name: 'Cash' } },
      ports,
    )
}

async function takeVoucher(till: Till, tender: Tender, ports: SalePorts): Promise<void> {
  const given = await askVoucherTender(till, tender.voucher)
  if (given) await takePayment(till, { ...tender, tenderCents: given.cents }, ports, given.code)
}

async function takePayment(
  till: Till,
  tender: Tender,
  ports: SalePorts,
  voucher_code?: string,
): Promise<void> {
  const { method, typed = '', tenderCents, withReceipt } = tender
  const { bill } = till.getState()
  const { totalCents, remainingCents } = computeBillTotals(bill)
  if (totalCents < 0) return payOut(till, tender, -totalCents, ports)
  const givenCents = tenderCents ?? (toCents(Number(readTender(typed))) || remainingCents)
  const isCash = method.method_code === 'cash'
  // Only cash gives change. Of a card no more is taken than what is due.
  const cents = isCash ? givenCents : Math.min(givenCents, remainingCents)
  const payment = {
    method: method.method_code,
    amount: toRupees(cents),
    ...(voucher_code && { voucher_code }),
  }
  const isNothing = cents === 0 && !voucher_code && bill.partialPayments.length > 0
  const payments = applyPayments([...bill.partialPayments, ...(isNothing ? [] : [payment])], totalCents)
  clearSearch(till, typed)

  const leftCents = Math.max(0, remainingCents - cents)
  if (leftCents === 0) {
    const isTaken = await completeSale(till, payments, withReceipt, ports)
    if (isTaken) tellInOffer(till, payments.filter(row => !isCashPayment(row)).map(toSurplus), bill)
    else if (!till.getState().entry.searchText) setSearchText(till, typed)
    return
  }
  takeParts(till, payments)
  const [given, left] = [cents, leftCents].map(amount => formatRupeesCompact(toRupees(amount)))
  showTillToast(`${method.method_name}: ${given} | Remaining: ${left}`, 4000)
}

/**
 * A token is worth more than the new goods. In cash the rest is change; any other method books it as given back. Only
 * what was paid in cash leaves the drawer, and what was bought on credit is booked on its debtor's account.
 */
async function payOut(till: Till, tender: Tender, restCents: number, ports: SalePorts): Promise<void> {
  const { bill } = till.getState()
  const method = tender.method.method_code
  const rest = await splitTokenRest(bill, restCents, method)
  const { money, owedCents, debtor } = rest
  if (!(await mayPayOut(till, rest, restCents))) return
  const ways = new Map(owedCents > 0 ? [...money, [CREDIT_SALE, owedCents]] : money)
  if (ways.size === 0) ways.set(method, 0)
  const givenInCash = toRupees(changeOf(rest, bill) - (money.get('cash') ?? 0))
  const payments = [...ways].map(([method, cents]) => {
    const applied = 0 - toRupees(cents)
    return { method, amount: method === 'cash' ? givenInCash : applied, amount_applied: applied }
  })
  // The discount with which the returned goods were sold goes back as well.
  const discountCents = bill.discountCents + sumOf([...ways.values()], cents => cents) - restCents
  const sold = { ...bill, discountCents, customer: debtor ?? bill.customer }
  clearSearch(till, tender.typed)
  if (!(await completeSale(till, payments, tender.withReceipt, ports, sold))) return
  givePartsBack(till, bill.partialPayments)
  changeOffer(till, bill.billId, { changeCents: changeOf(rest, bill) })
  const owed = describeOwed(rest)
  if (owed) showTillToast(owed, 8000)
  tellInOffer(till, paidBackBeside(rest, bill), bill, owed)
}

/** The dialog after the payment lies over every other message. */
function tellInOffer(till: Till, payments: readonly SalePayment[], bill: Bill, owed = ''): void {
  const toHandBack = [tellWhatToHandBack(till, payments, bill), owed].filter(Boolean).join(' · ')
  if (toHandBack) changeOffer(till, bill.billId, { toHandBack })
}

/**
 * Without new goods a token is nothing but a refund, and nearly so beside goods that cost less than what goes out. Where
 * less goes out than the total says, the cashier reads it before the customer does.
 */
async function mayPayOut(till: Till, rest: TokenRest, restCents: number): Promise<boolean> {
  const { money, owedCents } = rest
  const goods = till.getState().bill.lines.filter(line => !isExchangeReturn(line))
  const isRefund = restCents > sumOf(goods, line => readCents(line.line_total))
  if (isRefund && !(await checkPosActionAllowed(till, 'refund'))) {
    showTillFault('Refund requires approval')
    return false
  }
  const isLess = sumOf([...money.values()], cents => cents) + owedCents < restCents
  if (goods.length > 0 && !isLess) return true
  const ways = describeWays(till, money)
  const text =
    goods.length > 0
      ? `The token is worth ${formatRupeesCompact(toRupees(restCents))} more than the new goods, but the customer gets back no more than was paid for the returned ones.`
      : 'No new goods are on this bill, so the customer gets back what the returned ones were worth, but no more than was paid for them.'
  return confirmDialog({
    title: `Refund ${ways || formatRupeesCompact(0)}?`,
    text: `${text} ${describeOwed(rest)}`.trim(),
    confirm: 'Refund',
    danger: true,
  })
}

/** What a payment took too much, since the bill became smaller after it. */
function toSurplus({ amount, amount_applied, ...payment }: SalePayment): SalePayment {
  return { ...payment, amount: toRupees(readCents(amount) - readCents(amount_applied)) }
}
