import { isDeepStrictEqual } from 'node:util'
import { creditCentsOf } from '../../../common/customers/credit'
import { readCents } from '../../../common/money'
import {
  MARKS_WITHOUT_STOCK,
  moveStock,
  soldPerProduct,
  soldProductId,
  takesStock,
} from '../../../common/products/stock'
import { unitCostOf } from '../../../common/products/summary'
import type { ShopRecord } from '../../../common/records/kinds'
import { LONGEST_TEXT } from '../../../common/records/soundRecord'
import { isOriginalBill } from '../../../common/reports/bills'
import { isRefundReceipt, isReportableSale, splitPaymentAmount } from '../../../common/sale/classification'
import { returnCounter, unitPriceOf } from '../../../common/sale/returnValue'
import { cutText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { readStoredJson, readStoredList } from '../../../common/text/storedJson'
import { readKnown } from '../read'
import type { RecordWriter } from '../write'
import { findDebtor } from './debtors'
import { settleEditedStock } from './editedStock'
import type { Fields } from './effects'
import { spendTokens } from './exchangeTokens'
import { isOfOtherBranch } from './find'
import { findPersonName } from './firstSum'
import { fullNameOf, shelfPriceOf } from './formerPrice'
import { isEditedTwice, keepMoneyOfReplacedEdit } from './replacedEdit'
import { editedAndReturned, mayBeNamedBy, OF_SALE, returnsUpTo } from './returns'
import { giveOwnIds, linesOf, paidBack, paymentsOf, productsOf } from './sales'
import { noteUnpaid } from './unpaid'

/**
 * An edited bill names all of its lines, or none when they stay. The till sends what came back and what went out as
 * movements of their own, and says in `moved_stock` what they add up to.
 */
export async function changeSale(
  records: RecordWriter,
  sale: ShopRecord,
  changes: Fields,
  personId: number,
): Promise<Fields> {
  // An edit sells no voucher, and takes none back. Whether all goods came back is read from the refunds.
  const { items, moved_stock, is_refund, refund_id, sale_number, gift_voucher_sales, ...told } = changes
  // Only whole bills are given back to a server. Whether it was edited is worked out here.
  const { is_recovered, is_edited_sale, original_bill_data, ...given } = told
  const others = { ...given, ...(given.total_amount !== undefined && paidBack({ ...sale, ...given })) }
  const fields: Fields = {
    ...others,
    // The first one stands on the customer's paper, and opens the page of this bill.
    ...(sale_number && !sale.sale_number ? { sale_number } : {}),
    ...(typeof others.notes === 'string' && { notes: keepRefundNotes(sale.notes, others.notes) }),
    ...(await formerBill(records, sale, { ...others, items, original_bill_data }, personId)),
  }
  const bill = { ...sale, ...fields }
  // After the bill, which it is held against.
  if (isEditedTwice(sale, changes))
    records.postpone(later => keepMoneyOfReplacedEdit(later, sale, bill, personId), [sale.id])
  await noteUnpaid(records, bill, personId, sale)
  if (Array.isArray(items)) {
    const moved = await replaceLines(records, bill, items, moved_stock)
    const edit = readStoredList<Fields>(Object(fields.original_bill_data).edits).at(-1)
    if (edit) Object.assign(edit, moved)
    await spendTokens(records, bill, items, records.time)
  }
  if (Array.isArray(fields.payments) && !isDeepStrictEqual(fields.payments, sale.payments)) {
    await deleteParts(records, 'sale_payments', await partsOf(records, 'sale_payments', sale))
    await records.createAll(paymentsOf(bill, fields.payments))
  }
  return fields
}

/** What says how much lies in which drawer, who owes the rest, what was earned and by whom, however a device writes it. */
const MONEY: Record<string, (value: unknown) => unknown> = {
  total_amount: readCents,
  paid_amount: readCents,
  discount_amount: readCents,
  tax_amount: readCents,
  total_cost: readCents,
  gross_profit: readCents,
  total_profit: readCents,
  cash_register_id: String,
  register_number: String,
  session_id: String,
  customer_id: String,
  customer_local_id: String,
  employee_id: String,
  cashier_id: String,
  cashier_name: String,
  payments: list =>
    Array.isArray(list)
      ? list.map(one => `${Object(one).method} ${readCents(Object(one).amount)}`).sort()
      : list,
}

const partsOfTotal = ({ payment_method, total_amount }: Fields) =>
  splitPaymentAmount(payment_method, total_amount)

/**
 * What the sums make of a bill: whether they hold it, on which side, by which methods it was paid, what is owed and taken
 * off.
 */
function shareInSums(sale: Fields) {
  const bill = { ...sale, deleted_at: null }
  return [
    isReportableSale(bill),
    isRefundReceipt(bill),
    isOriginalBill({ sale: bill }),
    partsOfTotal(sale),
    creditCentsOf(bill),
    readCents(sale.discount_amount),
  ]
}

/**
 * Owners hear of each, and each evening looks at those that came since. Each keeps what was paid before it. Nobody needs as
 * many: the evening names a bill that has them.
 */
export const MOST_EDITS = 50

/**
 * Whoever changes what was paid leaves a trace, whatever his device says or leaves out: the bill keeps what stood there
 * first, when that was and who did it. Of what a device says of that only the time counts.
 */
async function formerBill(
  records: RecordWriter,
  sale: ShopRecord,
  changes: Fields,
  personId: number,
): Promise<Fields> {
  const { items } = changes
  const isChanged =
    (Array.isArray(items) && !isDeepStrictEqual(goodsOf(items), goodsOf(await livingLines(records, sale)))) ||
    !isDeepStrictEqual(shareInSums({ ...sale, ...changes }), shareInSums(sale)) ||
    Object.entries(MONEY).some(
      ([name, read]) =>
        name in changes &&
        (sale[name] ?? null) !== null &&
        !isDeepStrictEqual(read(changes[name]), read(sale[name])),
    )
  const told = asObject(changes.original_bill_data)
  const earlier = asObject(sale.original_bill_data)
  const isTold = told !== undefined && !(earlier && told.edited_at === earlier.edited_at)
  const isEdited = isChanged || isTold
  if (!isEdited && !(await isOwedByOther(records, sale, changes)))
    return earlier ? { original_bill_data: earlier } : {}
  // By the time of an edit counts know what they have held. Another cashier, say, moves no money.
  const isPaidAnew = !isDeepStrictEqual(partsOfTotal({ ...sale, ...changes }), partsOfTotal(sale))
  const no = records.lastNumber(sale.business_id) + 1
  const original_bill_data = {
    ...(earlier ?? {
      ...pick(sale, [...SHOWN, ...Object.keys(MONEY)]),
      items: await livingLines(records, sale),
    }),
    // A number that is added after the payment is no edit for tills, which edit a bill once.
    edited_at: isEdited ? (isTold && told.edited_at) || records.time.toISOString() : earlier?.edited_at,
    edit_made_at: isPaidAnew || !earlier ? told?.edit_made_at : (earlier.edit_made_at ?? earlier.edited_at),
    edited_by: personId,
    edits: [
      ...readStoredList(earlier?.edits),
      { no, ...pick(sale, ['total_amount', 'payment_method']) },
    ].slice(-MOST_EDITS),
    edited_by_name: await findPersonName(records, personId),
  }
  return { ...(isEdited && { is_edited_sale: true }), original_bill_data }
}

async function isOwedByOther(records: RecordWriter, sale: ShopRecord, changes: Fields): Promise<boolean> {
  if (creditCentsOf(sale) === 0) return false
  const [was, now] = await Promise.all(
    [sale, { ...sale, ...changes }].map(
      async bill => (await findDebtor(records, bill))?.id ?? bill.customer_local_id ?? null,
    ),
  )
  return was !== now
}

const goodsOf = (lines: Fields[]) =>
  lines
    .map(line => {
      const { product_name, quantity, line_total, line_cost } = Object(line)
      const isGoods = takesStock({ ...line, is_refund: false })
      return `${soldProductId(Object(line))} ${product_name} ${isGoods} ${Number(quantity)} ${readCents(line_total)} ${readCents(line_cost)}`
    })
    .sort()

/** What a till keeps of a bill that it edits. */
const SHOWN = [
  ...['sale_number', 'created_at', 'subtotal', 'discount_amount', 'tax_amount', 'payment_method', 'notes'],
  ...['customer_id', 'customer_name', 'customer_phone', 'status'],
]

const pick = (fields: Fields, names: string[]): Fields =>
  Object.fromEntries(names.flatMap(name => (name in fields ? [[name, fields[name]]] : [])))

/** Some devices keep it as text. */
function asObject(value: unknown): Fields | undefined {
  const read = readStoredJson(value)
  return typeof read === 'object' && read !== null && !Array.isArray(read) ? { ...read } : undefined
}

const livingLines = async (records: RecordWriter, sale: ShopRecord) =>
  (await partsOf(records, 'sale_items', sale)).filter(line => !line.deleted_at)

/** Tills offer no edit of a bill that was edited and paid, or refunded: one that arrives was made without knowing of that. */
export async function clashOfEdits(sale: ShopRecord, changes: Fields, records: RecordWriter) {
  if (sale.deleted_at && !changes.deleted_at && 'payment_method' in changes)
    return `Bill ${sale.sale_number} was cancelled or deleted meanwhile, and stays so. If a till has taken money for it, take that out as a cash-out there, and pay it back or sell the goods again.`
  if (Array.isArray(changes.items)) {
    const kept = new Set(linesOf(sale, changes.items).map(line => line.local_id))
    const replaced = (await partsOf(records, 'sale_items', sale)).filter(line => !kept.has(line.local_id))
    const returns = await returnsUpTo(records, { ...sale, id: Number.MAX_SAFE_INTEGER }, sale.id)
    if (returns.some(returnCounter(replaced.filter(mayBeNamedBy(returns))).isNamed))
      return editedAndReturned(sale)
  }
  if (!isEditedTwice(sale, changes)) return undefined
  return `Bill ${sale.sale_number} was edited at two tills. The last edit stands: please check the bill and its payment.`
}

/** All goods of a deleted bill are back on the shelf. What its till still moves for an edit must not count beside that. */
export async function afterRefusedEdit(records: RecordWriter, sale: ShopRecord, { moved_stock }: Fields) {
  if (typeof moved_stock === 'object' && moved_stock !== null)
    await settleEditedStock(records, sale, { former: [], current: [], moved: moved_stock })
}

/** Notes come whole from each till, which may not have seen what another one added. */
function keepRefundNotes(stored: unknown, sent: string): string {
  const lines = String(stored ?? '').split('\n')
  const missing = lines.filter(line => line.startsWith('Refunded at ') && !sent.includes(line))
  return cutText([sent, ...missing].filter(Boolean).join('\n'), LONGEST_TEXT)
}

/** A deleted bill takes its lines and payments along. */
export async function afterSaleChange(records: RecordWriter, before: ShopRecord, after: ShopRecord) {
  if (before.deleted_at || !after.deleted_at) return
  for (const kind of ['sale_items', 'sale_payments'] as const)
    await deleteParts(records, kind, await partsOf(records, kind, after))
}

/** By an edit. */
export interface TakenOff {
  product_id: string
  quantity: number
  price: number
}

/** The dearest of what an edit has put on a bill: its owner hears of them, whatever the bill asks for them. */
export interface Added {
  name: string
  quantity: number
}

const MOST_NAMED = 3

type Part = 'sale_items' | 'sale_payments'

/** With those that an earlier edit removed. */
async function partsOf(records: RecordWriter, kind: Part, sale: ShopRecord): Promise<ShopRecord[]> {
  const parts = await readKnown(records, kind, OF_SALE, [sale.business_id, String(sale.id)])
  return parts.sort((a, b) => a.id - b.id)
}

async function deleteParts(records: RecordWriter, kind: Part, parts: ShopRecord[]): Promise<void> {
  const deleted_at = records.time.toISOString()
  const there = parts.filter(part => !part.deleted_at)
  await records.updateAll(
    kind,
    there.map(record => ({ record, changes: { deleted_at } })),
  )
}

const UNMARKED = Object.fromEntries(
  ['item_code', 'exchange_token_id', ...MARKS_WITHOUT_STOCK].map(name => [name, null]),
)

/**
 * A line is known by its local id: what is there already stays as it is, so that an edit may be sent again. Gives the goods
 * that the bill has no longer, for whoever looks whether they came back, and those that are new on it.
 */
async function replaceLines(
  records: RecordWriter,
  sale: ShopRecord,
  items: unknown[],
  moved: unknown,
): Promise<{ taken_off?: TakenOff[]; added?: Added[] }> {
  const stored = new Map(
    (await partsOf(records, 'sale_items', sale)).map(line => [line.local_id, line] as const),
  )
  const wanted = linesOf(sale, items).map(sent => {
    const earlier = stored.get(sent.local_id ?? null)
    // What it was before, a charge say, it is no more unless the edit says so.
    // That it came back only a refund says.
    const is_refund = (sent.is_refund && earlier?.is_refund) || null
    const line: typeof sent & Fields = { ...(earlier && UNMARKED), ...sent, is_refund }
    return { line, earlier }
  })
  const sold = [...stored.values()].filter(line => !line.deleted_at)
  if (typeof moved === 'object' && moved !== null) {
    await settleEditedStock(records, sale, {
      former: sold,
      current: wanted.map(({ line }) => line),
      // The movements of an edit that comes again have been counted.
      moved: wanted.some(({ earlier }) => earlier) ? {} : moved,
    })
  }
  const kept = new Set(wanted.map(({ line }) => line.local_id))
  await deleteParts(
    records,
    'sale_items',
    [...stored.values()].filter(line => !kept.has(line.local_id)),
  )

  const products = await productsOf(
    records,
    sale.business_id,
    wanted.map(({ line }) => line),
  )
  const shelf = new Map(
    products.flatMap(product => (isOfOtherBranch(product, sale) ? [] : [[String(product.id), product]])),
  )
  const former = new Map<string, number>()
  const asked = new Map<string, unknown>()
  for (const line of stored.values()) {
    if (!takesStock(line)) continue
    if (line.asked_price) asked.set(soldProductId(line), line.asked_price)
    const price = Math.max(unitPriceOf(line), readNumber(line.shelf_price) ?? 0)
    former.set(soldProductId(line), Math.min(price, former.get(soldProductId(line)) ?? price))
  }
  const current = soldPerProduct(wanted.map(({ line }) => line))
  const taken_off = [...soldPerProduct(sold)].flatMap(([product_id, before]): TakenOff[] => {
    const quantity = moveStock(before, -(current.get(product_id) ?? 0))
    return quantity > 0 ? [{ product_id, quantity, price: former.get(product_id) ?? 0 }] : []
  })
  const shelfPrice = (line: Fields) => {
    const id = soldProductId(line)
    const price = shelfPriceOf(line, shelf.get(id), records.time, former.get(id))
    // An edit hides nothing of what the evening is to tell.
    return unitPriceOf(line) < Number(asked.get(id)) ? { ...price, asked_price: asked.get(id) } : price
  }

  const changed = wanted.flatMap(({ line: { kind, created_at, ...line }, earlier }) => {
    const isSame =
      earlier &&
      !earlier.deleted_at &&
      Object.keys(line).every(name => isDeepStrictEqual(line[name] ?? null, earlier[name] ?? null))
    const changes = { ...line, shelf_price: null, ...shelfPrice(line), deleted_at: null }
    return earlier && !isSame ? [{ record: earlier, changes }] : []
  })
  await records.updateAll('sale_items', changed)
  const added = wanted.flatMap(({ line, earlier }) => (earlier ? [] : { ...line, ...shelfPrice(line) }))
  if (added.length > 0) {
    await giveOwnIds(records, added)
    await records.createAll(added)
  }
  const more = findAdded(shelf, sold, current)
  return { ...(taken_off.length > 0 && { taken_off }), ...(more.length > 0 && { added: more }) }
}

/** The dearest first. */
function findAdded(
  shelf: ReadonlyMap<string, ShopRecord>,
  former: readonly ShopRecord[],
  current: ReadonlyMap<string, number>,
): Added[] {
  // What has come back was sold all the same.
  const before = soldPerProduct(former.map(line => ({ ...line, is_refund: false })))
  const added = [...shelf].flatMap(([id, product]) => {
    const quantity = moveStock(current.get(id) ?? 0, -(before.get(id) ?? 0))
    const worth = quantity * Math.max(unitCostOf(product), readNumber(product.selling_price) ?? 0)
    return quantity > 0 ? [{ name: cutText(fullNameOf(product), 100), quantity, worth }] : []
  })
  return added
    .toSorted((one, other) => other.worth - one.worth)
    .slice(0, MOST_NAMED)
    .map(({ name, quantity }) => ({ name, quantity }))
}
