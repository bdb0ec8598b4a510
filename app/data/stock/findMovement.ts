import { isServerId } from '../../../common/records/ids'
import { makePk } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { getAllByIndex, getById } from '../../storage/reads/queries'
import type { StockMovement } from './stockMovement'

type MovementSource = Pick<WriteTransaction, 'get' | 'getAllByIndex'>

/** A stored movement by its key, server id or local id; also from within a transaction that changes it. */
export async function findStockMovementByAnyId(
  id: unknown,
  source: MovementSource = { get: getById, getAllByIndex },
): Promise<StockMovement | null> {
  const text = String(id ?? '').trim()
  if (!text) return null
  const keys = [text, makePk('stock_movement', null, text), makePk('stock_movement', text)]
  const found = await Promise.all(keys.map(key => source.get<StockMovement>('stock_movements', key)))
  const movement = found.find(row => row !== null)
  if (movement) return movement
  if (isServerId(text)) {
    const [synced] = await source.getAllByIndex<StockMovement>('stock_movements', 'server_id', Number(text))
    if (synced) return synced
  }
  // The server has given it an id since the screen was opened, under which it now lies.
  const [renamed] = await source.getAllByIndex<StockMovement>('stock_movements', 'local_id', text)
  return renamed ?? null
}
