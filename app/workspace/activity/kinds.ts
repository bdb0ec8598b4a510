import { firstText, plainText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { plainNotes } from '../../data/stock/saleMovements'
import type { TableRow } from '../../storage/database/schema'

/** Of lines with the same time, that of the earlier kind stands first: a sale before the stock that it took. */
export const ENTITIES = [
  'sales',
  'products',
  'stock_movements',
  'expenses',
  'customers',
  'held_bills',
  'timecards',
  'exchange_tokens',
  'employees',
  'supplier_bills',
  'cash_registers',
  'accounts',
  'transactions',
] as const

export type Entity = (typeof ENTITIES)[number]

/** "refunded_bill" is the bill whose goods came back, "refund" the money that was paid out for them. */
export type SaleKind = 'sale' | 'refund' | 'refunded_bill' | 'exchange'
export type StockKind = 'stock' | 'refund' | 'exchange'

const isTrue = (flag: unknown) => ['true', '1'].includes(plainText(flag))

export const totalOf = (sale: TableRow) => sale.total ?? sale.total_amount ?? sale.grand_total

/** Without the tags by which devices recognise a record, and without the "Exchange rate" of an imported delivery. */
export const noteOf = ({ notes }: TableRow) => plainNotes(notes).replace(/\s+/g, ' ')

function isCountableSale(sale: TableRow): boolean {
  return (
    !sale.deleted_at &&
    !['void', 'cancelled'].includes(plainText(sale.status)) &&
    Number(sale.total_amount) >= 0 &&
    !(sale.refund_original_sale_id || sale.refund_original_sale_number || sale.refund_id) &&
    !/^refund[-/#]/.test(plainText(sale.sale_number)) &&
    !/^refund for sale\b/.test(plainText(sale.notes))
  )
}

export function saleKind(sale: TableRow): SaleKind {
  const number = (firstText(sale.sale_number, sale.sale_id) ?? '').replace(/^#+\s*/, '')
  const note = noteOf(sale)
  const isRefundLike =
    isTrue(sale.is_refund) ||
    ['refunded', 'refund'].includes(plainText(sale.status)) ||
    sale.refund_original_sale_id ||
    sale.refund_original_sale_number ||
    /^refund[-_]/i.test(number) ||
    /\brefund\b/i.test(note) ||
    (readNumber(totalOf(sale)) ?? 0) < 0
  if (isRefundLike) return isCountableSale(sale) ? 'refunded_bill' : 'refund'
  const isExchange =
    isTrue(sale.is_exchange) ||
    isTrue(sale.is_exchange_return) ||
    sale.exchange_token_id ||
    plainText(sale.sale_type) === 'exchange' ||
    /^exch(ange)?[-_]/i.test(number) ||
    /\bexchange\b/i.test(note)
  return isExchange ? 'exchange' : 'sale'
}

export function stockKind(movement: TableRow): StockKind {
  const note = noteOf(movement)
  if (/\brefund\b/i.test(note)) return 'refund'
  return /\bexchange\b/i.test(note) ? 'exchange' : 'stock'
}

/** Older timecards say "null" where they mean no time. */
export const timeIn = (field: unknown) => (['', 'null'].includes(plainText(field)) ? null : String(field))
