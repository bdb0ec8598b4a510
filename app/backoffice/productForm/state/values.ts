/** What stands in the fields of the product form, as it was typed. */
export interface ProductValues {
  supplierQuery: string
  /** The server's id as text, or the local id of a record that it does not know yet. So is `categoryId`. */
  supplierId: string
  /** The stable key of the chosen supplier bill. */
  supplierBillNumericId: string
  supplierBillStringId: string
  brand: string
  categoryQuery: string
  categoryId: string
  productName: string
  variantName: string
  enableBarcode: boolean
  barcode: string
  /** "No Need Sticker". */
  barcodeStickerPrinted: boolean
  imagesMode: boolean
  foreignMode: boolean
  packetMode: boolean
  allowSaleOutOfStock: boolean
  warrantyEnabled: boolean
  warranty: string
  foreignCost: string
  currencyRate: string
  qtyInBill: string
  qtyPerPacket: string
  totalCost: string
  quantity: string
  /** The average cost of one piece. */
  costPrice: string
  profitMode: 'percent' | 'amount'
  profit: string
  sellingPrice: string
  displayPrice: string
  displayProfitPercent: string
  manufactureDate: string
  expiryDate: string
  description: string
  notes: string
  showAdvancedDetails: boolean
}

/** Which figures were typed, and which last: those are never worked out from the others. */
export interface PriceMarks {
  costPriceManuallySet: boolean
  salePriceManuallySet: boolean
  profitManuallySet: boolean
  lastCostEdited: 'cost_price' | 'total_cost'
  lastSaleEdited: 'cost' | 'selling' | 'profit' | null
  lastDisplayEdited: 'price' | 'profit'
}

export const NO_MARKS: PriceMarks = {
  costPriceManuallySet: false,
  salePriceManuallySet: false,
  profitManuallySet: false,
  lastCostEdited: 'cost_price',
  lastSaleEdited: null,
  lastDisplayEdited: 'price',
}

/** What belongs to one product alone. The rest stays for the next product of the delivery. */
export const EMPTY_ENTRY = {
  variantName: '',
  enableBarcode: false,
  barcode: '',
  imagesMode: false,
  packetMode: false,
  foreignCost: '',
  qtyInBill: '',
  qtyPerPacket: '',
  totalCost: '',
  quantity: '',
  costPrice: '',
  profitMode: 'percent',
  profit: '',
  sellingPrice: '',
  displayPrice: '0',
  displayProfitPercent: '',
  manufactureDate: '',
  expiryDate: '',
  description: '',
  notes: '',
  showAdvancedDetails: false,
} satisfies Partial<ProductValues>

export const EMPTY_VALUES: ProductValues = {
  ...EMPTY_ENTRY,
  supplierQuery: '',
  supplierId: '',
  supplierBillNumericId: '',
  supplierBillStringId: '',
  brand: '',
  categoryQuery: '',
  categoryId: '',
  productName: '',
  barcodeStickerPrinted: false,
  foreignMode: false,
  allowSaleOutOfStock: false,
  warrantyEnabled: false,
  warranty: '',
  currencyRate: '',
}

/** A row of a supplier's load list that is to become a product. */
export interface ImportDraft {
  product_name: string
  variant_name?: string
  quantity: number
  average_cost: number
  notes?: string
  image?: string | null
  /** Where the goods go, for the save button. */
  destinationLabel?: string
}
