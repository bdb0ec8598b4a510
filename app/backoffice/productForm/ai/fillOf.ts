import type { ExtractedField, ExtractedProduct } from '../../../../common/ai/extraction'
import type { ProductValues } from '../state/values'

type Fill = Partial<ProductValues>

/** Those that are nearly always printed are emptied when they were not read: they belong to the product before. */
const FILLS: Record<ExtractedField, (text: string) => Fill | null> = {
  brand: brand => ({ brand }),
  product_name: productName => ({ productName }),
  variant_name: variantName => (variantName ? { variantName } : null),
  selling_price: sellingPrice => ({ sellingPrice, displayPrice: '0', displayProfitPercent: '' }),
  barcode: barcode => ({ barcode, enableBarcode: barcode !== '' }),
  manufacture_date: manufactureDate => (manufactureDate ? { manufactureDate } : null),
  expiry_date: expiryDate => ({ expiryDate }),
  description: description => (description ? { description } : null),
}

/** What the form takes from a reading. One that brings nothing leaves alone what was typed meanwhile. */
export function fillOf(data: ExtractedProduct, asked: readonly ExtractedField[]): Fill {
  if (!asked.some(field => data[field])) return {}
  const fill: Fill = Object.assign({}, ...asked.map(field => FILLS[field](String(data[field] ?? ''))))
  // Nothing that a machine has read is saved unseen.
  const hasDetails = fill.manufactureDate || fill.expiryDate || fill.description
  return hasDetails ? { ...fill, showAdvancedDetails: true } : fill
}
