/*
 * Looks up a batch of records by local id and hands back a function that answers from the result
 * without reading again. The references are freed of duplicates, split over three reads that run
 * side by side, and gathered in one map keyed by kind and local id. Rows that still lack a server
 * id are then completed from findGivenId.
 */
import type { Kind } from '../../../common/records/kinds'
import { entitiesOf } from '../../data/records/createRecord'
import { recordKey, serverIdOf } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import { findGivenId } from '../../storage/outbox/outbox'
import { getAllByIndexBatch, getByIds } from '../../storage/reads/queries'

export interface LocalReference {
  kind: Kind
  localId: string
}

export type StoredRecords = (reference: LocalReference | null | undefined) => TableRow | undefined

const keyOf = ({ kind, localId }: LocalReference) => `${kind}:${localId}`

/** The stored records with these local ids, whether the server knows them by now or not. */
export async function readByLocalIds(references: readonly LocalReference[]): Promise<StoredRecords> {
  const wanted = [...new Map(references.map(reference => [keyOf(reference), reference])).values()]
  const products = wanted.filter(({ kind }) => kind === 'products')
  const movements = wanted.filter(({ kind }) => kind === 'stock_movements')
  const others = wanted.filter(({ kind }) => kind !== 'products' && kind !== 'stock_movements')
  const [productRows, movementRows, otherRows] = await Promise.all([
    getAllByIndexBatch(
      'products',
      'local_id',
      products.map(({ localId }) => localId),
    ),
    getByIds(
      'stock_movements',
      movements.map(({ kind, localId }) => recordKey(kind, null, localId)),
    ),
    getAllByIndexBatch(
      'tables',
      'table_local_id',
      others.map(({ kind, localId }) => [kind, localId]),
    ),
  ])

  const found = new Map<string, TableRow>()
  const add = (kind: string, row: TableRow) => {
    const key = `${kind}:${row.local_id}`
    // Of two rows with one local id, the one that has a server id wins, whichever is read first.
    if (!found.has(key) || serverIdOf(row)) found.set(key, row)
  }
  for (const row of productRows.flat()) add('products', row)
  for (const row of movementRows.values()) add('stock_movements', row)
  for (const row of otherRows.flat()) add(row.table ?? '', row)
  for (const { kind, localId } of wanted) {
    const row = found.get(keyOf({ kind, localId }))
    // Asked only for a row that was found and has no server id; a missing record stays missing.
    const server_id = row && !serverIdOf(row) && (await findGivenId(entitiesOf(kind), localId))
    // The id goes on a copy in the map; nothing is written to the database here.
    if (server_id) found.set(keyOf({ kind, localId }), { ...row, server_id })
  }
  return reference => (reference ? found.get(keyOf(reference)) : undefined)
}
