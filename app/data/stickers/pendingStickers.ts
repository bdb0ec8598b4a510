import { hasPendingStickers, readCount } from '../../../common/products/stickers'
import { firstText } from '../../../common/text/cleanText'
import { readNumber } from '../../../common/text/numbers'
import { serverIdOf } from '../../storage/database/records'
import { getLocalProducts } from '../products/catalogue'
import { type Product, productIds } from '../products/product'
import { keyOf } from '../records/links'
import { listRecords } from '../records/listRecords'

/** What a label can say of a product. */
export type LabelProduct = ReturnType<typeof labelFieldsOf> & {
  /** Stays the same when the server's id arrives. */
  key: string
  /** The server's id, else the local one. */
  id: string
  server_id: number | null
  sticker_count: number
}

export type PendingStickerItem = LabelProduct & {
  category_name: string
  supplier_name: string
  /** Of its last print, where some stickers are left of it. */
  batch: string
  updated_at: string
}

export function labelFieldsOf(product: Product) {
  return {
    product_name: firstText(product.product_name),
    variant_name: firstText(product.variant_name),
    item_code: String(product.item_code ?? '').trim(),
    barcode: String(product.barcode ?? '').trim(),
    selling_price: readNumber(product.selling_price) ?? 0,
    display_price: readNumber(product.display_price) ?? 0,
    /** Hardly ever stored: without it a label works it out from both prices. */
    display_profit_percent: readNumber(product.display_profit_percent),
    expiry_date: firstText(product.expiry_date),
    manufacture_date: firstText(product.manufacture_date),
    warranty: firstText(product.warranty),
    manufacturer: firstText(product.manufacturer, product.brand),
  }
}

export function toLabelProduct(product: Product): LabelProduct {
  const server_id = serverIdOf(product) || null
  return {
    ...labelFieldsOf(product),
    key: keyOf(product),
    id: String(server_id ?? product.local_id),
    server_id,
    sticker_count: readCount(product.barcode_sticker_count),
  }
}

/** The branch's products with stickers to print, the newest first. Fails when they cannot be read. */
export async function getPendingBarcodeProducts(): Promise<LabelProduct[]> {
  return (await readPending()).map(toLabelProduct)
}

export const PENDING_KINDS = ['products', 'categories', 'suppliers'] as const

/** The same with the names by which staff pick a delivery out of it. */
export async function listPendingStickers(): Promise<PendingStickerItem[]> {
  const [products, categories, suppliers] = await Promise.all([
    readPending(),
    listRecords('categories'),
    listRecords('suppliers'),
  ])
  const inUse = categories.filter(category => category.is_active !== false)
  const categoryNames = namesById(inUse, category => category.category_name)
  const supplierNames = namesById(suppliers, supplier => supplier.supplier_name)
  return products.map(product => ({
    ...toLabelProduct(product),
    batch: firstText(product.barcode_sticker_batch),
    updated_at: firstText(product.updated_at),
    category_name: categoryNames.get(String(product.category_id ?? product.category_local_id)) ?? '',
    supplier_name: firstText(
      supplierNames.get(String(product.supplier_id ?? product.supplier_local_id)),
      product.supplier_name,
    ),
  }))
}

async function readPending(): Promise<Product[]> {
  const age = (product: Product) => serverIdOf(product) || Number.MAX_SAFE_INTEGER
  return (await getLocalProducts()).filter(hasPendingStickers).sort((a, b) => age(b) - age(a))
}

function namesById<Row extends Product>(rows: readonly Row[], nameOf: (row: Row) => unknown) {
  return new Map(rows.flatMap(row => productIds(row).map(id => [id, firstText(nameOf(row))] as const)))
}
