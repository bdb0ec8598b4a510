import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import type { Kind } from './kinds'

/**
 * Device and server compare a table by one text line for each of its records. Both build the lines here, so a change
 * of a single character makes every table of every device differ from the server until both run the new version.
 */
type Row = Record<string, unknown>

interface ComparedTable {
  /** What stands in the line after id and time of change, in this order. */
  columns: readonly string[]
  /** Records older than this are left out, unless the comparison asks for another window. */
  windowDays: number | null
  /** Belongs to a sale: it is in the window when its sale is, and without a window asked for it always is. */
  isPartOfSale?: true
}

const PRODUCT_COLUMNS = [
  'item_code',
  'barcode',
  'product_name',
  'variant_name',
  'description',
  'category_id',
  'supplier_id',
  'unit',
  'stock',
  'average_cost',
  'selling_price',
  'display_price',
  'min_stock_level',
  'max_stock_level',
  'product_images',
  'tags',
  'notes',
  'brand',
  'expiry_date',
  'manufacture_date',
  'barcode_sticker_status',
  'barcode_sticker_count',
  'barcode_sticker_batch',
  'barcode_last_print_count',
  'status',
  'is_active',
  'allow_sale_out_of_stock',
  'warranty',
  'purchased_quantity',
  'need_to_purchase',
  'is_favorite',
  'shopfront_published',
  'meta_catalog_published',
  'meta_facebook_posted',
  'meta_instagram_posted',
  'created_by',
]

export const INTEGRITY_TABLES = {
  products: { columns: PRODUCT_COLUMNS, windowDays: null },
  stock_movements: {
    columns: ['product_id', 'quantity', 'movement_type', 'stock_before', 'stock_after'],
    windowDays: 30,
  },
  sales: { columns: ['sale_number', 'total_amount', 'status', 'paid_amount'], windowDays: 30 },
  sale_items: {
    columns: ['sale_id', 'product_id', 'quantity', 'unit_price', 'line_total', 'supplier_id'],
    windowDays: 30,
    isPartOfSale: true,
  },
  cash_registers: { columns: ['status', 'cashier_id', 'closed_at'], windowDays: null },
  held_bills: { columns: ['status', 'user_id'], windowDays: null },
  sale_payments: { columns: ['sale_id', 'amount', 'method'], windowDays: 30, isPartOfSale: true },
  suppliers: { columns: ['supplier_name', 'is_active'], windowDays: null },
  customers: { columns: ['name', 'phone', 'is_active'], windowDays: null },
} satisfies Partial<Record<Kind, ComparedTable>>

export type IntegrityTable = keyof typeof INTEGRITY_TABLES

/** Compared unless others are named. */
export const HOT_INTEGRITY_TABLES: readonly IntegrityTable[] = [
  'products',
  'stock_movements',
  'sales',
  'sale_items',
  'cash_registers',
  'held_bills',
]

export function isIntegrityTable(table: string): table is IntegrityTable {
  return Object.hasOwn(INTEGRITY_TABLES, table)
}

/**
 * How many days back a table is compared; null for all of it. Days asked for hold where there is a window at all, and
 * then also for the parts of a sale: those of the sales in it.
 */
export function comparedDays(table: IntegrityTable, asked?: number | null): number | null {
  const { windowDays }: ComparedTable = INTEGRITY_TABLES[table]
  if (windowDays === null) return null
  if (asked !== undefined) return asked
  return isPartOfSale(table) ? null : windowDays
}

export const isPartOfSale = (table: IntegrityTable) => 'isPartOfSale' in INTEGRITY_TABLES[table]

const TIMES = new Set([
  'updated_at',
  'created_at',
  'closed_at',
  'deleted_at',
  'expiry_date',
  'manufacture_date',
])
const FLAGS = new Set([
  'is_active',
  'allow_sale_out_of_stock',
  'is_favorite',
  'shopfront_published',
  'meta_catalog_published',
  'meta_facebook_posted',
  'meta_instagram_posted',
])
const JSONS = new Set(['product_images', 'tags'])
const NUMBERS = new Set([
  'stock',
  'average_cost',
  'selling_price',
  'display_price',
  'min_stock_level',
  'max_stock_level',
  'quantity',
  'unit_price',
  'line_total',
  'total_amount',
  'paid_amount',
  'amount',
  'stock_before',
  'stock_after',
  'product_id',
  'sale_id',
  'supplier_id',
  'category_id',
  'cashier_id',
  'user_id',
  'created_by',
  'barcode_sticker_count',
  'barcode_last_print_count',
  'purchased_quantity',
])

const isEmpty = (value: unknown) => value === null || value === undefined || value === ''

/** To the second and without its zone: all times that are compared are in UTC. */
function normTs(value: unknown): string {
  return isEmpty(value) ? '' : String(value).trim().replace(' ', 'T').slice(0, 19)
}

