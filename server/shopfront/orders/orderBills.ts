/*
 * Turns a shop order into sales bills, one for each branch its goods belong to, and takes those
 * bills back when the order is cancelled. billOrder gathers the products, categories and branches,
 * builds a row for each branch, and then either keeps a bill that already stands under the same
 * local id or books the new row. It returns the bills in the form of order.bills, whose ids
 * voidOrderBills looks up later. Voiding checks returns first and payments second, and moves stock
 * only for a bill that passes both.
 */
import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import { creditCentsOf, isCreditMethod } from '../../../common/customers/credit'
import { formatQuantity, sumOf, toRupees } from '../../../common/money'
import { soldPerProduct, soldProductId, takesStock } from '../../../common/products/stock'
import { methodName } from '../../../common/receipt/payments'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { wasSoldAtRegister } from '../../../common/register/registers'
import { splitPaymentAmount } from '../../../common/sale/classification'
import { costAt, toBillLine } from '../../../common/sale/lines'
import { buildSale } from '../../../common/sale/newSale'
import { ONLINE_ORDER } from '../../../common/sale/payments'
import type { SalePayloadItem } from '../../../common/sale/records'
import { isExchangedLine, isStillToCome, lineValueCents } from '../../../common/sale/returnValue'
import { drawSaleNumber } from '../../../common/sale/saleNumber'
import { ORDER_BILL_ID, type ShopOrderItem } from '../../../common/shop/orders'
import { readNumber } from '../../../common/text/numbers'
import { readStoredList } from '../../../common/text/storedJson'
import type { Person } from '../../accounts/people'
import { Refusal } from '../../http/refusal'
import { EFFECTS } from '../../records/effects'
import type { Fields } from '../../records/effects/effects'
import { takenForEdits } from '../../records/effects/intoDrawers'
import { linesOfSale, returnsUpTo } from '../../records/effects/returns'
import { bookSales } from '../../records/effects/sales'
import { moveStocks } from '../../records/effects/stock'
import { findByLocalIds } from '../../records/localIds'
import { findRecords, listRecords } from '../../records/read'
import type { NewRow, RecordWriter } from '../../records/write'
import type { Agreed, OrderRow } from './orderBook'

/**
 * The id depends on order and branch alone, so that a later confirmation finds the bill made
 * before: order 12 in branch 3 gives shop-order-12-3.
 */
const billIdOf = (order: OrderRow, branchId: number) => `${ORDER_BILL_ID}${order.id}-${branchId}`

/** Makes a bill in each branch whose goods were ordered, at the agreed prices. The first one has the charges. */
export async function billOrder(
  records: RecordWriter,
  order: OrderRow,
  by: Person,
): Promise<OrderRow['bills']> {
  const { business_id, agreed } = order
  const ids = agreed.items.map(item => item.product_id)
  const products = await findRecords(records, 'products', business_id, ids)
  // Deleted products are left out, so that a line of one ends in the refusal below.
  const productOf = new Map(products.filter(one => !one.deleted_at).map(one => [one.id, one]))
  const categoryIds = products.map(one => Number(one.category_id)).filter(Number.isSafeInteger)
  const categories = await findRecords(records, 'categories', business_id, categoryIds)
  const categoryOf = new Map(categories.map(one => [one.id, one]))
  const branches = await listRecords(records, 'branches', business_id)
  // In a restored backup the order waits once more, and a till may have brought its bill back already.
  const billIds = branches.map(({ id }) => billIdOf(order, id))
  const known = await findByLocalIds(records, 'sales', business_id, billIds)
  // Deleted bills and those of a register do not count as the order's, but they stay in known,
  // since their local id is taken.
  const billed = new Map([...known].filter(([, bill]) => !bill.deleted_at && !wasSoldAtRegister(bill)))
  // Summed over all lines, so that two lines of 6 are checked against the stock as 12.
  const wanted = soldPerProduct(agreed.items.map(({ product_id, quantity }) => ({ product_id, quantity })))

  const linesByBranch = new Map<number, SalePayloadItem[]>()
  for (const item of agreed.items) {
    const product = productOf.get(item.product_id)
    const branch = branches.find(one =>
      product?.branch_id ? one.id === product.branch_id : one.is_main_branch,
    )
    // In a deleted branch nobody would ever see the bill.
    if (!product || !branch) throw new Refusal(409, `${item.product_name} is no longer among your products.`)
    // A bill that stands already has taken its goods: with 10 of 10 sold the stock is 0, and the
    // check would refuse the order.
    if (!billed.has(billIdOf(order, branch.id)))
      requireStock(product, item.product_name, wanted.get(String(product.id)) ?? 0)
    const category = categoryOf.get(Number(product.category_id))
    const line = {
      ...goodsLine(item, product),
      category_name: textOf(category?.deleted_at ? null : category?.category_name),
    }
    // The map keeps the order in which branches were first met, which decides who gets the
    // charges.
    linesByBranch.set(branch.id, [...(linesByBranch.get(branch.id) ?? []), line])
  }

  const kept: ShopRecord[] = []
  const missing: NewRow[] = []
  for (const [index, [branchId, goods]] of [...linesByBranch].entries()) {
    const lines = index === 0 ? [...goods, ...chargeLines(agreed)] : goods
    const id = billIdOf(order, branchId)
    const row = billRow(order, by, branchId, lines, id)
    const bill = billed.get(id)
    // Orders are counted, so that anybody can send a bill of that name: for less, say, or for what his drawer has taken.
    if (bill && isDeepStrictEqual(await firstTermsOf(records, bill), await firstTermsOf(records, row)))
      kept.push(await asOfOrder(records, bill))
    else missing.push(known.has(id) ? billRow(order, by, branchId, lines, `${id}-${randomUUID()}`) : row)
  }
  // Kept bills are not booked again, or their goods would leave the stock twice.
  const bills = [...kept, ...(await bookSales(records, missing))]
  return bills.map(({ id, sale_number }) => ({ id, sale_number: String(sale_number) }))
}

