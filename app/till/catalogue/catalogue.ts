import type { Product } from '../../data/products/product'

const later = (): never => {
  throw new Error('not built yet')
}

export type MatchType = 'both' | 'item_code' | 'barcode'

/** The products of the branch for the whole application, found by id, code and text at once. */
export const catalogue: {
  /** Reads the products and follows their changes. Returns the function that ends this. */
  start(): () => void
  /** Changes with every change of a product. */
  version(): number
  subscribe(listener: () => void): () => void
  all(): readonly Product[]
  byId(id: unknown): Product | undefined
  /** The products with this barcode or item code, of the memory alone. */
  byCode(code: string): { matches: readonly Product[]; matchType: MatchType }
  /** Asks the database too when the memory knows none. */
  resolveExactProductMatches(code: string): Promise<{ matches: readonly Product[]; matchType: MatchType }>
  /** At most 50, exact codes first. */
  search(text: string): readonly Product[]
} = {
  start: later,
  version: later,
  subscribe: later,
  all: later,
  byId: later,
  byCode: later,
  resolveExactProductMatches: later,
  search: later,
}
