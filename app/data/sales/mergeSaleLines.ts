import { readCents, sumOf } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import { exchangeLineIdentity } from '../../../common/sale/exchangeLines'
import { isCharge, isExchangeReturn, isRefundLine } from '../../../common/sale/lineKinds'
import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import { normalizeSaleNumberKey } from '../../../common/sale/saleNumber'
import { readStoredList } from '../../../common/text/storedJson'
import { getApiDateTimeMs } from '../../../common/time/time'
import { serverIdOf } from '../../storage/database/records'

/**
 * The lines that a sale carries in its own record, or null. Where goods were exchanged they are taken only if they
 * make up the bill's total: some writers left the returned goods out.
 */
export function extractEmbeddedSaleItems(sale: StoredSale | null | undefined): StoredSaleLine[] | null {
  if (!sale) return null
  return embeddedLists(sale).find(lines => addsUp(sale, lines)) ?? null
}

/** The first list of lines that the sale carries, whether or not they make up its total. */
export function readEmbeddedLines(sale: StoredSale): StoredSaleLine[] {
  return embeddedLists(sale)[0] ?? []
}

const embeddedLists = (sale: StoredSale) =>
  [sale.items, sale.cart, sale.cart_data].map(readList).filter(lines => lines !== null)

function readList(stored: unknown): StoredSaleLine[] | null {
  const list = readStoredList<StoredSaleLine>(stored)
  return list.length > 0 ? list : null
}

function addsUp(sale: StoredSale, lines: StoredSaleLine[]): boolean {
  const isTellable =
    lines.some(isExchangeReturn) && sale.total_amount != null && lines.every(line => line.line_total != null)
  if (!isTellable) return true
  const sum = sumOf(lines, line => readCents(line.line_total))
  return sum - readCents(sale.discount_amount) + readCents(sale.tax_amount) === readCents(sale.total_amount)
}

/** The stored rows that are lines of this sale. Rows were found by number too, which other bills may share. */
export function linesOfSale(sale: StoredSale, rows: readonly StoredSaleLine[]): StoredSaleLine[] {
  const ids = new Set([sale.id, sale.server_id].filter(id => id != null && id !== '').map(String))
  const isThisSale = (id: unknown) => id != null && ids.has(String(id))
  const number = normalizeSaleNumberKey(sale.sale_number)
  const isThisNumber = (other: unknown) => number !== '' && normalizeSaleNumberKey(other) === number

  return rows.filter(row => {
    if (row.deleted_at || row._local_deleted) return false
    // What was refunded later stands on the receipt of the refund.
    const refundsThis =
      row.refund_original_sale_id &&
      (isThisSale(row.refund_original_sale_id) || isThisNumber(row.refund_original_sale_number))
    if (row.item_code === 'REFUND' && refundsThis) return false
    if (isThisSale(row.sale_id)) return true
    if (row.local_sale_id && sale.local_id) return row.local_sale_id === sale.local_id
    return isThisNumber(row.sale_number) && (!row.sale_id || ids.size === 0)
  })
}

/** Each line of a bill once, in the order of the bill, although it may be stored here and have come from the server. */
export function dedupeMergeSaleItemRows(lines: readonly StoredSaleLine[] | null): StoredSaleLine[] {
  const kept: StoredSaleLine[] = []
  const matched = new Set<StoredSaleLine>()
  for (const line of lines ?? []) {
    const position = kept.findIndex(other => !matched.has(other) && isSameLine(line, other))
    const held = kept[position]
    if (!held) {
      kept.push(line)
      continue
    }
    const best = isServerLine(line) && !isServerLine(held) ? line : held
    kept[position] = best
    // Without common ids two lines are one by their content, and then only these two.
    if (!haveCommonIds(line, held)) matched.add(best)
  }
  return newestPerProduct(kept)
}

const isServerLine = (line: StoredSaleLine) => serverIdOf(line) > 0

function haveCommonIds(a: StoredSaleLine, b: StoredSaleLine): boolean {
  return Boolean(a.local_id && b.local_id) || (isServerLine(a) && isServerLine(b))
}

function isSameLine(a: StoredSaleLine, b: StoredSaleLine): boolean {
  if (isExchangeReturn(a) && isExchangeReturn(b) && hasExchangeIdentity(a) && hasExchangeIdentity(b)) {
    return exchangeLineIdentity(a) === exchangeLineIdentity(b)
  }
  if (a.local_id && b.local_id) return a.local_id === b.local_id
  if (isServerLine(a) === isServerLine(b)) return isServerLine(a) && serverIdOf(a) === serverIdOf(b)
  return contentOf(a) === contentOf(b)
}

const hasExchangeIdentity = (line: StoredSaleLine) =>
  Boolean(line.exchange_line_id) || isServerId(line.exchange_sale_item_id)

function contentOf(line: StoredSaleLine): string {
  const code = String(line.item_code ?? '').trim()
  const name = String(line.product_name ?? '').trim()
  const amounts = [line.quantity, line.unit_price, line.line_total].map(value => Number(value ?? 0))
  const product = isExchangeReturn(line) ? line.exchange_token_id : line.product_id
  return JSON.stringify([String(product ?? ''), code.toUpperCase(), name.toUpperCase(), ...amounts])
}

/** A bill has one line for each product: of several, all but the newest are left over from before an edit. */
function newestPerProduct(lines: StoredSaleLine[]): StoredSaleLine[] {
  const newest = new Map<string, StoredSaleLine>()
  for (const line of lines) {
    const key = productKey(line)
    const held = key && newest.get(key)
    if (key && (!held || changedAt(line) > changedAt(held))) newest.set(key, line)
  }
  return lines.filter(line => {
    const key = productKey(line)
    const held = key && newest.get(key)
    return !held || held === line || wereWrittenTogether(held, line)
  })
}

/**
 * With the sale itself or with one edit of it: then each of them was paid for, also two of one product. Their local ids
 * say so. Their times don't: the server gives every line that of its bill.
 */
function wereWrittenTogether(a: StoredSaleLine, b: StoredSaleLine): boolean {
  const writtenWith = (line: StoredSaleLine) => /^(.+)-item-\d+$/.exec(line.local_id ?? '')?.[1]
  return writtenWith(a) !== undefined && writtenWith(a) === writtenWith(b)
}

function productKey(line: StoredSaleLine): string | null {
  if (!line.product_id || isExchangeReturn(line) || isRefundLine(line) || isCharge(line)) return null
  return `${line.product_id}|${String(line.item_code ?? '')
    .trim()
    .toUpperCase()}`
}

const changedAt = (line: StoredSaleLine) =>
  getApiDateTimeMs(line.updated_at || line._local_updated_at || line.created_at)
