import {
  EXTRACTED_FIELDS,
  type ExtractedField,
  type ExtractedProduct,
  MOST_CATEGORIES,
} from '../../../../common/ai/extraction'
import { plainText } from '../../../../common/text/cleanText'
import { entityRefId } from '../../../data/records/shopRows'
import { type Prices, priceChange } from '../prices/priceRules'
import type { ProductFormState } from '../state/store'
import type { ProductValues } from '../state/values'

type Fill = Partial<ProductValues & Prices>

type Printed = Exclude<ExtractedField, 'category'>

const VALUES: Record<Printed, keyof ProductValues & keyof Fill> = {
  brand: 'brand',
  product_name: 'productName',
  variant_name: 'variantName',
  selling_price: 'sellingPrice',
  barcode: 'barcode',
  manufacture_date: 'manufactureDate',
  expiry_date: 'expiryDate',
  description: 'description',
}

/** The others are nearly always printed, and emptied when they were not read: they belong to the product before. */
const KEPT_UNREAD: readonly Printed[] = ['variant_name', 'manufacture_date', 'description']

/** What a reading is asked for. A category is only looked for where the form shows an empty one. */
export function wantedBy(form: ProductFormState) {
  const isOpen = form.aiFieldSettings.category && form.fieldSettings.category && !form.categoryQuery.trim()
  const names = isOpen ? form.categories.flatMap(one => one.category_name?.slice(0, 200) || []) : []
  return {
    fields: EXTRACTED_FIELDS.filter(field =>
      field === 'category' ? names.length > 0 : form.aiFieldSettings[field],
    ),
    categories: names.slice(0, MOST_CATEGORIES),
  }
}

/** It is a guess: it makes no new category, and replaces none that was chosen meanwhile. */
export function categoryFillOf(
  before: Pick<ProductFormState, 'categories' | 'categoryQuery'>,
  { category }: ExtractedProduct,
): Fill {
  if (!category || before.categoryQuery.trim()) return {}
  const found = before.categories.find(one => plainText(one.category_name) === plainText(category))
  return found ? { categoryId: entityRefId(found), categoryQuery: found.category_name ?? '' } : {}
}

/**
 * What the form takes from a reading. What was typed since `sent`, when the photos went out, stands: it would else be
 * saved as another price than the typed one. A reading that brings nothing changes nothing.
 */
export function fillOf(
  before: Prices & ProductValues,
  data: ExtractedProduct,
  asked: readonly ExtractedField[],
  sent: ProductValues = before,
): Fill {
  const open = asked
    .filter(field => field !== 'category')
    .filter(field => before[VALUES[field]] === sent[VALUES[field]])
  if (!open.some(field => data[field])) return {}
  // A stored product keeps what its photos do not show, such as the bar code on its back.
  const taken = open.filter(field => data[field] || !(before.isEdit || KEPT_UNREAD.includes(field)))
  const fill: Fill = Object.fromEntries(taken.map(field => [VALUES[field], String(data[field] ?? '')]))
  if (fill.barcode !== undefined) fill.enableBarcode = fill.barcode !== ''
  if (fill.sellingPrice !== undefined && !before.isEdit)
    Object.assign(fill, { displayPrice: '0', displayProfitPercent: '', salePriceManuallySet: false })
  // A profit that stands there already would belong to another price.
  if (fill.sellingPrice && (before.profit || before.isEdit)) {
    const { sellingPrice } = before
    Object.assign(fill, priceChange('sellingPrice', fill.sellingPrice)({ ...before, ...fill, sellingPrice }))
  }
  // Nothing that a machine has read is saved unseen.
  const hasDetails = fill.manufactureDate || fill.expiryDate || fill.description
  return hasDetails ? { ...fill, showAdvancedDetails: true } : fill
}