/** Whoever has sent it was paid nothing yet, unless an owner has given it back as delivered. */
function asOfOrder(records: RecordWriter, bill: ShopRecord): Promise<ShopRecord> {
  const { original_bill_data, names_no_register } = bill
  return records.update('sales', bill, {
    is_undelivered: bill.is_undelivered ?? true,
    // No drawer is missing its money, unless an edit has taken some.
    names_no_register: original_bill_data ? names_no_register : null,
  })
}

/** What was sold before any edit, and how it was to be paid. */
async function firstTermsOf(records: RecordWriter, { original_bill_data, ...bill }: Fields) {
  // The data from before the edit is spread last and wins; for an unedited bill Object(null) adds
  // nothing. A bill now paid in cash is so compared by the cash on delivery it began with.
  const first: Fields = { ...bill, ...Object(original_bill_data) }
  // A row not yet booked carries its items, while the lines of a stored bill may have to be read.
  const lines = first.items ?? (await linesOfSale(records, Number(bill.business_id), bill.id))
  const goods = readStoredList<Fields>(lines)
    .filter(line => takesStock({ ...line, is_refund: false }))
    .map(line => `${soldProductId(line)} ${Number(line.quantity)} ${lineValueCents(line)}`)
  // Sorted, because the same goods in another order are still the same terms.
  return [splitPaymentAmount(first.payment_method, first.total_amount), creditCentsOf(first), goods.sort()]
}

function requireStock(product: ShopRecord, name: string, wanted: number): void {
  const stock = readNumber(product.stock) ?? 0
  if (stock >= wanted || ['true', 't', '1'].includes(String(product.allow_sale_out_of_stock))) return
  throw new Refusal(409, `Not enough stock of ${name}: ${wanted} ordered, ${formatQuantity(stock)} in stock.`)
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : null)

/**
 * Price, quantity and code are those agreed, whatever the product costs by now; names and cost are
 * the product's present ones. An average cost of 0 gives way to the cost price.
 */
const goodsLine = (item: ShopOrderItem, product: ShopRecord): SalePayloadItem => ({
  product_id: product.id,
  item_code: item.item_code,
  product_name: textOf(product.product_name),
  variant_name: textOf(product.variant_name),
  warranty: textOf(product.warranty),
  category_id: readNumber(product.category_id),
  supplier_id: readNumber(product.supplier_id),
  quantity: item.quantity,
  unit_price: item.unit_price,
  cost_price: readNumber(product.average_cost) || readNumber(product.cost_price),
})

function chargeLines({ packing_charge, delivery_charge, delivery_option_name }: Agreed): SalePayloadItem[] {
  // Charges have no product, and one of 0 makes no line: a free pickup adds nothing to the bill.
  return [
    { product_name: 'Packing', unit_price: packing_charge },
    { product_name: `Delivery (${delivery_option_name})`, unit_price: delivery_charge },
  ]
    .filter(charge => charge.unit_price > 0)
    .map(charge => ({ ...charge, item_code: 'CHARGE', quantity: 1 }))
}

/** Without a name it would count as cash, which no drawer has taken. */
const methodOf = ({ payment_method }: Agreed) => payment_method?.trim().toLowerCase() || ONLINE_ORDER

