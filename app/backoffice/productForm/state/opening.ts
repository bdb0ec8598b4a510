/*
 * Fills the form from a stored product or an import row, and keeps an open edit in step when the
 * product is stored anew. Everything turns on `opened`, the values as the product gave them:
 * `openProduct` sets it, `followProduct` compares each field with it and then replaces it, and
 * `holdsUnsaved` compares against it once more. Those comparisons are strict, so field values must
 * keep the form `valuesOf` gives them.
 */
import { inOneLine } from '../../../../common/text/cleanText'
import type { Product } from '../../../data/products/product'
import { storedPhotosOf } from '../../../data/products/productImageUrls'
import { matchesEntityRef } from '../../../data/records/shopRows'
import { displayPercentFromPrice, formatFixed2 } from '../prices/formulas'
import type { ProductFormState } from './store'
import { EMPTY_VALUES, type ImportDraft, type ProductValues } from './values'

export type Edit = ProductValues & Pick<ProductFormState, 'opened' | 'product' | 'existingImageUrls'>

/**
 * Null and undefined become an empty text, but 0 stays '0'.
 */
const text = (value: unknown) => String(value ?? '')
/** An average has many decimals. It keeps them, since an untouched field is not saved. */
const costText = ({ average_cost }: Product) => (average_cost == null ? '' : formatFixed2(average_cost))

type Categories = ProductFormState['categories']

function valuesOf(product: Product, categories: Categories): ProductValues {
  // An empty or zero id gives way to the local one.
  const categoryId = text(product.category_id || product.category_local_id)
  const details = {
    manufactureDate: text(product.manufacture_date).slice(0, 10),
    expiryDate: text(product.expiry_date).slice(0, 10),
    description: text(product.description),
    notes: text(product.notes),
  }
  // While the category is not in the list its name stays empty. A later `followProduct` with the
  // full list fills it in, provided the category was not touched.
  return {
    ...EMPTY_VALUES,
    ...details,
    supplierId: text(product.supplier_id || product.supplier_local_id),
    categoryId,
    categoryQuery: categories.find(one => matchesEntityRef(one, categoryId))?.category_name ?? '',
    brand: text(product.brand),
    productName: text(product.product_name),
    variantName: text(product.variant_name),
    barcode: text(product.barcode),
    enableBarcode: Boolean(product.barcode),
    barcodeStickerPrinted: product.barcode_sticker_status === 'printed',
    quantity: text(product.stock ?? 0),
    costPrice: costText(product),
    sellingPrice: text(product.selling_price),
    displayPrice: text(product.display_price ?? 0),
    displayProfitPercent: displayPercentFromPrice(text(product.selling_price), text(product.display_price)),
    allowSaleOutOfStock: Boolean(product.allow_sale_out_of_stock),
    warranty: text(product.warranty).trim(),
    warrantyEnabled: text(product.warranty).trim() !== '',
    showAdvancedDetails: Number(product.display_price) > 0 || Object.values(details).some(one => one.trim()),
  }
}

export function openProduct(product: Product, categories: Categories): Partial<ProductFormState> {
  // The same values go into the fields and into `opened`, so a form just opened has no touched
  // field.
  const opened = valuesOf(product, categories)
  return {
    ...opened,
    opened,
    isEdit: true,
    product,
    categories,
    existingImageUrls: storedPhotosOf(product),
    costPriceManuallySet: Number(product.average_cost) > 0,
    salePriceManuallySet: Number(product.selling_price) > 0,
  }
}

/** Whoever touches one of a pair has touched the other. */
const TOGETHER: string[][] = [
  ['categoryId', 'categoryQuery'],
  ['barcode', 'enableBarcode'],
  ['warranty', 'warrantyEnabled'],
] satisfies (keyof ProductValues)[][]

/** The edited product was stored anew: sold, restocked, edited elsewhere. What the user has not touched goes with it. */
export function followProduct(
  state: Edit,
  product: Product,
  categories: Categories,
): Partial<ProductFormState> {
  const opened = valuesOf(product, categories)
  // This must look at the old `opened` in the state, not the new one above, or each change from
  // elsewhere would look like typing. Without an old one, every field that has a value counts as
  // touched and is kept.
  const isTouched = (name: string) => Reflect.get(state, name) !== Reflect.get(state.opened ?? {}, name)
  // Opened at '250', typed '260' and stored elsewhere as 300, the price stays '260'. Had it still
  // been '250', it would become '300'.
  const untouched = Object.entries(opened).filter(
    ([name]) => !(TOGETHER.find(names => names.includes(name)) ?? [name]).some(isTouched),
  )
  // `showAdvancedDetails` has to come after the spread, which may hold the product's own value and
  // would fold the section under the user's hands.
  return {
    ...Object.fromEntries(untouched),
    showAdvancedDetails: state.showAdvancedDetails,
    opened,
    product,
    existingImageUrls: followPhotos(
      state.existingImageUrls,
      storedPhotosOf(state.product ?? {}),
      storedPhotosOf(product),
    ),
  }
}

/** Photos that came from elsewhere join; those that the user took away stay away, also once they were uploaded. */
function followPhotos(kept: readonly string[], before: readonly string[], now: readonly string[]): string[] {
  // As many photos as before are taken to be the same ones in the same places, some now under an
  // uploaded address. With 'a' and 'b' before and '/a.jpg' and 'b' now, '/a.jpg' stands for 'a'
  // and stays if 'a' was kept.
  const isUpload = now.length === before.length
  const formerOf = (photo: string, place: number) =>
    before.includes(photo) ? photo : isUpload ? before[place] : undefined
  // A photo without a former one is new from elsewhere and joins.
  const stored = now.filter((photo, place) => {
    const former = formerOf(photo, place)
    return former === undefined || kept.includes(former)
  })
  // The user's own additions follow the stored photos. The set drops one that has meanwhile been
  // stored under the same address.
  return [...new Set([...stored, ...kept.filter(photo => !before.includes(photo))])]
}

/** Whether a reload would lose something. The text of a new product lies in its draft. */
export function holdsUnsaved(state: Edit & Pick<ProductFormState, 'saving' | 'newFiles'>): boolean {
  const { opened, product, saving, newFiles, existingImageUrls } = state
  // For a form without `opened` only a running save or new files count. The joined addresses also
  // differ when photos merely changed their order.
  return (
    saving ||
    newFiles.length > 0 ||
    (opened !== null &&
      (isChanged(state, opened) || existingImageUrls.join() !== storedPhotosOf(product ?? {}).join()))
  )
}

/** Whether something was typed since the form had these values. */
export const isChanged = (values: ProductValues, before: ProductValues) =>
  Object.keys(EMPTY_VALUES).some(
    name => name !== 'showAdvancedDetails' && Reflect.get(values, name) !== Reflect.get(before, name),
  )

/**
 * Leaves `opened` out, since no stored product stands behind the row. The total is worked out
 * here, so 3 pieces at 12.5 give '37.50', and the foreign currency fields are emptied because the
 * cost is taken as it stands.
 */
export function openImport(row: ImportDraft): Partial<ProductFormState> {
  return {
    productName: inOneLine(row.product_name),
    variantName: text(row.variant_name),
    quantity: text(row.quantity),
    costPrice: text(row.average_cost),
    totalCost: (row.quantity * row.average_cost).toFixed(2),
    costPriceManuallySet: true,
    notes: text(row.notes),
    showAdvancedDetails: true,
    imagesMode: true,
    existingImageUrls: row.image ? [row.image] : [],
    foreignMode: false,
    foreignCost: '',
    currencyRate: '',
  }
}
