/*
 * Gathers what a receipt needs beyond the sale itself: business, branch, cashier, customer,
 * earlier dues and exchange tokens. The lookups run side by side on the device's tables, and
 * `toReceipt` puts their results together with the sale and the normalized settings. Names stored
 * on the sale come before looked-up ones. A table read that fails in `findRow` counts as not
 * found, so the receipt comes out with less detail instead of not at all.
 */
import { readCents, sumOf, toRupees } from '../../../../common/money'
import type { ReceiptExchangeDetail, ReceiptPayload } from '../../../../common/receipt/receiptPayload'
import {
  normalizeReceiptSettings,
  type StoredReceiptSettings,
} from '../../../../common/receipt/receiptSettings'
import { type SaleWithLines, toReceipt } from '../../../../common/receipt/toReceipt'
import { type ReturnedProduct, readReturnedProducts } from '../../../../common/sale/exchangeLines'
import { firstText } from '../../../../common/text/cleanText'
import { readNumber } from '../../../../common/text/numbers'
import { authService } from '../../../auth/authService'
import { localBranches, localBusinesses } from '../../../auth/businessList'
import { readDueBefore } from '../../../data/customers/balances'
import type { TableRow } from '../../../storage/database/schema'
import { getTableRowsByCompoundIndex } from '../../../storage/reads/rows'

/**
 * Zero counts as an id; only null, undefined and the empty string don't.
 */
const isId = (id: unknown): id is number | string => id !== null && id !== undefined && id !== ''

/** Everything that a receipt of this sale can show, from what this device knows: it asks no server. */
export async function buildReceiptPayloadFromSale(
  sale: SaleWithLines,
  template: StoredReceiptSettings | null,
): Promise<ReceiptPayload> {
  const user = await authService.getUser()
  // The sale's own business and branch come first, so a sale from another branch keeps that
  // branch's details. The signed-in user fills in where the sale names none.
  const business_id = sale.business_id ?? user?.business_id
  const branch_id = sale.branch_id ?? user?.branch_id
  // The names on the left follow the order of the calls below; a new lookup must go in at the same
  // place in both.
  const [businesses, branches, exchangeDetails, cashier, customerName, customer_due_before] =
    await Promise.all([
      localBusinesses().catch(() => []),
      localBranches().catch(() => []),
      readExchangeDetails(sale),
      readCashier(sale),
      readCustomerName(sale),
      readDueBefore(sale),
    ])
  // The signed-in user stands in as cashier when neither the sale nor the device's users give a
  // name.
  return toReceipt(
    { ...sale, business_id, branch_id, customer_due_before },
    {
      settings: normalizeReceiptSettings(template),
      business: businesses.find(({ id }) => id === Number(business_id)),
      branch: branches.find(({ id }) => id === Number(branch_id)),
    },
    { cashier: cashier || firstText(user?.full_name, user?.username), customerName, exchangeDetails },
  )
}

/**
 * Finds the first row with this id that isn't marked as deleted. Callers pass two table names,
 * plural and singular, and rows under either are searched.
 */
async function findRow(tables: string[], index: string, id: unknown): Promise<TableRow | undefined> {
  if (!isId(id)) return undefined
  const rows = await getTableRowsByCompoundIndex(tables, index, id).catch(() => [])
  return rows.find(row => !row.deleted_at)
}

async function readCashier(sale: SaleWithLines): Promise<string> {
  const named = firstText(sale.cashier_name)
  if (named) return named
  const person = await findRow(['users', 'user'], 'table_server_id', sale.created_by)
  // If the person isn't on this device, the bare `created_by` value is shown rather than nothing.
  return firstText(person?.full_name, person?.username, person?.email, sale.created_by)
}

async function readCustomerName(sale: SaleWithLines): Promise<string> {
  const named = firstText(sale.customer_name)
  if (named) return named
  // The server's id is tried first, then the local one. A sale without a separate local id has its
  // `customer_id` tried against the local index too.
  const tables = ['customers', 'customer']
  const customer =
    (await findRow(tables, 'table_server_id', sale.customer_id)) ??
    (await findRow(tables, 'table_local_id', sale.customer_local_id || sale.customer_id))
  return firstText(customer?.customer_name)
}

async function readExchangeDetails(sale: SaleWithLines): Promise<ReceiptExchangeDetail[] | null> {
  // Several lines can share one token, so each is looked up once: ids 7, 7 and null become just 7.
  const ids = [...new Set(sale.items.map(line => line.exchange_token_id).filter(isId))]
  const tokens = await Promise.all(
    ids.map(id => findRow(['exchange_tokens', 'exchange_token'], 'table_token_id', id)),
  )
  // Tokens that weren't found are left out. With none left the answer is null, not an empty list.
  const details = tokens.flatMap(token => (token ? [describeToken(token)] : []))
  return details.length > 0 ? details : null
}

function describeToken(token: TableRow): ReceiptExchangeDetail {
  // Older tokens name their products in other fields than newer ones.
  const products = (readReturnedProducts(token.products) ?? []) as (ReturnedProduct &
    Record<string, unknown>)[]
  const names = products.map(product => {
    // An unreadable or missing quantity counts as one, and one isn't written out: 2 gives "Tea
    // (x2)", 1 gives "Tea".
    const quantity = readNumber(product.quantity) ?? 1
    const name = firstText(product.product_name, product.name, 'Product')
    return quantity > 1 ? `${name} (x${quantity})` : name
  })
  // The value is summed in cents and turned into rupees once at the end, so fractions of rupees
  // don't add up rounding errors. A product's `line_total` comes before its `total`.
  return {
    tokenNumber: firstText(token.token_number, token.token_id),
    originalBill: firstText(token.original_bill_number, 'N/A'),
    returnedProducts: names.join(', ') || 'N/A',
    returnedValue: toRupees(sumOf(products, product => readCents(product.line_total ?? product.total))),
  }
}
