import { type Product, productIds } from '../../../data/products/product'

/** The names of the branch's suppliers and categories, each under all of its ids as text. */
export interface Names {
  supplierById: ReadonlyMap<string, string>
  categoryById: ReadonlyMap<string, string>
}

export const NO_NAMES: Names = { supplierById: new Map(), categoryById: new Map() }

/** A supplier or a category. */
interface Named extends Pick<Product, 'id' | 'server_id' | 'local_id'> {
  supplier_name?: unknown
  category_name?: unknown
  name?: unknown
}

export function buildNameMap(records: readonly Named[], field: 'supplier_name' | 'category_name') {
  const names = new Map<string, string>()
  for (const record of records) {
    const name = String(record[field] || record.name || '').trim()
    if (name) for (const id of productIds(record)) names.set(id, name)
  }
  return names
}

/** A batch edit writes the name on the product itself, where it stays when another supplier delivers. The id is right. */
function nameOf(own: unknown, id: unknown, names: ReadonlyMap<string, string>): string {
  return names.get(String(id)) ?? String(own ?? '').trim()
}

export const resolveSupplierName = (product: Product, { supplierById }: Names) =>
  nameOf(product.supplier_name, product.supplier_id ?? product.supplier_local_id, supplierById)

export const resolveCategoryName = (product: Product, { categoryById }: Names) =>
  nameOf(product.category_name, product.category_id ?? product.category_local_id, categoryById)
