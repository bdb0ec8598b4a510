import type { Kind } from '../../../common/records/kinds'
import { soundWhole } from '../../../common/records/soundRecord'
import { mergeBalanceHolder } from './balances'
import { mergeHeldBill } from './heldBills'
import { overlay, type Row, type Waiting } from './overlay'
import { mergeProduct } from './products'
import { mergeRegisterSession } from './registerSessions'
import { mergeExchangeToken, mergeSale, mergeSaleLine } from './sales'

type Merge = (stored: Row | null, incoming: Row, waiting: Waiting) => Row

const MERGES: Partial<Record<Kind, Merge>> = {
  products: mergeProduct,
  accounts: mergeBalanceHolder,
  customers: mergeBalanceHolder,
  held_bills: mergeHeldBill,
  cash_registers: mergeRegisterSession,
  sales: mergeSale,
  sale_items: mergeSaleLine,
  exchange_tokens: mergeExchangeToken,
}

/**
 * The record as this device keeps it once the server's has come, by whatever road; null keeps nothing. The server
 * decides, except for what still waits here to be sent and for what can never be undone.
 */
export function mergeRecord(table: string, stored: Row | null, incoming: Row, waiting: Waiting): Row | null {
  if (waiting.isDeleted) return stored
  const merge = MERGES[table as Kind] ?? overlay // an unknown table has no rule of its own
  // What was deleted elsewhere cannot be edited any more.
  const merged = merge(stored, incoming, incoming.deleted_at ? { ...waiting, fields: {} } : waiting)
  return soundWhole(table, merged)
}
