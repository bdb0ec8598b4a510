import { KINDS, type Kind, kindNamed } from '../../../common/records/kinds'
import { singularEntityName } from '../../../common/records/tableNames'
import {
  BATCH_HISTORY,
  GIFT_VOUCHERS,
  PENDING_SALES,
  type StoreName,
  type TableRow,
} from '../database/schema'

/** What can be followed: the records of the shop, its vouchers, and the lists that only this device has. */
export type StoredKind =
  Kind | 'outbox' | 'stock_layers' | typeof PENDING_SALES | typeof GIFT_VOUCHERS | typeof BATCH_HISTORY

/** For each kind that a commit touched, the keys (`pk`) that it wrote or deleted; "all" where they are not listed. */
export type StoredChanges<Of extends StoredKind = StoredKind> = { [Name in Of]?: string[] | 'all' }

/** Beyond this, reading a kind anew is cheaper than handing its keys to every window and reading each. */
const MOST_KEYS = 2_000

// The table holds every kind and nothing else.
const SHOP_KINDS = Object.keys(KINDS) as Kind[]
const TABLE_KINDS: StoredKind[] = [...SHOP_KINDS, PENDING_SALES, GIFT_VOUCHERS, BATCH_HISTORY]
const OTHER_NAMES = new Map<string, StoredKind>([
  ...TABLE_KINDS.flatMap(kind => [[kind, kind] as const, [singularEntityName(kind), kind] as const]),
  ['payment_method', 'pos_v3_payment_methods'],
])

const kindCalled = (name: string): StoredKind | undefined =>
  name === 'stock_layers' ? name : (OTHER_NAMES.get(name) ?? kindNamed(name))
const kindOfKey = (key: string) => kindCalled(key.split(':', 1)[0] ?? '')

function addKey(changes: StoredChanges, kind: StoredKind | undefined, key: unknown): void {
  if (!kind) return
  const keys = changes[kind] ?? []
  if (keys === 'all') return
  keys.push(String(key))
  changes[kind] = keys.length > MOST_KEYS ? 'all' : keys
}

export function noteWritten(changes: StoredChanges, store: StoreName, row: Partial<TableRow>): void {
  if (store === 'outbox') noteCleared(changes, store)
  else if (store !== 'tables') addKey(changes, kindCalled(store), row.pk)
  else addKey(changes, kindCalled(row.table || row.entity || '') ?? kindOfKey(String(row.pk)), row.pk)
}

export function noteDeleted(changes: StoredChanges, store: StoreName, key: IDBValidKey | IDBKeyRange): void {
  const kind = typeof key === 'string' && (store === 'tables' ? kindOfKey(key) : kindCalled(store))
  // A key that does not tell its kind may have been of any.
  if (kind) addKey(changes, kind, key)
  else noteCleared(changes, store)
}

export function noteCleared(changes: StoredChanges, store: StoreName): void {
  const kinds = store === 'tables' ? TABLE_KINDS : [store === 'outbox' ? store : kindCalled(store)]
  for (const kind of kinds) if (kind) changes[kind] = 'all'
}

export function changesOfRows(store: StoreName, rows: readonly object[]): StoredChanges {
  const changes: StoredChanges = {}
  for (const row of rows) noteWritten(changes, store, row)
  return changes
}

export const EVERYTHING: StoredChanges = Object.fromEntries(
  [...TABLE_KINDS, 'outbox', 'stock_layers'].map(kind => [kind, 'all']),
)
