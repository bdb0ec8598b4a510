import { takesStock } from '../../../common/products/stock'
import { isServerId } from '../../../common/records/ids'
import type { StoredSale } from '../../../common/sale/records'
import { normalizeSaleNumberKey } from '../../../common/sale/saleNumber'
import { readNumber } from '../../../common/text/numbers'
import { isSameShop } from '../../storage/commits/shop'
import { serverIdOf } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'
import { findProductRow } from '../products/productLookups'
import { productStockFreshnessMs } from '../products/stockFreshness'
import { readEmbeddedLines } from './mergeSaleLines'
import { saleTimeMs } from './newestSales'

const MOST_HANDLED = 5_000
const FORGOTTEN_AT_ONCE = 2_000

/** The sales handled since the page was loaded. After that their stored mark tells. */
const handled = new Set<string>()

interface Arrival {
  action?: string
  /** The device knew the sale before this news of it, so its stock has been dealt with. */
  existedLocallyBefore?: boolean
}

/**
 * Shows the stock that another till's sale has left, until the server's own figure comes. Only a new sale does, once,
 * and only where nothing newer is known of the product. Gives the products that it sold.
 */
export async function applyRemoteSaleStockToProducts(
  sale: StoredSale | null | undefined,
  { action = 'create', existedLocallyBefore = false }: Arrival = {},
): Promise<number[]> {
  if (!sale || !['create', 'created'].includes(action.toLowerCase())) return []
  const keys = identitiesOf(sale)
  if (keys.some(key => handled.has(key))) return []
  remember(keys)
  if (sale._remote_stock_applied || sale._local_stock_applied) return []

  const lines = readEmbeddedLines(sale).filter(line => takesStock(line) && isServerId(line.product_id))
  const productIds = [...new Set(lines.map(line => Number(line.product_id)))]
  const stockLeft = new Map<number, number>()
  for (const line of existedLocallyBefore ? [] : lines) {
    const left = readNumber(line.stock_after)
    if (left !== null) stockLeft.set(Number(line.product_id), left)
  }
  try {
    await storeStock(sale, stockLeft)
  } catch (error) {
    for (const key of keys) handled.delete(key)
    console.warn('[Sales] The stock of a sale made elsewhere could not be stored:', error)
    return []
  }
  return productIds
}

/** The stock and the mark that it has been dealt with are stored together, or the sale may come again. */
function storeStock(sale: StoredSale, stockLeft: ReadonlyMap<number, number>): Promise<void> {
  const now = new Date().toISOString()
  const soldAt = saleTimeMs(sale)
  return writeTogether(['tables', 'products'], async tx => {
    const stored = sale.pk ? await tx.get('tables', sale.pk) : null
    if (stored) tx.put('tables', { ...stored, _remote_stock_applied: true, _local_updated_at: now })

    for (const [id, stock] of stockLeft) {
      const product = await findProductRow(id, tx)
      if (!product || !isSameShop(product, sale as TableRow)) continue // a sale has the fields of the test
      const knownAt = productStockFreshnessMs(product)
      if ((knownAt > 0 && soldAt <= knownAt) || Number(product.stock) === stock) continue
      const _stock_updated_at = sale.created_at || sale.updated_at || now
      tx.put('products', { ...product, stock, _stock_updated_at, _local_updated_at: now })
    }
  })
}

/** One sale comes by several roads, with its local id, its server id or both. A number alone may be another's. */
function identitiesOf(sale: StoredSale): string[] {
  const { business_id, branch_id, local_id, sale_number } = sale
  const serverId = serverIdOf(sale)
  const number = normalizeSaleNumberKey(sale_number)
  return [
    ...(serverId ? [`sale:${serverId}`] : []),
    ...(local_id ? [`local:${local_id}`] : number ? [`num:${business_id}:${branch_id}:${number}`] : []),
  ]
}

function remember(keys: string[]): void {
  for (const key of keys) handled.add(key)
  if (handled.size <= MOST_HANDLED) return
  for (const key of [...handled].slice(0, FORGOTTEN_AT_ONCE)) handled.delete(key)
}
