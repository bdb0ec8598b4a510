import { Refusal } from '../../../../common/refusal'
import { getCurrentUserContext, matchesScope } from '../../../auth/scope'
import { recordKey, serverIdOf } from '../../../storage/database/records'
import type { TableRow } from '../../../storage/database/schema'
import { writeTogether } from '../../../storage/database/writeTogether'
import { getAll, getByIds } from '../../../storage/reads/queries'
import { fetchRows } from '../../../sync/integrity/transports'
import { watchScope } from '../../../sync/service/watchScope'
import { isOpeningMovement } from './companions'

// What one till recovers reaches the others under new ids. Their bills and products move there, but their movements
// stay beside the new ones, and would count twice in every list of stock.

/** Those of which a later copy is here. */
export function withLaterCopy(movements: readonly TableRow[]): Set<TableRow> {
  const newest = new Map<unknown, number>()
  for (const row of movements)
    newest.set(row.local_id, Math.max(newest.get(row.local_id) ?? 0, serverIdOf(row)))
  return new Set(movements.filter(row => row.local_id && serverIdOf(row) < (newest.get(row.local_id) ?? 0)))
}

/** Where the bill or the product lies for which the server made this movement. */
function originOf(movement: TableRow): ['tables' | 'products', string] | null {
  const saleId = /^SALE-(\d+)-/.exec(String(movement.movement_id))?.[1]
  if (saleId) return ['tables', recordKey('sales', Number(saleId))]
  const isServersOwn = isOpeningMovement(movement) && !movement.local_id
  return isServersOwn ? ['products', recordKey('products', Number(movement.product_id))] : null
}

/** Removes the movements that the server lacks and that nothing is left to recover from. Gives how many. */
export async function dropReplacedMovements(): Promise<number> {
  const isCurrent = watchScope()
  const { business_id, branch_id } = await getCurrentUserContext()
  const movements = (await getAll('stock_movements')).filter(
    row => serverIdOf(row) && matchesScope(row, business_id, branch_id),
  )
  const copied = withLaterCopy(movements)
  const origins = movements.map(originOf)
  const standing = new Set<string>()
  for (const store of ['tables', 'products'] as const) {
    const keys = origins.flatMap(origin => (origin?.[0] === store ? origin[1] : []))
    for (const key of (await getByIds(store, [...new Set(keys)])).keys()) standing.add(String(key))
  }
  const replaced = new Map<unknown, string>()
  for (const [index, row] of movements.entries()) {
    const origin = origins[index]
    if (copied.has(row) || (origin && !standing.has(origin[1]))) replaced.set(serverIdOf(row), row.pk)
  }

  await fetchRows('stock_movements', [...replaced.keys()].map(Number), async kept => {
    for (const { id } of kept) replaced.delete(id)
    return 0
  })
  // Asked from another branch, the server would have none of them.
  if (!isCurrent()) throw new Refusal('The branch was changed during the pull. Please pull again.')
  await writeTogether(['stock_movements'], async tx => {
    for (const pk of replaced.values()) tx.delete('stock_movements', pk)
  })
  return replaced.size
}
