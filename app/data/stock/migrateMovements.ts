/*
 * Moves old stock movement rows out of `tables` into the `stock_movements` store, one time for
 * each user. The mark in `meta` is written together with the moved rows, and the set in memory
 * spares later calls even the look at that mark. A failure is logged, not thrown, and leaves the
 * user out of the set, so the next call tries again.
 */
import { getCurrentUserContext } from '../../auth/scope'
import { getMeta } from '../../storage/database/meta'
import { serverIdOf } from '../../storage/database/records'
import { makePk } from '../../storage/database/schema'
import { writeTogether } from '../../storage/database/writeTogether'

const migrated = new Set<number>()

/** Stock movements once lay among the rows of `tables`. Moves them to their own store, those of every branch. */
export async function migrateStockMovementsToStore(): Promise<void> {
  const { user_id } = await getCurrentUserContext()
  if (!user_id || migrated.has(user_id)) return
  const key = `migration:stock_movements:${user_id}`
  try {
    if (!(await getMeta(key, false, { strict: true }))) {
      await writeTogether(['tables', 'stock_movements', 'meta'], async tx => {
        const kinds = await Promise.all(
          ['stock_movements', 'stock_movement'].map(kind => tx.getAllByIndex('tables', 'table', kind)),
        )
        for (const old of kinds.flat()) {
          const id = serverIdOf(old)
          const pk = makePk('stock_movement', id || null, old.local_id)
          // A row that already lies in the new store wins over the old copy, which is deleted all
          // the same.
          const isKnown = (await tx.get('stock_movements', pk)) !== null
          const row = { ...old, pk, table: 'stock_movements', entity: 'stock_movement' }
          if (!isKnown) tx.put('stock_movements', id ? { ...row, server_id: id } : row)
          tx.delete('tables', old.pk)
        }
        tx.put('meta', { key, value: true, updated_at: new Date().toISOString() })
      })
    }
    migrated.add(user_id)
  } catch (error) {
    console.error('Failed to migrate stock movements:', error)
  }
}
