/*
 * Turns the lines a cashier chose into one return operation: a refund record with its items, a
 * negative receipt, marks on the sold bill, cash out of the drawer and goods back on the shelf.
 * The request is first checked for its bare essentials, then planned inside the write transaction,
 * where the bill is read again and the choices and the amount are compared with what is stored
 * now. Any Refusal thrown while planning stops the operation before a plan exists. The plan's
 * anchor is the refund row, and the answer to the cashier is built from it.
 */
import { formatQuantity, readCents, sumOf, toCents, toRupees } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import { splitPaymentAmount } from '../../../common/sale/classification'
import type { Seller } from '../../../common/sale/newSale'
import {
  isBillExchangeReturnLine,
  isExchangedLine,
  isLineReturnable,
  payBackMethod,
  QUANTITY_ROUNDING,
  quantityLeft,
  type ReturnChoice,
  refundAmountCents,
  soldQuantityOf,
  unitCostOf,
} from '../../../common/sale/returnValue'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { formatBusinessDateYmd } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { commitReturnOperation, type ReturnOperation } from '../../storage/commits/returns'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { findShopRow } from '../records/shopRows'
import { getCurrentSession } from '../registers/currentSession'
import type { RegisterSession } from '../registers/session'
import { readSeller } from '../sales/seller'
import type { SaleRow } from '../sales/storedSales'
import { type RefundLine, refundReceipt, toRefundLine } from './refundLines'
import { BILL_NOT_HERE, type ReturnableBill, requireOneDebtor, requireReturnableBill } from './returnableBill'
import {
  ALREADY_BACK,
  changedRow,
  drawCharacters,
  findChosenLine,
  LINE_CHANGED,
  linkToBill,
  newRow,
  type ReturnRequest,
  readGoods,
  updateOf,
} from './returnRequest'

export interface RefundRequest extends ReturnRequest {
  reason?: string
  /** The amount that the cashier has agreed to. No other is ever paid. */
  amountCents?: number
}

export interface Refund {
  id: string
  refund_number: string
  amount: number
  created_at: string
}

/** Pays goods of a bill back by the methods that paid for it. Throws what the cashier should read. */
export async function processRefund(request: RefundRequest): Promise<Refund> {
  const { id, server_id, local_id, sale_number } = request.sale
  if (!id && !server_id && !local_id && !sale_number) throw new Refusal('Sale ID is required')
  if (request.choices.length === 0) throw new Refusal('No items specified for refund')
  const [context, register] = await Promise.all([getCurrentUserContext(), getCurrentSession()])
  const { business_id, branch_id, user_id } = context
  if (!business_id || !branch_id) throw new Refusal('Return business, branch and local id are required')
  // The bill's own fields come from the open register and the user; localId is derived from the
  // request, so the receipt of one request has the same id each time it is planned.
  const seller: Seller = {
    ...(await readSeller({ _registerSession: register }, context)),
    business_id,
    branch_id,
    localId: `${request.local_id}-receipt`,
    now: new Date().toISOString(),
  }
  const { anchor } = await commitReturnOperation('refunds', request.local_id, tx =>
    planRefund(tx, request, { seller, register, userId: user_id }),
  )
  // Number, amount and time are taken from the anchor and not from the request, so a request sent
  // twice reports the refund that was stored the first time.
  const { refund_number, amount, created_at } = anchor
  return {
    id: request.local_id,
    refund_number: String(refund_number),
    amount: Number(amount),
    created_at: String(created_at),
  }
}

/**
 * Who pays back and where. The register is null when no session is open, and then no drawer is
 * lowered.
 */
interface Counter {
  seller: Seller
  register: RegisterSession | null
  userId: number | null
}

