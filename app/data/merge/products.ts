import { moveStock } from '../../../common/products/stock'
import { isBlank } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import type { Row, Waiting } from './overlay'

const OTHER_NAMES: Record<string, readonly string[]> = {
  product_name: ['name'],
  selling_price: ['sell_price', 'display_price'],
  average_cost: ['cost_price'],
  stock: ['stock_quantity'],
}
/** No product is without these. Where one is missing, the record is a part of the product and not a change to it. */
const REQUIRED = ['product_name', 'item_code', 'selling_price', 'average_cost', 'stock'] as const

/** Fills the fields that a sender writes under another name. */
function normalizeProductStreamFields<T extends Row>(product: T): T {
  const filled = Object.entries(OTHER_NAMES).flatMap(([field, names]) => {
    const other = names.find(name => !isBlank(product[name]))
    return isBlank(product[field]) && other ? [[field, product[other]]] : []
  })
  return { ...product, ...Object.fromEntries(filled) }
}

function missingProductRequiredFields(product: Row): string[] {
  return REQUIRED.filter(field => isBlank(product[field]))
}

export function isProductPayloadIncomplete(product: Row): boolean {
  return !(Number(product.id || product.server_id) > 0) || missingProductRequiredFields(product).length > 0
}

/**
 * The server's product as this device keeps it. The server decides everything but what still waits here to be sent:
 * edits and printed stickers stay, and unsent sales count on top of the server's stock.
 */
export function mergeProduct<T extends Row>(
  stored: Row | null,
  incoming: T,
  { fields, stockChange }: Waiting,
): T {
  const given = normalizeProductStreamFields(incoming)
  const known = REQUIRED.filter(field => isBlank(given[field]) && stored && !isBlank(stored[field]))
  const kept = Object.fromEntries(known.map(field => [field, stored?.[field]]))
  const { stock: _never, ...edits } = fields
  const merged = { ...stored, ...given, ...kept, ...edits }
  const stock = readNumber(given.stock)
  return stock === null ? merged : { ...merged, stock: moveStock(stock, stockChange) }
}