/** As a till would send it, but of no register: the money never lay in a drawer. */
function billRow(
  order: OrderRow,
  by: Person,
  branch_id: number,
  items: SalePayloadItem[],
  localId: string,
): NewRow {
  const { business_id, order_number, agreed } = order
  const lines = items.map(toBillLine).map(line => ({ ...line, ...costAt(line, line.unitCost) }))
  // Added up in cents and turned into rupees once: 3 soaps at 150 with 300 for delivery and 50 for
  // packing give 800.
  const amount = toRupees(sumOf(lines, line => line.totalCents))
  const bill = {
    sale_number: drawSaleNumber(new Set()),
    items,
    payments: [{ method: methodOf(agreed), amount }],
    customer_name: agreed.customer_name,
    customer_phone: agreed.customer_phone,
    notes: `Online order #${order_number}`,
  }
  const { payload } = buildSale(bill, lines, {
    business_id,
    branch_id,
    cashierId: by.id,
    cashierName: by.full_name || by.username,
    registerNumber: null,
    localId,
    now: new Date().toISOString(),
  })
  // While this is set, a token for the goods waits for the order's completion or for money in a
  // drawer.
  return { ...payload, kind: 'sales', is_undelivered: true }
}

/** How a till was paid for an edited bill: the money lies in a drawer, or in the account of its method. */
async function paidAtTill(records: RecordWriter, sale: ShopRecord): Promise<string | undefined> {
  if (!sale.is_edited_sale) return undefined
  const taken = await takenForEdits(records, sale)
  // Drawers come first, by what is left in them: 500 taken and 500 given back is 0 and does not
  // count. Only then is the bill itself compared with the order.
  return [...taken].find(([, cents]) => cents > 0)?.[0] ?? paidBeyondOrder(sale)
}

/**
 * Finds a method that now has more than was ordered by it. Cash on delivery of 500 turned into
 * cash gives cash, 500 against 0; raised to 650 it gives nothing, as that money is still to come.
 */
function paidBeyondOrder(sale: ShopRecord): string | undefined {
  const former = Object(sale.original_bill_data)
  const ordered = splitPaymentAmount(former.payment_method, former.total_amount)
  const paid = Object.entries(splitPaymentAmount(sale.payment_method, sale.total_amount))
  return paid.find(
    ([method, amount]) =>
      !isCreditMethod(method) && !isStillToCome(sale, method) && amount > (ordered[method] ?? 0),
  )?.[0]
}

/** Takes the bills back as they stand now: a till may have edited one since. */
export async function voidOrderBills(records: RecordWriter, order: OrderRow, by: Person): Promise<void> {
  const { business_id } = order
  const ids = order.bills.map(bill => bill.id)
  for (const sale of await findRecords(records, 'sales', business_id, ids)) {
    // Passed over, so that its goods do not return to the stock again.
    if (sale.deleted_at) continue
    // The id is set above any that a record can have, so that no return counts as too late.
    const returns = await returnsUpTo(records, { ...sale, id: Number.MAX_SAFE_INTEGER }, sale.id)
    const lines = await linesOfSale(records, business_id, sale.id)
    const isExchanged = lines.some(isExchangedLine)
    // Goods brought back are already taken off here: with 2 of 2 refunded the list is empty. Ids
    // that are no server's are dropped, since the movements need numbers.
    const sold = [...soldPerProduct(lines)].filter(([id]) => isServerId(id))
    // A till has taken back all goods, and paid for them.
    if (returns.length > 0 && sold.length === 0 && !isExchanged) continue
    // A token waits as long as nobody has paid for the order.
    if (returns.length > 0 || sale.is_refund || isExchanged)
      throw new Refusal(
        409,
        `Bill ${sale.sale_number} has refunds. This order can be cancelled only once all of its goods are refunded, and none exchanged.`,
      )
    // Asked after the returns, so that a bill refunded in full at the till is not refused for its
    // payment.
    const method = await paidAtTill(records, sale)
    if (method)
      throw new Refusal(
        409,
        `Bill ${sale.sale_number} was paid ${method === 'cash' ? 'in' : 'by'} ${methodName(method).toLowerCase()} at a till. Refund it there.`,
      )
    await moveStocks(
      records,
      sold.map(([id, quantity]) => ({
        kind: 'stock_movements',
        business_id,
        branch_id: sale.branch_id,
        product_id: Number(id),
        movement_type: 'in',
        quantity,
        notes: `Cancelled online order #${order.order_number} - Bill #${sale.sale_number}`,
        created_by: by.id,
      })),
    )
    // The deletion is an argument and so is done before the effect runs, which gets the bill as it
    // stood and the deletion's result.
    await EFFECTS.sales?.afterChange?.(records, sale, await records.delete('sales', sale))
  }
}
