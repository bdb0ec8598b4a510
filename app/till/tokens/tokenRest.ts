import { creditShareOf } from '../../../common/customers/credit'
import { readCents, sumOf } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { partOf, payBackMethod } from '../../../common/sale/returnValue'
import { type ExchangeToken, getExchangeTokenByTokenId } from '../../data/returns/exchangeTokens'
import { readReturnableBill, requireOneDebtor } from '../../data/returns/returnableBill'
import { findSaleRowByAnyId } from '../../data/sales/findSale'
import { customerOf } from '../bills/recallBill'
import type { Bill, BillCustomer } from '../cart/bill'

/** What goes back of tokens that are worth more than the new goods. */
export interface TokenRest {
  moneyCents: number
  /** Was never paid, so it comes off what the debtor owes. */
  owedCents: number
  debtor: BillCustomer | null
}

/** Against goods a token counts in full. What they leave of it goes back as a refund of its goods would. */
export async function splitTokenRest({ lines }: Bill, restCents: number): Promise<TokenRest> {
  const ids = new Set(lines.flatMap(line => line.exchange_token_id ?? []))
  const tokens = (await Promise.all([...ids].map(getExchangeTokenByTokenId))).filter(token => token !== null)
  const worth = sumOf(tokens, token => readCents(token.amount))
  const paid = sumOf(tokens, token => readCents(token.paid_amount))
  const cents = paid < worth ? partOf(paid, worth, 0, restCents) : restCents

  const debts = (await Promise.all(tokens.map(readDebt))).filter(debt => debt.cents > 0)
  const debtor = requireOneDebtor(
    debts.map(debt => debt.bill),
    'What is left is for goods that different customers bought on credit. Use one token at a time, or add goods.',
  )
  const owedCents = partOf(
    sumOf(debts, debt => debt.cents),
    paid,
    0,
    cents,
  )
  return { moneyCents: cents - owedCents, owedCents, debtor: debtor ? customerOf(debtor) : null }
}

/** How much of a token's goods was bought on credit, and the bill they came from. */
async function readDebt({ local_sale_id, sale_id, paid_amount, original_bill_number }: ExchangeToken) {
  const sale = await findSaleRowByAnyId(local_sale_id ?? sale_id)
  const bill = sale && (await readReturnableBill(sale))
  if (!bill)
    throw new Refusal(
      `Bill ${original_bill_number} of this token is not on this device. Sync, then pay again.`,
    )
  const cents = creditShareOf(payBackMethod(bill.sale, bill.worth), readCents(paid_amount))
  return { cents, bill }
}
