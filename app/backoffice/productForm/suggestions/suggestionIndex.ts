import { plainText } from '../../../../common/text/cleanText'
import type { Product } from '../../../data/products/product'
import type { Keyed } from './ranking'

/** How many products have each text, whatever its case. */
class Tally {
  private readonly byKey = new Map<string, Keyed & { count: number }>()
  private listed: (Keyed & { count: number })[] | null = null

  count(value: unknown, by: 1 | -1): void {
    const key = plainText(value)
    const known = this.byKey.get(key)
    if (!key || (!known && by < 0)) return
    const count = (known?.count ?? 0) + by
    this.listed = null
    if (by > 0 || count === 0) this.byKey.delete(key)
    if (by > 0) this.byKey.set(key, { key, text: String(value).trim(), count })
    else if (known) known.count = count
  }

  /** What was counted last stands first. */
  list(): readonly (Keyed & { count: number })[] {
    this.listed ??= [...this.byKey.values()].reverse()
    return this.listed
  }
}

/** What the products of a branch have in their fields. A changed product is counted out and in again. */
export class SuggestionIndex {
  readonly brands = new Tally()
  readonly names = new Tally()
  readonly variants = new Tally()
  private readonly namesByCategory = new Map<string, Tally>()
  private readonly byName = new Map<string, Product[]>()

  add(product: Product): void {
    this.count(product, 1)
    const key = plainText(product.product_name)
    const named = this.byName.get(key)
    if (named) named.push(product)
    else this.byName.set(key, [product])
  }

  remove(product: Product): void {
    this.count(product, -1)
    const named = this.byName.get(plainText(product.product_name)) ?? []
    const place = named.indexOf(product)
    if (place >= 0) named.splice(place, 1)
  }

  private count(product: Product, by: 1 | -1): void {
    this.brands.count(product.brand, by)
    this.names.count(product.product_name, by)
    this.variants.count(product.variant_name, by)
    const category = String(product.category_id || product.category_local_id || '')
    if (!this.namesByCategory.has(category)) this.namesByCategory.set(category, new Tally())
    this.namesByCategory.get(category)?.count(product.product_name, by)
  }

  /** Products name a category by its server id or, when they are as new as it is, by its local id. */
  namesInCategory(ids: readonly unknown[]): Keyed[] {
    const lists = ids.flatMap(id => (id ? [this.namesByCategory.get(String(id))?.list() ?? []] : []))
    const [first = [], ...others] = lists
    const further = others.flat().filter(({ key }) => !first.some(name => name.key === key))
    return [...further, ...first]
  }

  productsNamed(name: string): readonly Product[] {
    const key = plainText(name)
    return (key && this.byName.get(key)) || []
  }

  /** The varieties or barcodes of the products with this item name. */
  usedWithName(name: string, field: 'variant_name' | 'barcode') {
    const tally = new Tally()
    for (const product of this.productsNamed(name)) tally.count(product[field], 1)
    return tally.list()
  }
}
