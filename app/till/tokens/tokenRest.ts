import { isCreditMethod } from '../../../common/customers/credit'
import { readCents, sumOf } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { splitPaymentAmount } from '../../../common/sale/classification'
import { partOf } from '../../../common/sale/returnValue'
import { type ExchangeToken, getExchangeTokenByTokenId } from '../../data/returns/exchangeTokens'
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
  const [debtor = null, another] = new Map(
    debts.map(debt => [JSON.stringify(debt.debtor), debt.debtor]),
  ).values()
  if (another)
    throw new Refusal(
      'These tokens are for goods that different customers bought on credit. Use one at a time.',
    )
  const owedCents = partOf(
    sumOf(debts, debt => debt.cents),
    paid,
    0,
    cents,
  )
  return { moneyCents: cents - owedCents, owedCents, debtor }
}

/** How much of a token's goods was bought on credit, and by whom. */
async function readDebt({ local_sale_id, sale_id, paid_amount, original_bill_number }: ExchangeToken) {
  const sale = await findSaleRowByAnyId(local_sale_id ?? sale_id)
  if (!sale)
    throw new Refusal(
      `Bill ${original_bill_number} of this token is not on this device. Sync, then pay again.`,
    )
  const shares = Object.entries(splitPaymentAmount(sale.payment_method, paid_amount))
  const cents = sumOf(shares, ([method, share]) => (isCreditMethod(method) ? readCents(share) : 0))
  return { cents, debtor: customerOf(sale) }
}