async function planRefund(
  tx: WriteTransaction,
  request: RefundRequest,
  { seller, register, userId }: Counter,
): Promise<ReturnOperation> {
  const { business_id, branch_id, registerNumber, now } = seller
  const bill = await requireReturnableBill(tx, request.sale, seller, BILL_NOT_HERE)
  const choices = checkChoices(bill, request.choices)
  // Worked out from the stored lines that checkChoices returned, not from the copies in the
  // request.
  const cents = refundAmountCents(bill, choices)
  // Without an agreed amount the computed one stands. With one, a difference of a single cent
  // refuses, since the cashier has told the customer another figure.
  if (cents !== (request.amountCents ?? cents)) throw new Refusal(LINE_CHANGED)
  // Zero passes: goods whose whole price is deducted still come back, with nothing paid.
  if (!(cents >= 0)) throw new Refusal('Invalid refund items or amount')

  // Keeps the order of the choices, because goods, lines, items and sold costs are matched by
  // index from here on. A quick item leaves a null in its place.
  const goods = await Promise.all(choices.map(({ line }) => readGoods(tx, line)))
  const lines = choices.map((choice, index) => toRefundLine(choice, goods[index]?.product))
  const { sale } = bill
  const ofBill = { business_id, branch_id, ...linkToBill(bill) }
  const method = payBackMethod(sale, bill.worth) || 'cash'
  // Undefined when nothing on the bill was bought on credit; the receipt then takes its customer
  // from the sale itself.
  const payer = requireOneDebtor(
    bill.creditBills,
    'Different customers owe for the goods of this bill, so they can only be exchanged for other goods.',
  )
  // Shared by the refund record and the receipt, so that both carry the same number, amount and
  // method. A split method is stored as JSON text.
  const facts = {
    refund_number: `REF-${formatBusinessDateYmd(now).replaceAll('-', '')}-${drawCharacters('0123456789', 4)}`,
    amount: toRupees(cents),
    reason: request.reason?.trim() || 'Refund processed',
    payment_method: typeof method === 'string' ? method : JSON.stringify(method),
  }
  const paidAt = { cash_register_id: registerNumber, register_number: registerNumber, created_by: userId }
  const refund = newRow(
    ['refunds', 'refund'],
    request.local_id,
    { ...ofBill, ...facts, ...paidAt, status: 'completed', items: lines },
    now,
  )
  // The position makes each item's id unique and repeatable. The refund has no server id yet, so
  // items point to it by local_refund_id, which later reads use to leave out items of a cancelled
  // refund.
  const items = lines.map((line, position) =>
    newRow(
      ['refund_items', 'refund_item'],
      `${request.local_id}-item-${position}`,
      { ...ofBill, ...line, refund_id: null, local_refund_id: request.local_id },
      now,
    ),
  )
  // The refund's share of the bill's tax. With tax 90.00 on 450.00 paid, a refund of 112.50 holds
  // 9000 × 11250 / 45000 = 2250 cents, or 22.50. The 1 stands in when nothing was paid, to avoid
  // dividing by zero.
  const taxCents = toCents((readCents(sale.tax_amount) * cents) / (bill.worth.paidCents || 1) / 100)
  const receipt = refundReceipt(
    sale,
    lines,
    choices.map(({ line }) => unitCostOf(line)),
    { ...facts, taxCents, id: request.local_id, payer: payer ?? sale },
    seller,
  )
  const marks = markBill(bill, choices, noteOf(lines, facts.reason, now), now)
  // Only the cash part leaves the drawer; a refund to a card gives 0 here.
  const cash = splitPaymentAmount(facts.payment_method, facts.amount).cash ?? 0
  // Undefined means that no drawer has to change, as no register is open or no cash is paid. Null
  // means that the open register has no row to lower, which refuses the refund.
  const drawer = register && cash > 0 ? await findShopRow('cash_registers', register, seller, tx) : undefined
  if (drawer === null) throw new Refusal('Refund register is unavailable')

  return {
    anchor: refund.row,
    rows: [...items.map(item => item.row), ...marks.rows, ...receipt.rows],
    changes: [receipt.change, ...marks.changes, refund.change, ...items.map(item => item.change)],
    register: drawer && { pk: drawer.pk, amount: cash },
    returns: lines.flatMap(({ quantity, cost_price, product_name }, index) => {
      const { product, product_id } = goods[index] ?? {}
      // A quick item is paid back without a stock movement.
      if (!goods[index]) return []
      // Goods that come back still have their stickers; those that wait for other pieces must not be forgotten.
      const areWaiting =
        product?.barcode_sticker_status !== 'printed' && Number(product?.barcode_sticker_count) > 0
      return {
        product_id,
        quantity,
        cost_price,
        notes: `Refund #${facts.refund_number} - ${product_name} - Stock returned to inventory`,
        product_updates: areWaiting ? null : { barcode_sticker_status: 'printed', barcode_sticker_count: 0 },
      }
    }),
  }
}

