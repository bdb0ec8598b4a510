import { serverIdOf } from '../../storage/database/records'
import { isStockInMovement, type StockMovement } from './stockMovement'

export interface Dated {
  movement: StockMovement
  at: number
}

/** Goods that came in say more of a bill than goods that went back on it. */
export function isLater(a: Dated, b: Dated | undefined): boolean {
  if (!b) return true
  const [isIn, wasIn] = [isStockInMovement(a.movement), isStockInMovement(b.movement)]
  if (isIn !== wasIn) return isIn
  return a.at === b.at ? serverIdOf(a.movement) > serverIdOf(b.movement) : a.at > b.at
}
