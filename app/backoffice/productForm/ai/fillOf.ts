import type { ExtractedField, ExtractedProduct } from '../../../../common/ai/extraction'
import { type Prices, priceChange } from '../prices/priceRules'
import type { ProductValues } from '../state/values'

type Fill = Partial<ProductValues & Prices>

/** Those that are nearly always printed are emptied when they were not read: they belong to the product before. */
const FILLS: Record<ExtractedField, (text: string) => Fill | null> = {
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

/** What the form takes from a reading. One that brings nothing leaves alone what was typed meanwhile. */
export function fillOf(before: Prices, data: ExtractedProduct, asked: readonly ExtractedField[]): Fill {
  if (!asked.some(field => data[field])) return {}
  const fill: Fill = Object.assign({}, ...asked.map(field => FILLS[field](String(data[field] ?? ''))))
  // A profit that stands there already would belong to another price.
  if (fill.sellingPrice && before.profit)
    Object.assign(fill, priceChange('sellingPrice', fill.sellingPrice)({ ...before, ...fill }))
  // Nothing that a machine has read is saved unseen.
  const hasDetails = fill.manufactureDate || fill.expiryDate || fill.description
  return hasDetails ? { ...fill, showAdvancedDetails: true } : fill
}
