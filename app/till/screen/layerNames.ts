import type { SaleOffer } from '../payment/saleOffer'

/** Every layer that can lie over the till, with what it is opened with. */
export interface LayerData {
  searchHistory: undefined
  searchResults: undefined
  pictures: { images: string[]; currentIndex: number }
  billDiscount: undefined
  charges: { field: 'name' | 'tax' }
  newItem: { product_name?: string; barcode?: string; add_to_inventory?: boolean }
  customValue: undefined
  payment: undefined
  saleComplete: SaleOffer
  cashRegister: { mode: 'open' | 'close' }
}

export type LayerName = keyof LayerData

export type OpenLayer = { [Name in LayerName]: { name: Name; data: LayerData[Name] } }[LayerName]
