import { KINDS, type Kind } from '../../../common/records/kinds'
import { singularEntityName } from '../../../common/records/tableNames'
import { getCurrentUserContext, matchesScope } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { getAllByIndex } from '../../storage/reads/queries'
import { idValueForms } from '../../storage/reads/rows'
import { keepRows } from './keptRows'
import type { Identified } from './links'
import type { StoredOf } from './recordOf'
import { readByIndex, type Shop } from './storedRows'

type Source = Pick<WriteTransaction, 'getAllByIndex'>

/**
 * The records of one kind that the signed-in shop has, without deleted ones; also from within a transaction. Those of
 * the whole business are there whichever branch made them.
 */
export async function readShopRows<K extends Kind>(
  kind: K,
  scope: Shop,
  source: Source = { getAllByIndex },
): Promise<StoredOf<K>[]> {
  const lists = await Promise.all(
    namesOf(kind).map(name => source.getAllByIndex<StoredOf<K>>('tables', 'table', name)),
  )
  return lists.flat().filter(row => isOfShop(row, kind, scope))
}

/** The same for a screen that shows the rows of years: after the first time only those are read that have changed. */
export function keepShopRows<K extends Kind>(kind: K, until: AbortSignal): () => Promise<StoredOf<K>[]> {
  async function readAll(take: (rows: readonly TableRow[]) => void) {
    await Promise.all(namesOf(kind).map(name => getAllByIndex<TableRow>('tables', 'table', name).then(take)))
  }
  // Storage keeps rows without types.
  const read = keepRows([kind], readAll, row => row as StoredOf<K>, until)
  return async () => {
    const [rows, shop] = await Promise.all([read(), getCurrentUserContext()])
    return rows.filter(row => isOfShop(row, kind, shop))
  }
}

/** One such record, by whichever of its ids it is stored under by now. */
export async function findShopRow<K extends Kind>(
  kind: K,
  record: Identified,
  scope: Shop,
  source: Source,
): Promise<StoredOf<K> | null> {
  const ids = [
    ['table_server_id', serverIdOf(record)],
    ['table_local_id', record.local_id],
  ] as const
  const lists = await Promise.all(
    ids.flatMap(([index, id]) =>
      id ? namesOf(kind).map(name => source.getAllByIndex<StoredOf<K>>('tables', index, [name, id])) : [],
    ),
  )
  return lists.flat().find(row => isOfShop(row, kind, scope)) ?? null
}

const namesOf = (kind: Kind) => [kind, singularEntityName(kind)]

function isOfShop(row: { deleted_at?: unknown; branch_id?: unknown }, kind: Kind, scope: Shop): boolean {
  const branchId = KINDS[kind].everyBranch ? null : scope.branch_id
  // A person has one row here, whichever of his businesses sent it last.
  const businessId = kind === 'users' ? null : scope.business_id
  return !row.deleted_at && matchesScope(row, businessId, branchId)
}

/** The records of one kind with these ids, whether server or local ids; deleted and other shops' ones left out. */
export async function readShopRowsByIds<K extends Kind>(
  kind: K,
  ids: readonly unknown[],
  scope: Shop,
): Promise<StoredOf<K>[]> {
  const branch_id = KINDS[kind].everyBranch ? null : scope.branch_id
  const values = [...new Set(ids.flatMap(idValueForms))]
  const lists = await Promise.all(
    ['table_server_id', 'table_local_id'].map(index =>
      readByIndex<StoredOf<K>>(index, [kind, singularEntityName(kind)], values, { ...scope, branch_id }),
    ),
  )
  return lists.flat()
}

/** How pickers name a record, whether the server knows it yet or not. */
export function entityRefId(row: Partial<TableRow> | null | undefined): string {
  return row ? String(serverIdOf(row) || row.local_id?.trim() || '') : ''
}

export function matchesEntityRef(row: Partial<TableRow> | null | undefined, reference: unknown): boolean {
  const text = String(reference ?? '')
  if (!row || !text) return false
  return [entityRefId(row), row.id, row.server_id, row.local_id].some(id => String(id ?? '') === text)
}

/** A record, its local id, or its server id, each with the other id beside it where the caller knows both. */
export type EntityReference = Partial<TableRow> | string | number | null | undefined

/** The records of one kind that name this supplier, by either of his ids. */
export async function listRowsOfSupplier<Row extends TableRow>(
  kind: Kind,
  supplier: EntityReference,
  otherId?: string | number | null,
): Promise<Row[]> {
  const given =
    supplier && typeof supplier === 'object'
      ? [serverIdOf(supplier) || null, supplier.local_id]
      : [supplier, otherId]
  const ids = [...new Set(given.filter(Boolean).flatMap(idValueForms))]
  return readBySupplier<Row>(kind, name => ids.map(id => [name, id]))
}

/** The records of one kind that name any supplier: the few among the transactions of years. */
export function listRowsOfAllSuppliers<Row extends TableRow>(kind: Kind): Promise<Row[]> {
  // A list sorts behind every number and every text.
  return readBySupplier<Row>(kind, name => [IDBKeyRange.bound([name], [name, []])])
}

async function readBySupplier<Row extends TableRow>(
  kind: Kind,
  keysOf: (name: string) => (IDBValidKey | IDBKeyRange)[],
): Promise<Row[]> {
  const shop = await getCurrentUserContext()
  const lists = await Promise.all(
    ['table_supplier_id', 'table_supplier_local_id'].flatMap(index =>
      namesOf(kind)
        .flatMap(keysOf)
        .map(key => getAllByIndex<Row>('tables', index, key)),
    ),
  )
  const rows = new Map(lists.flat().map(row => [row.pk, row]))
  return [...rows.values()].filter(row => isOfShop(row, kind, shop))
}
