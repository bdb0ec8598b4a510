/*
 * Pairs each outbox entry with the record it changes, as stored on this device. The keys are
 * grouped by store, so that each store is asked once, however many entries point to it.
 */
import { isServerId } from '../../../common/records/ids'
import { kindNamed } from '../../../common/records/kinds'
import { recordKey, storeOfTable } from '../../storage/database/records'
import type { OutboxEntry, TableRow } from '../../storage/database/schema'
import { getByIds } from '../../storage/reads/queries'

export interface NamedChange {
  entry: OutboxEntry
  /** As it is stored here. */
  record?: TableRow
}

/** An edit holds what it changes, and mostly not the name by which staff know the record. */
export async function withRecords(entries: readonly OutboxEntry[]): Promise<NamedChange[]> {
  const keyed = entries.map(entry => {
    const { entity, entity_id, local_id } = entry
    const table = kindNamed(entity) ?? entity
    // An `entity_id` that is no server id is passed on as null, which leaves `local_id` to
    // identify the record.
    const key = recordKey(table, isServerId(entity_id) ? Number(entity_id) : null, local_id)
    return { entry, key, store: storeOfTable(table) }
  })
  const stores = [...new Set(keyed.map(({ store }) => store))]
  const found = await Promise.all(
    stores.map(store =>
      getByIds(
        store,
        keyed.filter(one => one.store === store).map(({ key }) => key),
      ),
    ),
  )
  // `found` has the order of `stores`, so the index leads to the right map. The entries keep their
  // order, and one without a stored record stays in the list.
  return keyed.map(({ entry, key, store }) => ({ entry, record: found[stores.indexOf(store)]?.get(key) }))
}
