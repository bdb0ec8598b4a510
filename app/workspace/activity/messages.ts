/*
 * Turns a stored row into the one line of text that the feed shows for it. MESSAGES picks the
 * writer by entity, and the writers join whatever fields they find, skipping empty pieces, so that
 * a sparse row still gives at least its label. The texts also matter beyond display: newsOf
 * compares them by id, so a row whose wording changes can count as news again.
 */
import { formatRupeesCompact } from '../../../common/money'
import { getBillPaymentParts } from '../../../common/sale/paymentParts'
import type { StoredSale } from '../../../common/sale/records'
import { firstText, plainText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { formatApiTimeShort } from '../../../common/time/dateDisplay'
import type { TableRow } from '../../storage/database/schema'
import { type Entity, noteOf, saleKind, stockKind, timeIn, totalOf } from './kinds'

type Piece = string | null | undefined

const words = (...pieces: Piece[]) => pieces.filter(Boolean).join(' ')
const dotted = (...pieces: Piece[]) => pieces.filter(Boolean).join(' · ')
/**
 * The result is two characters shorter than the limit: 100 letters cut at 72 leave 69 and the
 * ellipsis.
 */
const cut = (text: string, most: number) => (text.length > most ? `${text.slice(0, most - 3)}…` : text)
const capitalised = (text: string) =>
  text.replaceAll('_', ' ').replace(/(^|\s)\S/g, first => first.toUpperCase())

/**
 * The sign is dropped because the label already tells the direction: -20.5 reads "Refund Rs.
 * 20.50". A value that is no number gives null and vanishes from the line.
 */
function amount(value: unknown): Piece {
  const rupees = readNumber(value)
  return rupees === null ? null : formatRupeesCompact(Math.abs(rupees))
}

/**
 * Takes the first usable value and adds "#" only where it is not already there.
 */
function number(...values: unknown[]): Piece {
  const text = firstText(...values)
  return text && (text.startsWith('#') ? text : `#${text}`)
}

/**
 * Adds the note unless its first 24 characters already occur in the message, whatever their case.
 * An empty note is contained in every text, so it adds nothing and leaves no dangling dot.
 */
function withNote(row: TableRow, ...pieces: Piece[]): string {
  const message = dotted(...pieces)
  const note = noteOf(row)
  const isSaid = message.toLowerCase().includes(note.slice(0, 24).toLowerCase())
  return isSaid ? message : dotted(message, cut(note, 72))
}

const SALE_WORDS = { sale: 'Sale', refund: 'Refund', exchange: 'Exchange', refunded_bill: 'Refunded bill' }

function paymentOf(sale: TableRow): Piece {
  // Storage keeps rows without types.
  const parts = getBillPaymentParts(sale as StoredSale)
  // A split payment names each part: cash 500 and card 1000 give "Cash+Card".
  if (parts.length > 0) return parts.map(({ label }) => capitalised(label)).join('+')
  const method = typeof sale.payment_method === 'string' ? sale.payment_method.trim() : ''
  // A method that begins with a bracket is stored structure, not a name for people, so it is left
  // out.
  return /^[{[]/.test(method) ? null : capitalised(method)
}

function saleMessage(sale: TableRow): string {
  const kind = saleKind(sale)
  const bill = number(sale.sale_number, sale.sale_id, sale.server_id)
  const message = dotted(words(SALE_WORDS[kind], amount(totalOf(sale)), bill), paymentOf(sale))
  // The note of a refunded bill is left out; a refund, an exchange or a plain sale keeps its own.
  return kind === 'refunded_bill' ? message : withNote(sale, message)
}

const STOCK_IN = { stock: 'Stock in', exchange: 'Exchange return', refund: 'Refund stock in' }
const STOCK_OUT = { stock: 'Stock out', exchange: 'Exchange out', refund: 'Refund stock out' }

/**
 * Only goods going in or out are worded by stockKind; adjustments and transfers read the same
 * whatever their note says, and an unknown type is plain "Stock".
 */
function movementLabel(movement: TableRow): string {
  const type = plainText(movement.movement_type)
  if (type === 'in' || type === 'return') return STOCK_IN[stockKind(movement)]
  if (type === 'out') return STOCK_OUT[stockKind(movement)]
  if (type === 'adjustment') return 'Stock adjustment'
  return type === 'transfer' ? 'Stock transfer' : 'Stock'
}

/**
 * Many movements lack a product name at first; fillStockProductNames builds the line again once it
 * has found one. A quantity of 0 is still shown, since only null is left out.
 */
function stockMessage(movement: TableRow): string {
  const quantity = readNumber(movement.quantity ?? movement.qty)
  const product = firstText(movement.product_name, movement.name, movement.item_code)
  return withNote(
    movement,
    movementLabel(movement),
    product,
    quantity === null ? null : `${Math.abs(quantity)}`,
  )
}

function timecardMessage(card: TableRow): string {
  const [from, until] = [card.clock_in, card.clock_out].map(at => timeIn(at) && formatApiTimeShort(at))
  const status = plainText(card.status)
  // The status decides where no clock-out time is stored, so an approved card reads "Clocked out"
  // even without times.
  const isOut = until || ['clocked_out', 'completed', 'approved'].includes(status)
  const label = isOut ? 'Clocked out' : from || status === 'clocked_in' ? 'Clocked in' : 'Timecard'
  const times = [from, until].filter(Boolean).join(' → ')
  return dotted(label, firstText(card.employee_name, card.name), times, firstText(card.working_place))
}

const ENDED = ['deleted', 'recovered', 'void', 'cancelled', 'canceled', 'closed', 'completed', 'complete']

function heldBillMessage(bill: TableRow): string {
  // Deleted held bills stay in the feed, unlike deleted expenses, and this label tells them from
  // open ones.
  const label = bill.deleted_at || ENDED.includes(plainText(bill.status)) ? 'Held bill history' : 'Held bill'
  return withNote(bill, words(label, amount(bill.total ?? bill.grand_total ?? bill.subtotal)))
}

function supplierBillMessage(bill: TableRow): string {
  const title = words('Supplier bill', number(bill.bill_number, bill.invoice_number))
  const supplier = firstText(bill.supplier_name, bill.vendor_name)
  // The amount follows the supplier after a space, not a dot: "Supplier bill #7 Rs. 800".
  return withNote(bill, words(dotted(title, supplier), amount(bill.bill_amount ?? totalOf(bill))))
}

/** A record in one line. */
export const MESSAGES: Record<Entity, (row: TableRow) => string> = {
  sales: saleMessage,
  stock_movements: stockMessage,
  timecards: timecardMessage,
  held_bills: heldBillMessage,
  supplier_bills: supplierBillMessage,
  exchange_tokens: row =>
    withNote(row, words('Exchange token', number(row.token_number, row.token_id, row.server_id))),
  products: row => dotted('Product', firstText(row.product_name, row.name)),
  expenses: row =>
    withNote(
      row,
      words('Expense', amount(row.amount ?? row.total)),
      firstText(row.vendor_name, row.employee_name, row.category),
    ),
  customers: row => dotted('Customer', firstText(row.customer_name, row.name)),
  employees: row => dotted('Employee', firstText(row.full_name, row.employee_name, row.name)),
  cash_registers: row =>
    dotted('Cash register', firstText(row.name, row.register_name, row.label), plainText(row.status)),
  accounts: row => dotted('Account', firstText(row.account_name, row.name, row.title)),
  // The note is only a fallback for the description here, so withNote is not used and the text is
  // cut at 40.
  transactions: row =>
    dotted(
      words('Account txn', amount(row.amount ?? row.total)),
      cut(firstText(row.description, row.notes, row.account_name) ?? '', 40),
    ),
}
