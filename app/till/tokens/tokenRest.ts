import { isCreditMethod } from '../../../common/customers/credit'
import { formatRupeesCompact, readCents, sumOf, toRupees } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { normalizePaymentMethod } from '../../../common/sale/classification'
import { isCashPayment } from '../../../common/sale/payments'
import type { SalePayment } from '../../../common/sale/records'
import { isPaidWithGoods, partOf, payBackMethod, sharesOf } from '../../../common/sale/returnValue'
import { type ExchangeToken, getExchangeTokenByTokenId } from '../../data/returns/exchangeTokens'
import { readReturnableBill, requireOneDebtor } from '../../data/returns/returnableBill'
import { findSaleRowByAnyId } from '../../data/sales/findSale'
import { customerOf } from '../bills/recallBill'
import { type Bill, type BillCustomer, computeBillTotals } from '../cart/bill'
import { isVoucherLine } from '../cart/line'

/** What goes back of tokens that are worth more than the new goods. */
export interface TokenRest {
  /** In cents by payment method. */
  money: ReadonlyMap<string, number>
  /** Was never paid, so it comes off what the debtor owes. */
  owedCents: number
  debtor: BillCustomer | null
}

/** What the tokens on a bill count for, and what had been paid for their goods. */
async function readTokens(lines: Bill['lines']) {
  const ids = new Set(lines.flatMap(line => line.exchange_token_id ?? []))
  const tokens = (await Promise.all([...ids].map(getExchangeTokenByTokenId))).filter(token => token !== null)
  const worth = sumOf(tokens, token => readCents(token.amount))
  const paid = sumOf(tokens, token => readCents(token.paid_amount))
  return { tokens, worth, paidOf: (cents: number) => (paid < worth ? partOf(paid, worth, 0, cents) : cents) }
}

/** Nobody has paid the discount that returned goods had: a gift voucher that is bought with them lacks as much. */
export async function missingForVouchers(bill: Bill): Promise<number> {
  if (bill.editingSale || !bill.lines.some(isVoucherLine)) return 0
  const { worth, paidOf } = await readTokens(bill.lines)
  const spent = worth + Math.min(0, computeBillTotals(bill).totalCents)
  return spent - paidOf(spent)
}

/**
 * Against goods a token counts in full. What they leave of it goes back as a refund of its goods would: what was paid in
 * cash by the method that is `asked` for, everything else the way it came.
 */
export async function splitTokenRest({ lines }: Bill, restCents: number, asked: string): Promise<TokenRest> {
  const { tokens, paidOf } = await readTokens(lines)
  const cents = paidOf(restCents)

  const origins = await Promise.all(tokens.map(readOrigin))
  const shares: Record<string, number> = {}
  for (const { paidBy } of origins)
    for (const [method, share] of Object.entries(paidBy)) shares[method] = (shares[method] ?? 0) + share
  const money = new Map<string, number>()
  let owedCents = 0
  for (const [method, share] of Object.entries(sharesOf(shares, cents))) {
    const way = method === 'cash' || method === normalizePaymentMethod(asked) ? asked : method
    if (isCreditMethod(method)) owedCents += share
    else money.set(way, (money.get(way) ?? 0) + share)
  }
  const debtor = requireOneDebtor(
    origins.flatMap(({ debtors }) => debtors),
    'What is left is for goods that different customers bought on credit. Use one token at a time, or add goods.',
  )
  return { money, owedCents, debtor: debtor ? customerOf(debtor) : null }
}

/** All that leaves the drawer: the rest, and what the customer had paid in cash for this bill already. */
export const changeOf = ({ money }: TokenRest, { partialPayments }: Bill): number =>
  (money.get('cash') ?? 0) + sumOf(partialPayments.filter(isCashPayment), ({ amount }) => readCents(amount))

/** What goes back beside the change: the rest that was paid and is no cash, and what was paid otherwise. */
export function paidBackBeside({ money }: TokenRest, { partialPayments }: Bill): SalePayment[] {
  const others = [...money].filter(([method]) => method !== 'cash' && !isPaidWithGoods(method))
  const paid = partialPayments.filter(payment => !isCashPayment(payment))
  return [...paid, ...others.map(([method, cents]) => ({ method, amount: toRupees(cents) }))]
}

/** Whoever sees only a sum hands it out. */
export const describeOwed = ({ owedCents, debtor }: TokenRest): string =>
  owedCents > 0
    ? `${formatRupeesCompact(toRupees(owedCents))} was bought on credit and comes off what ${debtor?.customer_name || 'the customer'} owes.`
    : ''

/** By which methods a token's goods were paid, and who owes what of it was on credit. */
async function readOrigin(token: ExchangeToken) {
  const { local_sale_id, sale_id, original_bill_number, paid_by, debtors } = token
  const paidCents = readCents(token.paid_amount)
  if (paid_by) return { paidBy: sharesOf(paid_by, paidCents), debtors }
  const sale = await findSaleRowByAnyId(local_sale_id ?? sale_id)
  const bill = sale && (await readReturnableBill(sale))
  if (!bill)
    throw new Refusal(
      `Bill ${original_bill_number} of this token is not on this device. Sync, then pay again.`,
    )
  return { paidBy: sharesOf(payBackMethod(bill.sale, bill.worth), paidCents), debtors: bill.creditBills }
}
