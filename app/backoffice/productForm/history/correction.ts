import type { StockMovement } from '../../../data/stock/stockMovement'

export type StockIn = Partial<StockMovement>

/** What the dialogs that correct a stock-in are given. */
export interface Correction {
  movement: StockIn
  productId: string
  onClose: () => void
}
