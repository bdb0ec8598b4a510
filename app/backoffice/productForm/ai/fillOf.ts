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

/** Those that are nearly always printed are emptied when they were not read: they belong to the product before. */
const FILLS: Record<Exclude<ExtractedField, 'category'>, (text: string) => Fill | null> = {
  brand: brand => ({ brand }),
  product_name: productName => ({ productName }),
  variant_name: variantName => (variantName ? { variantName } : null),
  selling_price: sellingPrice => ({
    sellingPrice,
    displayPrice: '0',
    displayProfitPercent: '',
    salePriceManuallySet: false,
  }),
  barcode: barcode => ({ barcode, enableBarcode: barcode !== '' }),
  manufacture_date: manufactureDate => (manufactureDate ? { manufactureDate } : null),
  expiry_date: expiryDate => ({ expiryDate }),
  description: description => (description ? { description } : null),
}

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

/** What the form takes from a reading. One that brings nothing leaves alone what was typed meanwhile. */
export function fillOf(before: Prices, data: ExtractedProduct, asked: readonly ExtractedField[]): Fill {
  const printed = asked.filter(field => field !== 'category')
  const read = printed.filter(field => data[field])
  if (read.length === 0) return {}
  // A stored product keeps what its photos do not show, such as the bar code on its back.
  const taken = before.isEdit ? read : printed
  const fill: Fill = Object.assign({}, ...taken.map(field => FILLS[field](String(data[field] ?? ''))))
  // A profit that stands there already would belong to another price.
  if (fill.sellingPrice && before.profit)
    Object.assign(fill, priceChange('sellingPrice', fill.sellingPrice)({ ...before, ...fill }))
  // Nothing that a machine has read is saved unseen.
  const hasDetails = fill.manufactureDate || fill.expiryDate || fill.description
  return hasDetails ? { ...fill, showAdvancedDetails: true } : fill
}
