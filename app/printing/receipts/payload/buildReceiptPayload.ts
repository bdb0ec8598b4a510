import { formatApiDateTime } from '../../../../common/dateDisplay'
import { type ReturnedProduct, readReturnedProducts } from '../../../../common/exchangeLines'
import { readCents, sumOf, toRupees } from '../../../../common/money'
import { readNumber } from '../../../../common/numbers'
import type { StoredSale, StoredSaleLine } from '../../../../common/sale/records'
import { authService } from '../../../auth/authService'
import { localBranches, localBusinesses } from '../../../auth/businessList'
import { getTableRowsByCompoundIndex } from '../../../storage/rows'
import type { TableRow } from '../../../storage/schema'
import { normalizeReceiptSettings, type StoredReceiptSettings } from '../settings/receiptSettings'
import { toReceiptItem } from './items'
import { creditOf, paidAtRegister, paymentRows } from './payments'
import type { ReceiptExchangeDetail, ReceiptPayload } from './receiptPayload'
import { receiptTotals } from './totals'

type SaleWithLines = StoredSale & { items: readonly StoredSaleLine[] }

/** Below this a sum of money is only what rounding left. */
const NOTHING = 0.005

const isId = (id: unknown): id is number | string => id !== null && id !== undefined && id !== ''
const textOf = (value: unknown) => String(value ?? '').trim()
const firstText = (...values: unknown[]) => values.map(textOf).find(Boolean) ?? ''

/** Everything that a receipt of this sale can show, from what this device knows: it asks no server. */
export async function buildReceiptPayloadFromSale(
  sale: SaleWithLines,
  template: StoredReceiptSettings | null,
): Promise<ReceiptPayload> {
  const user = await authService.getUser()
  const business_id = sale.business_id ?? user?.business_id
  const branch_id = sale.branch_id ?? user?.branch_id
  const [businesses, branches, exchangeDetails, cashier, customer] = await Promise.all([
    localBusinesses().catch(() => []),
    localBranches().catch(() => []),
    readExchangeDetails(sale),
    readCashier(sale),
    readCustomerName(sale),
  ])
  const business = businesses.find(({ id }) => id === Number(business_id))
  const branch = branches.find(({ id }) => id === Number(branch_id))
  const settings = normalizeReceiptSettings(template)

  const items = sale.items.map(toReceiptItem)
  const totals = receiptTotals(sale, items)
  const paid = readNumber(sale.paid_amount) || totals.total
  const payments = paymentRows(sale, paid)
  const credit = creditOf(sale, payments)
  const hasCredit = credit > NOTHING
  const atRegister = hasCredit ? paidAtRegister(payments) : paid
  return {
    businessName: settings.business_name || business?.business_name || 'Store',
    businessAddress: firstText(settings.business_address, business?.address),
    businessPhone: firstText(settings.business_phone, business?.phone),
    businessEmail: firstText(settings.business_email, business?.email),
    businessTax: settings.business_tax_number,
    branchName: firstText(settings.branch_name, branch?.branch_name),
    saleNumber: textOf(sale.sale_number),
    business_id,
    branch_id,
    sale_id: sale.server_id ?? sale.id ?? null,
    date: formatApiDateTime(sale.created_at ?? new Date(), { hour12: true, timeZone: business }),
    items,
    ...totals,
    paymentMethod: payments.length > 0 ? JSON.stringify(payments) : textOf(sale.payment_method),
    paidAmount: atRegister,
    paidAtRegister: atRegister,
    onAccountCredit: hasCredit ? credit : 0,
    change: toRupees(readCents(sale.change_amount)),
    cashier: cashier || firstText(user?.full_name, user?.username),
    footer: settings.footer_message || 'Thank You! Please come again.',
    exchangeDetails,
    customerName: customer,
    customerDueBefore: readNumber(sale.customer_due_before),
    customerCreditAdded: credit,
  }
}

async function findRow(tables: string[], index: string, id: unknown): Promise<TableRow | undefined> {
  if (!isId(id)) return undefined
  const rows = await getTableRowsByCompoundIndex(tables, index, id).catch(() => [])
  return rows.find(row => !row.deleted_at)
}

async function readCashier(sale: SaleWithLines): Promise<string> {
  const named = textOf(sale.cashier_name)
  if (named) return named
  const person = await findRow(['users', 'user'], 'table_server_id', sale.created_by)
  return firstText(person?.full_name, person?.username, person?.email, sale.created_by)
}

async function readCustomerName(sale: SaleWithLines): Promise<string> {
  const named = textOf(sale.customer_name)
  if (named) return named
  const tables = ['customers', 'customer']
  const customer =
    (await findRow(tables, 'table_server_id', sale.customer_id)) ??
    (await findRow(tables, 'table_local_id', sale.customer_local_id || sale.customer_id))
  return textOf(customer?.customer_name)
}

async function readExchangeDetails(sale: SaleWithLines): Promise<ReceiptExchangeDetail[] | null> {
  const ids = [...new Set(sale.items.map(line => line.exchange_token_id).filter(isId))]
  const tokens = await Promise.all(
    ids.map(id => findRow(['exchange_tokens', 'exchange_token'], 'table_token_id', id)),
  )
  const details = tokens.flatMap(token => (token ? [describeToken(token)] : []))
  return details.length > 0 ? details : null
}

function describeToken(token: TableRow): ReceiptExchangeDetail {
  // Older tokens name their products in other fields than newer ones.
  const products = (readReturnedProducts(token.products) ?? []) as (ReturnedProduct &
    Record<string, unknown>)[]
  const names = products.map(product => {
    const quantity = readNumber(product.quantity) ?? 1
    const name = firstText(product.product_name, product.name, 'Product')
    return quantity > 1 ? `${name} (x${quantity})` : name
  })
  return {
    tokenNumber: firstText(token.token_number, token.token_id),
    originalBill: firstText(token.original_bill_number, 'N/A'),
    returnedProducts: names.join(', ') || 'N/A',
    returnedValue: toRupees(sumOf(products, product => readCents(product.line_total ?? product.total))),
  }
}
