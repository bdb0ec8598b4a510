/**
 * Turns a list of products into links by category, brand or tag. buildCollectionGroups leaves out
 * hidden products, has entriesOf make pairs of id and name from the rest, and merges the pairs by
 * id. A brand or tag serves as its own id, while a category brings a separate one.
 */
export type GroupKind = 'category' | 'brand' | 'tag'

export interface CollectionGroup {
  id: string
  name: string
}

export type CollectionGroups = Partial<Record<GroupKind, CollectionGroup[]>>

/** The groups of all products, and of those that shoppers can see. */
export interface DesignCollections {
  available: CollectionGroups
  visible: CollectionGroups
}

export interface GroupedProduct {
  category_id?: number | string | null
  category_name?: string | null
  brand?: string | null
  /** A list, or its JSON text. */
  tags?: unknown
  deleted_at?: unknown
  is_active?: unknown
  shopfront_published?: unknown
}

function tagsOf({ tags }: GroupedProduct): string[] {
  try {
    const list: unknown = typeof tags === 'string' ? JSON.parse(tags) : tags
    // Entries that are not text are dropped one by one, so a mixed list keeps its usable tags.
    return Array.isArray(list) ? list.filter(tag => typeof tag === 'string') : []
  } catch {
    return []
  }
}

function entriesOf(product: GroupedProduct, kind: GroupKind): CollectionGroup[] {
  if (kind === 'category')
    return [{ id: String(product.category_id ?? ''), name: String(product.category_name ?? '') }]
  const names = kind === 'tag' ? tagsOf(product) : [String(product.brand ?? '')]
  return names.map(name => ({ id: name, name }))
}

/** The categories, brands or tags of the visible products, each once, by name. */
export function buildCollectionGroups(
  products: readonly GroupedProduct[],
  kind: GroupKind,
): CollectionGroup[] {
  // Only an exact false hides a product here; a missing flag counts as visible.
  const entries = products
    .filter(
      product => !product.deleted_at && product.is_active !== false && product.shopfront_published !== false,
    )
    .flatMap(product => entriesOf(product, kind))
    .filter(entry => entry.id && entry.name)
  // Ids are text by now, so 7 and "7" meet in one entry. The later name wins: "Old" and then "New"
  // leave one group called "New".
  const byId = new Map(entries.map(entry => [entry.id, entry]))
  return [...byId.values()].sort((one, other) => one.name.localeCompare(other.name))
}