export function normNum(value: unknown): string {
  if (isEmpty(value)) return ''
  if (Number.isSafeInteger(value)) return String(value)
  if (typeof value === 'boolean') return value ? '1' : '0'
  const text = String(value).trim()
  const number = text ? Number(text) : Number.NaN
  if (!Number.isFinite(number)) return text
  const whole = Math.round(number)
  if (Math.abs(number - whole) < 1e-9) return String(whole + 0)
  const fixed = number.toFixed(6).replace(/\.0+$|(?<!0)0+$/, '')
  return fixed === '-0' ? '0' : fixed
}

export function normBool(value: unknown): string {
  if (isEmpty(value)) return ''
  const word = String(value).trim().toLowerCase()
  if (['1', 'true', 't', 'yes', 'y'].includes(word)) return '1'
  if (['0', 'false', 'f', 'no', 'n'].includes(word)) return '0'
  return normNum(value)
}

export function normJson(value: unknown): string {
  if (isEmpty(value)) return ''
  let content = value
  if (typeof value === 'string') {
    const text = value.trim()
    if (['', '[]', '{}', 'null'].includes(text)) return ''
    try {
      content = JSON.parse(text)
    } catch {
      return text
    }
  }
  const isHollow = typeof content === 'object' && content !== null && Object.keys(content).length === 0
  return isHollow ? '' : JSON.stringify(sortKeysDeep(content))
}

function sortKeysDeep(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(sortKeysDeep)
  if (typeof value !== 'object' || value === null) return value
  const entries = Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))
  return Object.fromEntries(entries.map(([key, item]) => [key, sortKeysDeep(item)]))
}

function normCell(column: string, value: unknown): string {
  if (isEmpty(value)) return ''
  if (TIMES.has(column)) return normTs(value)
  if (FLAGS.has(column)) return normBool(value)
  if (JSONS.has(column)) return normJson(value)
  if (NUMBERS.has(column)) return normNum(value)
  return String(value).trim()
}

/** Old and half-filled records in the one form that both sides compare. */
function canonicalRow(table: IntegrityTable, row: Row): Row {
  switch (table) {
    case 'held_bills':
      return { ...row, status: String(row.status ?? '').trim() || 'held' }
    case 'cash_registers': {
      if (!isEmpty(row.closed_at) && row.closed_at !== 'null') return { ...row, status: 'closed' }
      return row.status === 'closed'
        ? { ...row, closed_at: row.updated_at || row.created_at || null }
        : { ...row, status: 'open', closed_at: null }
    }
    case 'customers':
      return { ...row, name: row.name || row.customer_name }
    case 'sale_payments':
      return { ...row, method: row.method || row.payment_method }
    default:
      return row
  }
}

/** When the record changed, as its line says it. */
const fingerprintTime = (row: Row) => normTs(row.updated_at || row.created_at)

export function fingerprintLine(table: IntegrityTable, id: number, row: Row): string {
  const canonical = canonicalRow(table, row)
  const cells = INTEGRITY_TABLES[table].columns.map(column => normCell(column, canonical[column]))
  return [id, fingerprintTime(row), ...cells].join('\t')
}

export const sha256Hex = (text: string) => bytesToHex(sha256(utf8ToBytes(text)))

/** The fingerprint of a table, from its lines in the order of their ids. Whoever adds them may pause in between. */
export function startFingerprint() {
  const hash = sha256.create()
  let separator = ''
  return {
    add(line: string): void {
      hash.update(utf8ToBytes(separator + line))
      separator = '\n'
    },
    end: () => bytesToHex(hash.digest()),
  }
}

/** The same for a record as it is stored; null when it takes no part, because it was deleted for example. */
export function comparedLine(table: IntegrityTable, id: number, row: Row): string | null {
  if (row.deleted_at || row.status === 'deleted') return null
  return table === 'stock_movements' && !isMovementSynced(row) ? null : fingerprintLine(table, id, row)
}

/** Goods that left before this time were never recorded one by one; no device stores or compares them. */
export const MOVEMENTS_OUT_FROM = Date.parse('2026-08-01T00:00:00+05:30')

/** What a bill took from the stock stands in its lines, too: beside them no device keeps the movement for longer. */
export const SALE_MOVEMENT_DAYS = 90
const SALE_MOVEMENTS_MS = SALE_MOVEMENT_DAYS * 24 * 3600_000

export function isMovementSynced({ movement_type, movement_id, created_at }: Row): boolean {
  if (String(movement_type).toLowerCase() !== 'out') return true
  const isOfBill = String(movement_id).startsWith('SALE-')
  const from = Math.max(MOVEMENTS_OUT_FROM, isOfBill ? Date.now() - SALE_MOVEMENTS_MS : 0)
  return !(Date.parse(String(created_at)) < from)
}
