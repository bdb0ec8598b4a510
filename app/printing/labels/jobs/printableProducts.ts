/*
 * Splits label products into those that can print and a sentence for each that cannot. Every
 * product is first refreshed from its stored record; only if a code is still missing and the
 * browser is online does a sync follow, then a second look at the store, then a request to the
 * server. Products are replaced by new objects rather than changed, and the sticker count asked
 * for is kept throughout.
 */
import type { Product } from '../../../data/products/product'
import { getLocalProductById } from '../../../data/products/productLookups'
import { type LabelProduct, labelFieldsOf, toLabelProduct } from '../../../data/stickers/pendingStickers'
import { callServer } from '../../../foundation/api'
import { syncService } from '../../../sync/service/syncService'

interface PrintableProducts {
  printable: LabelProduct[]
  /** One sentence for each of the others, which names it. */
  blocked: string[]
}

const hasCode = (product: LabelProduct) => product.server_id !== null && product.item_code !== ''

/**
 * A code alone is not enough. A product with a server id and a code but a price of 0 is blocked.
 */
export const isProductReadyForLabel = (product: LabelProduct) => hasCode(product) && product.selling_price > 0

/** Item codes come from the server. One that is missing is looked for on this device, by a sync, and at the server. */
export async function resolvePrintableProducts(given: readonly LabelProduct[]): Promise<PrintableProducts> {
  let products = await Promise.all(given.map(asStored))
  // Products that have their code pass through unchanged, so each further step only costs a lookup
  // for those still without one.
  const complete = (how: (product: LabelProduct) => Promise<LabelProduct>) =>
    Promise.all(products.map(product => (hasCode(product) ? product : how(product))))
  if (navigator.onLine && !products.every(hasCode)) {
    await syncService.syncNow()
    products = await complete(asStored)
    products = await complete(asOnServer)
  }
  return {
    printable: products.filter(isProductReadyForLabel),
    blocked: products.filter(product => !isProductReadyForLabel(product)).map(whyBlocked),
  }
}

async function asStored(product: LabelProduct): Promise<LabelProduct> {
  const stored = await getLocalProductById(product.id)
  // The stored record replaces every label field except the count, which belongs to this print and
  // not to the product.
  return stored ? { ...toLabelProduct(stored), sticker_count: product.sticker_count } : product
}

async function asOnServer(product: LabelProduct): Promise<LabelProduct> {
  if (!product.server_id) return product
  const answer = await callServer<Product | null>(`/api/v1/products/${product.server_id}`)
  const known = answer.ok ? labelFieldsOf({ ...product, ...answer.data }) : product
  // A failed request, or an answer without an item code, leaves the product as it was. It is then
  // reported as blocked and the other products go on.
  return known.item_code ? { ...product, ...known } : product
}

/**
 * Expects a product that isn't ready. The server id is tested first, as no code can come without
 * it; if both id and code are there, only the price is left as the reason.
 */
function whyBlocked({ product_name, server_id, item_code }: LabelProduct): string {
  const name = product_name || 'Product'
  if (!server_id) return `${name}: waiting for server item code`
  return item_code ? `${name}: set a sale price greater than 0 before printing` : `${name}: no item code yet`
}
