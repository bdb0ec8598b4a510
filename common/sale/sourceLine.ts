import { isServerId } from '../records/ids'
import { isBlank } from '../text/cleanText'
import { readNumber } from '../text/numbers'

/**
 * A returned product names the line it was sold on by what stood on that line: devices may know the line under
 * different ids, but never with another price or quantity.
 */
export interface SourceLine {
  quantity?: number
  unit_price?: number
  line_total?: number
  discount_amount?: number
  cost_price?: number
  product_id?: number
  item_code?: string
  product_name?: string
  variant_name?: string
}

const numberFields = ['quantity', 'unit_price', 'line_total', 'discount_amount', 'cost_price'] as const
const textFields = ['item_code', 'product_name', 'variant_name'] as const

type Fields = Readonly<Record<string, unknown>>

export function snapshotSaleLine(line: Fields): SourceLine {
  const snapshot: SourceLine = {}
  for (const field of numberFields) {
    const value = readNumber(line[field])
    if (value !== null) snapshot[field] = value
  }
  for (const field of textFields) {
    if (line[field] !== null && line[field] !== undefined) snapshot[field] = String(line[field])
  }
  if (isServerId(line.product_id)) snapshot.product_id = Number(line.product_id)
  return snapshot
}

export function saleLineMatchesSnapshot(line: Fields, snapshot: SourceLine): boolean {
  const sameNumbers = [...numberFields, 'product_id' as const].every(field => {
    const expected = snapshot[field]
    if (expected === undefined) return true
    const value = readNumber(line[field])
    return value !== null && Math.abs(value - expected) <= 0.000001
  })
  return (
    sameNumbers &&
    textFields.every(field => snapshot[field] === undefined || String(line[field] ?? '') === snapshot[field])
  )
}

/** Whether a change of a sale line can be matched on the server without any id. */
export function hasCompleteSourceLine(data: Fields): boolean {
  const source = data.source_line as Fields | null | undefined // checked field by field below
  if (isBlank(data.source_sale_number) || !source) return false
  if ([source.quantity, source.unit_price, source.line_total].some(value => readNumber(value) === null)) {
    return false
  }
  return isServerId(source.product_id) || !(isBlank(source.item_code) || isBlank(source.product_name))
}