/**
 * Swaps what the cashier saw for what is stored, refusing on any difference that matters.
 * Quantities of zero or less are dropped first, so a dialog may send lines that were left
 * untouched.
 */
function checkChoices(bill: ReturnableBill, asked: readonly ReturnChoice[]): ReturnChoice[] {
  const choices = asked
    .filter(choice => choice.quantity > 0)
    .map(choice => {
      const { line: seen, quantity } = choice
      const name = seen.product_name || seen.item_code || 'item'
      const stored = findChosenLine(bill, choice)
      if (!stored) throw new Refusal(`Sale item not found for product: ${name}`)
      const sold = soldQuantityOf(stored.line)
      // The tolerance lets weighed quantities through that differ only by rounding.
      if (quantity > sold + QUANTITY_ROUNDING) {
        throw new Refusal(
          `Cannot refund more than available quantity for item: ${name}. Available: ${sold}, Requested: ${quantity}`,
        )
      }
      if (isExchangedLine(stored.line)) throw new Refusal(ALREADY_BACK)
      // Of 3 sold with 3 already back, none are left and a request for 3 ends here. If only 1 had
      // come back, a request for 1 more would pass and be caught by the comparison of returned
      // counts below.
      if (stored.line.is_refund || quantity > quantityLeft(stored) + QUANTITY_ROUNDING) {
        throw new Refusal(`Item "${name}" has already been refunded and cannot be refunded again.`)
      }
      // Somebody else has just taken some of it back, perhaps the very same pieces.
      if (stored.returned !== choice.returned) throw new Refusal(LINE_CHANGED)
      // The stored line comes last and replaces the one from the request. Later steps compare
      // lines by identity, which works only with the objects of this bill.
      return { ...choice, ...stored }
    })
  if (choices.length === 0) throw new Refusal('No valid items to refund')
  // A set holds each line once, so two choices of one line make it smaller than the list, as does
  // a line that cannot be returned. Each choice was checked alone, and together they could exceed
  // what is left.
  const lines = new Set(choices.map(({ line }) => line).filter(isLineReturnable))
  if (lines.size < choices.length) throw new Refusal('Invalid refund items or amount')
  return choices
}

/**
 * Reads like "1 × Soap (Refund processed)" after the time, with goods parted by commas.
 */
function noteOf(lines: readonly RefundLine[], reason: string, now: string): string {
  const goods = lines.map(
    line => `${formatQuantity(line.quantity)} × ${line.product_name || line.item_code || 'item'}`,
  )
  return `Refunded at ${formatApiDateTime(now)}: ${goods.join(', ')} (${reason})`
}

/** Marks the lines that have come back whole, and the bill once all of them have. */
function markBill(
  { sale, lines }: ReturnableBill,
  choices: readonly ReturnChoice[],
  note: string,
  now: string,
) {
  // A line counts as whole when this refund takes all that was left. Of 3 sold with 2 back,
  // returning 1 marks it; returning 1 of 3 untouched ones does not.
  const whole = choices.flatMap(choice =>
    choice.quantity >= quantityLeft(choice) - QUANTITY_ROUNDING ? [choice.line] : [],
  )
  // Lines that still hold goods with the customer. Lines for goods handed in by exchange are not
  // sold goods and must not keep the bill open.
  const kept = sumOf(lines, ({ line }) =>
    Number(!line.is_refund && !whole.includes(line) && !isBillExchangeReturnLine(line)),
  )
  const notes = String(sale.notes ?? '').trim()
  const fields: Partial<SaleRow> = {
    notes: notes.includes(note) ? notes : [notes, note].filter(Boolean).join('\n'),
    ...(kept === 0 && { is_refund: true }),
  }
  // The rows change this device and the changes tell the server, with the same fields in both.
  return {
    rows: [...whole.map(line => changedRow(line, { is_refund: true }, now)), changedRow(sale, fields, now)],
    changes: [
      ...whole.map(line => updateOf('sale_items', line, { is_refund: true })),
      updateOf('sales', sale, fields),
    ],
  }
}
