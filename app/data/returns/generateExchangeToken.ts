/*
 * Turns goods brought back from a bill into a token that pays for another one.
 * generateExchangeToken hands planExchange to commitReturnOperation, which gives it a write
 * transaction. planExchange checks the bill and the chosen lines as they are stored, values them
 * and returns what is to be written: the token, the marks on the lines, the changes and the stock
 * to put back. A Refusal on the way is thrown before any of this is returned.
 */
import { readCents, sumOf, toRupees } from '../../../common/money'
import { moveStock } from '../../../common/products/stock'
import { formatCurrency } from '../../../common/receipt/amounts'
import { Refusal } from '../../../common/refusal'
import type { StoredSaleLine } from '../../../common/sale/records'
import {
  isLineReturnable,
  QUANTITY_ROUNDING,
  quantityLeft,
  type ReturnChoice,
  refundAmountCents,
  returnedLineValue,
} from '../../../common/sale/returnValue'
import { snapshotSaleLine } from '../../../common/sale/sourceLine'
import { originOfGoods } from '../../../common/sale/tokenOrigin'
import { firstText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { getCurrentUserContext, type UserContext } from '../../auth/scope'
import { commitReturnOperation, type ReturnOperation } from '../../storage/commits/returns'
import { serverIdOf } from '../../storage/database/records'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { type ExchangeToken, type ExchangeTokenLine, toExchangeToken } from './exchangeTokens'
import { type ReturnableBill, requireReturnableBill } from './returnableBill'
import {
  ALREADY_BACK,
  changedRow,
  describeGoods,
  drawCharacters,
  findChosenLine,
  LINE_CHANGED,
  linkToBill,
  newRow,
  type ReturnRequest,
  readGoods,
  updateOf,
} from './returnRequest'

export type ExchangeTokenRequest = ReturnRequest

const INCOMPLETE = 'Original bill and returned products are required'
/** No I, O, 0 or 1: the number is read from paper. */
const READABLE = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

/** Takes goods back into stock and gives a token for their value. A repeated request gives it with `_duplicate`. */
export async function generateExchangeToken(request: ExchangeTokenRequest): Promise<ExchangeToken> {
  if (request.choices.length === 0) throw new Refusal(INCOMPLETE)
  // Read before the transaction is asked for: one of IndexedDB closes while something else is
  // awaited.
  const context = await getCurrentUserContext()
  const { anchor, replay } = await commitReturnOperation('exchange_tokens', request.local_id, tx =>
    planExchange(tx, request, context),
  )
  return { ...toExchangeToken(anchor), ...(replay && { _duplicate: true }) }
}

async function planExchange(
  tx: WriteTransaction,
  request: ExchangeTokenRequest,
  context: UserContext,
): Promise<ReturnOperation> {
  const bill = await requireReturnableBill(tx, request.sale, context, INCOMPLETE)
  const { sale } = bill
  const choices = checkChoices(bill, request.choices)
  // choices, goods and products share one order, and the index ties them together below, so none
  // of them may be filtered or sorted on the way.
  const goods = await Promise.all(choices.map(({ line }) => readGoods(tx, line)))
  const products = choices.map((choice, index) => toTokenLine(choice, goods[index]?.product_id))
  // Added in cents, so that line totals such as 0.10 and 0.20 give exactly 0.30.
  const amount = toRupees(sumOf(products, line => readCents(line.line_total)))
  const discount = toRupees(sumOf(products, line => readCents(line.discount_amount)))
  // The till makes a line of each product that is worth something: such a token could never be spent.
  if (amount <= 0)
    throw new Refusal('These items have no value to exchange. Refund them to restore their stock.')

  // One moment serves the token id, the new row and the changed lines.
  const now = new Date().toISOString()
  const token_id = `EXCH-${Date.parse(now)}-${drawCharacters(READABLE, 9)}`
  const token_number = `#${drawCharacters(READABLE, 6)}`
  const { row, change } = newRow(
    ['exchange_tokens', 'exchange_token'],
    request.local_id,
    {
      business_id: context.business_id,
      branch_id: context.branch_id,
      created_by: context.user_id,
      token_id,
      token_number,
      ...linkToBill(bill),
      original_bill_number: sale.sale_number,
      // It counts in the register of the bill that it pays for.
      cash_register_id: null,
      products,
      exchange_count: products.reduce((units, line) => moveStock(units, line.quantity), 0),
      exchange_value: amount,
      amount,
      ...originOfGoods(sale, bill, refundAmountCents(bill, choices)),
      total_discount: discount,
      notes: discount > 0 ? `Per-item discount: ${formatCurrency(discount)}` : '',
      status: 'pending',
    },
    now,
  )
  // The rows of the lines get only this mark; the changes carry the number of the bill and a
  // snapshot of the line as well.
  const mark: StoredSaleLine = { is_exchange: true, exchange_token_id: token_id }
  const marks = choices.map(({ line }) =>
    updateOf('sale_items', line, {
      ...mark,
      source_sale_number: sale.sale_number,
      source_line: snapshotSaleLine(line),
    }),
  )
  const notes = `Exchange return - Token: ${token_number}, Original Bill: ${sale.sale_number}`
  // A line without goods in stock keeps its value in the token but puts nothing back.
  return {
    anchor: row,
    rows: choices.map(({ line }) => changedRow(line, mark, now)),
    changes: [...marks, change],
    returns: products.flatMap(({ product_id, quantity }, index) =>
      goods[index] ? { product_id, quantity, notes } : [],
    ),
  }
}

function checkChoices(bill: ReturnableBill, asked: readonly ReturnChoice[]): ReturnChoice[] {
  // The same line twice in one request is refused: with 1 unit left, two choices of 1 would each
  // pass the quantity check.
  const taken = new Set<unknown>()
  return asked.map(choice => {
    const stored = findChosenLine(bill, choice)
    if (!stored || taken.has(stored)) {
      throw new Refusal(
        'Original sale line is unavailable or ambiguous. Sync and reopen the bill before exchanging.',
      )
    }
    taken.add(stored)
    if (!isLineReturnable(stored.line)) throw new Refusal(ALREADY_BACK)
    // Written as a negation so that NaN is refused too, since its comparisons are false. The small
    // allowance lets through fractions that differ only by rounding.
    if (!(choice.quantity > 0 && choice.quantity <= quantityLeft(stored) + QUANTITY_ROUNDING)) {
      throw new Refusal('Invalid exchange return quantity')
    }
    // The request states how much of the line it took to be back already; another amount in the
    // store means that the line has changed since.
    if (stored.returned !== choice.returned) throw new Refusal(LINE_CHANGED)
    // What is stored is spread last and wins over what the request says in the same fields.
    return { ...choice, ...stored }
  })
}

function toTokenLine(choice: ReturnChoice, productId: unknown): ExchangeTokenLine {
  const { line } = choice
  // The discount is the part of the gross price that is not credited: 100 gross with a value of 90
  // leaves 10.
  const { grossCents, valueCents } = returnedLineValue(choice)
  return {
    sale_item_id: serverIdOf(line),
    sale_item_local_id: line.local_id ?? null,
    source_line: snapshotSaleLine(line),
    product_id: readNumber(productId),
    ...describeGoods(choice),
    variant_name: firstText(line.variant_name) || null,
    line_total: toRupees(valueCents),
    discount_amount: toRupees(grossCents - valueCents),
    cost_price: readNumber(line.cost_price) ?? 0,
  }
}
