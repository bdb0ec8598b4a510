import { withoutImportNotes } from '../../../common/imports/sourceNote'
import { takesStock } from '../../../common/products/stock'
import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import { normalizeSaleNumberKey } from '../../../common/sale/saleNumber'
import { readNumber } from '../../../common/text/numbers'
import { getApiDateTimeMs } from '../../../common/time/time'
import { serverIdOf } from '../../storage/database/records'
import type { StockMovement } from './stockMovement'

// A sale takes stock too, but its movements are the server's and may not be here. The history shows its lines instead.

const isTrue = (value: unknown) => value === true || value === 1 || value === '1'

function tookStock(line: StoredSaleLine, sale: StoredSale | undefined): boolean {
  const isOff = /^(void|cancell?ed|refunded)$/i.test(String(sale?.status ?? '')) || isTrue(sale?.is_refund)
  const isTyped = String(line.product_id ?? '').startsWith('quick-')
  return !isOff && !isTyped && takesStock(line) && !(Number(line.line_total) < 0)
}

/** The sold lines as rows of the stock history, each once, however many copies of it are stored. */
export function toSaleMovements(
  lines: readonly StoredSaleLine[],
  sales: readonly StoredSale[],
): StockMovement[] {
  const saleOf = saleFinder(sales)
  const best = new Map<string, { row: StockMovement; score: number }>()
  for (const line of lines) {
    const sale = saleOf(line)
    if (line._local_deleted || !tookStock(line, sale)) continue
    const row = toSaleHistoryRow(line, sale)
    const key = JSON.stringify([
      normalizeSaleNumberKey(row.sale_number),
      String(row.product_id),
      String(row.item_code ?? '').toUpperCase(),
      row.quantity,
      getApiDateTimeMs(row.created_at),
    ])
    const score = (serverIdOf(line) ? 2 : 0) + (sale && serverIdOf(sale) ? 2 : 0)
    if (score > (best.get(key)?.score ?? -1)) best.set(key, { row, score })
  }
  return [...best.values()].map(({ row }) => row)
}

function saleFinder(sales: readonly StoredSale[]) {
  const byKey = new Map<string, StoredSale>()
  for (const sale of sales) {
    byKey.set(`number:${normalizeSaleNumberKey(sale.sale_number)}`, sale)
    byKey.set(`local:${sale.local_id}`, sale)
    byKey.set(`id:${serverIdOf(sale)}`, sale)
  }
  return (line: StoredSaleLine) =>
    (line.sale_id ? byKey.get(`id:${line.sale_id}`) : undefined) ??
    (line.local_sale_id ? byKey.get(`local:${line.local_sale_id}`) : undefined) ??
    (line.sale_number ? byKey.get(`number:${normalizeSaleNumberKey(line.sale_number)}`) : undefined)
}

function toSaleHistoryRow(line: StoredSaleLine, sale: StoredSale = {}): StockMovement {
  const first = (...values: unknown[]) => values.find(value => value != null && value !== '') ?? null
  const number = String(first(sale.sale_number, line.sale_number) ?? '')
    .replace(/^#/, '')
    .trim()
  const created_at = first(sale.created_at, sale.sale_date, line.created_at, line.updated_at) as string | null
  const quantity = Number(line.quantity)
  const id = first(line.id, line.server_id, line.local_id) as string | number | null
  const bill = normalizeSaleNumberKey(number)
  return {
    pk: `sale_item_history_${id ?? [bill, line.product_id, quantity, created_at].join('|')}`,
    id,
    source: 'sale_item',
    movement_type: 'out',
    quantity,
    cost: null,
    stock_before: readNumber(line.stock_before),
    stock_after: readNumber(line.stock_after),
    created_at,
    created_by: first(sale.created_by, sale.cashier_id, sale.user_id),
    created_by_name: first(sale.created_by_name, sale.cashier_name, sale.employee_name),
    bill_number: number || null,
    sale_number: number || null,
    notes: number ? `POS Sale #${number}` : 'POS Sale',
    item_code: line.item_code ?? null,
    product_id: line.product_id ?? null,
    _updated_at: first(line.updated_at, line.created_at, created_at),
  }
}

/** Without what an import adds, and the mark by which the server recognises a movement that is sent twice. */
export const plainNotes = (notes: unknown) =>
  withoutImportNotes(notes)
    .replace(/(\s*\[pos-ref:[^\]]*])+$/, '')
    .trim()

/**
 * The sale that a row of the history belongs to; empty for goods that were moved by hand, whatever their note says: only
 * the server's own begin like this.
 */
export function saleReferenceOf({ movement_type, stock_remove_category, ...row }: StockMovement): string {
  if (String(movement_type).toLowerCase() !== 'out' || stock_remove_category) return ''
  const [, number] = /^(?:POS Sale #|Sale:\s*#?)(\S+)/i.exec(plainNotes(row.notes)) ?? []
  return normalizeSaleNumberKey(row.sale_number || number)
}

type Dated = { created_at?: unknown; updated_at?: unknown }

export const movedAtMs = (movement: Dated) => getApiDateTimeMs(movement.created_at || movement.updated_at)

/** One history, newest first. A sale whose movement is stored is not shown a second time by its line. */
export function mergeSaleRowsIntoStockMovementHistory(
  movements: readonly StockMovement[],
  saleRows: readonly StockMovement[],
): StockMovement[] {
  const keyOf = (row: StockMovement) => `${saleReferenceOf(row)}|${row.product_id ?? ''}`
  const covered = new Set(movements.filter(saleReferenceOf).map(keyOf))
  const added = new Map(
    saleRows
      .filter(row => !covered.has(keyOf(row)))
      .map(row => [row.pk || `${keyOf(row)}|${row.quantity}|${row.created_at}`, row]),
  )
  return newestFirst([...movements, ...added.values()])
}

export function newestFirst<Row extends Dated>(rows: readonly Row[]): Row[] {
  return rows
    .map(row => ({ row, at: movedAtMs(row) }))
    .sort((a, b) => b.at - a.at)
    .map(({ row }) => row)
}
