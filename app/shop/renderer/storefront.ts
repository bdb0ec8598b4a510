import type {
  CollectionGroups,
  GroupedProduct,
  GroupKind,
} from '../../../common/shop/design/collectionGroups'
import type { MediaField, ShopDesign, ShopDesignSection } from '../../../common/shop/design/design'
import type { StoreNames } from '../../../common/shop/design/templates'

/** What a card reads of a product of the shop's catalogue. */
export interface CardProduct {
  id: number | string
  name: string
  price: number
  in_stock: boolean
  brand?: string | null
  variant?: string | null
  thumbnail?: string | null
  images?: string[] | null
}

/** Must stay the same function from one drawing to the next: a new one loads every collection again. */
export type CatalogRequest<Product> = (
  query: string,
  signal: AbortSignal,
) => Promise<{ products?: Product[] }>

export interface StorefrontProps<Product extends CardProduct = CardProduct> {
  design: ShopDesign
  store?: StoreNames & { currency?: string | null }
  /** Collections ask the public shop of this name, unless `catalogRequest` is given. */
  slug?: string
  catalogRequest?: CatalogRequest<Product>
  /** The link tiles. A kind that is missing here is gathered from `products`. */
  groups?: CollectionGroups | null
  products?: readonly GroupedProduct[]
  showHeader?: boolean
  viewport?: 'auto' | 'desktop' | 'mobile'
  onView?: (product: Product) => void
  onAddToCart?: (product: Product) => void
  onBrowse?: (kind: GroupKind | 'all', value: string) => void
  /** In the studio: sections are selected, texts typed in place, and nothing leads away. */
  editing?: boolean
  selectedId?: string | null
  mediaBusy?: boolean
  onSelect?: (id: string) => void
  onEdit?: (id: string, fields: Partial<ShopDesignSection>) => void
  onUploadMedia?: (id: string, field: MediaField) => void
}

export interface SectionProps<Product extends CardProduct> {
  section: ShopDesignSection
  page: StorefrontProps<Product>
}
