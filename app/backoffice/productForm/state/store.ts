import { createContext, useContext } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { Category } from '../../../data/products/categories'
import {
  type AIFieldSettings,
  type FieldSettings,
  getAIFieldSettings,
  getFieldSettings,
} from '../../../data/products/form/formSettings'
import type { Product } from '../../../data/products/product'
import type { NewProduct } from '../../../data/products/productWrites'
import type { KnownProducts } from '../suggestions/knownProducts'
import {
  EMPTY_ENTRY,
  EMPTY_VALUES,
  type ImportDraft,
  NO_MARKS,
  type PriceMarks,
  type ProductValues,
} from './values'

/** What the screen around the form hands in. */
export interface FormHost {
  /** Leaves the form after an edit. */
  onBack: () => void
  /** With these two the form makes one product of a row of a load list. */
  importDraft?: ImportDraft | null
  importCreateProduct?: (
    product: NewProduct,
    currency: Pick<ProductValues, 'foreignMode' | 'foreignCost' | 'currencyRate'>,
  ) => Promise<Product>
}

/** What the user is asked on the way to a save. */
export type Question =
  | { about: 'supplier'; name: string; goOn: () => unknown }
  | { about: 'stickers'; quantity: number; answer: (count: number | null) => void }
  | { about: 'duplicate'; products: readonly Product[] }
  | { about: 'namesake'; products: readonly Product[] }
  | { about: 'whichProduct'; products: readonly Product[] }
  | { about: 'stock'; product: Product }

export interface ProductFormState extends ProductValues, PriceMarks {
  host: FormHost
  question: Question | null
  /** The branch's products with what they suggest; undefined until they are read. */
  known: KnownProducts | undefined
  categories: readonly Partial<Category>[]
  /** The values of the edited product as it is stored: what differs from them was typed. */
  opened: ProductValues | null
  isEdit: boolean
  /** The product that is being edited, as it is stored now: its stock follows every sale. */
  product: Product | null
  /** The texts with which this entry began, of the product before. */
  kept: Partial<ProductValues>
  /** Counts the products of this sitting. An answer that was asked for under another number comes too late. */
  entry: number
  saving: boolean
  fieldSettings: FieldSettings
  aiFieldSettings: AIFieldSettings
  /** While editing, a long press lets the average cost be typed. A foreign cost locks it in any case. */
  averageCostUnlocked: boolean
  /** Of the product saved last on this device. */
  lastPrice: number | null
  lastCost: number | null
  lastQty: number | null
  /** The photos that the product has and keeps, as they are stored. */
  existingImageUrls: readonly string[]
  /** Photos picked or taken for this product. All are saved, while `imagesMode` is on. */
  newFiles: readonly File[]
  imageCaptureOpen: boolean
  /** Why the photos of the package could not be read. */
  aiError: string
  /** The field into which the on-screen keypad types. */
  moneyPadField: 'totalCost' | 'quantity' | 'costPrice' | 'sellingPrice' | null
  /** Until this time the save bar takes no press: the one that closed the keypad would land on it. */
  saveBlockUntil: number
}

export type ProductFormStore = StoreApi<ProductFormState>

export function createProductFormStore(start: Partial<ProductFormState>): ProductFormStore {
  return createStore<ProductFormState>(() => ({
    ...EMPTY_VALUES,
    ...NO_MARKS,
    host: { onBack() {} },
    question: null,
    known: undefined,
    categories: [],
    opened: null,
    isEdit: false,
    product: null,
    kept: {},
    entry: 0,
    saving: false,
    fieldSettings: getFieldSettings(),
    aiFieldSettings: getAIFieldSettings(),
    averageCostUnlocked: !start.isEdit,
    lastPrice: null,
    lastCost: null,
    lastQty: null,
    existingImageUrls: [],
    newFiles: [],
    imageCaptureOpen: false,
    aiError: '',
    moneyPadField: null,
    saveBlockUntil: 0,
    ...start,
  }))
}

/** Empties what belongs to one product. Supplier, bill, category, brand and name stay for the next one. */
export function beginNextEntry(form: ProductFormStore, further?: Partial<ProductValues>): void {
  form.setState(({ entry, supplierQuery, brand, categoryQuery, productName }) => ({
    kept: { supplierQuery, brand, categoryQuery, productName },
    ...EMPTY_ENTRY,
    ...NO_MARKS,
    ...further,
    question: null,
    entry: entry + 1,
    existingImageUrls: [],
    newFiles: [],
    imageCaptureOpen: false,
    aiError: '',
    moneyPadField: null,
  }))
}

/** Whether something of a new product was typed, not only taken over from the one before. */
export const isBegun = (state: ProductFormState) =>
  state.productName !== (state.kept.productName ?? '') ||
  Object.entries(EMPTY_ENTRY).some(([name, empty]) => Reflect.get(state, name) !== empty)

export const ProductFormContext = createContext<ProductFormStore | null>(null)

/** The store of the form around the caller, for handlers: `form.getState()`, `form.setState({ brand })`. */
export function useProductFormStore(): ProductFormStore {
  const form = useContext(ProductFormContext)
  if (!form) throw new Error('Used outside the product form')
  return form
}

/** The named values. The caller is drawn again only when one of them changes, so a key draws one field. */
export function useProductForm<Name extends keyof ProductFormState>(
  ...names: Name[]
): Pick<ProductFormState, Name> {
  return useStore(
    useProductFormStore(),
    // One entry for each name.
    useShallow(
      state => Object.fromEntries(names.map(name => [name, state[name]])) as Pick<ProductFormState, Name>,
    ),
  )
}
