import { formatRupeesCompact } from '../../../common/money'
import { readNumber } from '../../../common/text/numbers'
import type { Product } from '../../data/products/product'

// How lists and reports of products write their figures.

const grouped = new Intl.NumberFormat(undefined, { maximumFractionDigits: 2 })

/** "1,250" or "12.5". What is no number counts as 0. */
export const formatQuantity = (value: unknown) => grouped.format(readNumber(value) || 0)

export const formatRsAmount = (value: unknown) => formatRupeesCompact(readNumber(value) || 0)

export const formatRsAmountRounded = (value: unknown) => formatRsAmount(Math.round(readNumber(value) ?? 0))

export function stockLevelClass(stock: number, threshold = 10) {
  if (stock === 0) return 'stock-out'
  return stock <= threshold ? 'stock-low' : 'stock-value'
}

export function isLowStock(product: Product): boolean {
  const stock = readNumber(product.stock)
  return stock !== null && (stock <= 0 || stock < (readNumber(product.min_stock_level) ?? 0))
}

export function isFavoriteProduct({ is_favorite: mark }: Product): boolean {
  return mark === true || mark === 1 || mark === '1' || mark === 't'
}

/** Tags are stored as a list, as its JSON, or with commas between them. Of two spellings the first is kept. */
export function parseProductTags(stored: unknown): string[] {
  const list = typeof stored === 'string' ? readList(stored) : stored
  const tags = new Map<string, string>()
  for (const entry of Array.isArray(list) ? list : []) {
    const tag = String(entry ?? '').trim()
    if (tag && !tags.has(tag.toLowerCase())) tags.set(tag.toLowerCase(), tag)
  }
  return [...tags.values()]
}

function readList(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text.split(',')
  }
}
