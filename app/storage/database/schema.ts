import type { ClockReading } from '../../foundation/deviceClock'

/** The stores of the offline database. Every record that a device keeps of its business lies in one of them. */
export const OFFLINE_STORES = Object.freeze({
  meta: 'meta',
  outbox: 'outbox',
  tables: 'tables',
  products: 'products',
  categories: 'categories',
  suppliers: 'suppliers',
  sales: 'sales',
  inventory: 'inventory',
  stock_movements: 'stock_movements',
  stock_layers: 'stock_layers',
})

export type StoreName = keyof typeof OFFLINE_STORES

export const OFFLINE_DB_VERSION = 19

/** Asked for before a deletion, which unlike an upgrade takes every window's data. */
export const VERSION_OF_DELETION = Number.MAX_SAFE_INTEGER

/** Bills that customers have paid and that are no sales yet. Only this device has them. */
export const PENDING_SALES = 'pending_sale_commits'

/** The copy of the business's gift vouchers. They come by a road of their own, never through the stream. */
export const GIFT_VOUCHERS = 'gift_vouchers'

/** What each batch of labels printed. Only the device that printed it has that. */
export const BATCH_HISTORY = 'barcode_batch_history'

/** Entries of `meta`: the goods that an import has booked on this device. */
export const IMPORT_MARKS = 'product-import-operation:'

/** What every record of `tables`, `products`, `stock_movements` and `stock_layers` carries beside its own fields. */
export interface TableRow {
  /** Made by `makePk`. */
  pk: string
  /** The kind as the server names its table, mostly plural. */
  table?: string
  /** The kind as the outbox and the change stream name it, mostly singular. */
  entity?: string
  /** Null while the server does not know the record. */
  server_id?: number | null
  id?: number | string | null
  local_id?: string | null
  /** Business and branch are numbers: as text the record would be missing from every branch index. */
  business_id?: number | null
  branch_id?: number | null
  created_at?: string | null
  updated_at?: string | null
  _local_updated_at?: string
  deleted_at?: string | null
  snapshot_epoch?: number | null
  /** Products only: when the stored stock was taken from the server. */
  _stock_snapshot_at?: string | null
  [field: string]: unknown
}

/** A record of one kind as a transaction finds it and writes it again: its ids are as the indexes need them. */
export type RowOf<Record> = Record & Pick<TableRow, 'pk' | 'server_id' | 'business_id' | 'branch_id'>

export interface MetaEntry {
  key: string
  value: unknown
  updated_at?: string
}

export type OutboxStatus = 'pending' | 'syncing' | 'applied' | 'error'
/** The server may not have such a change yet. */
export const UNSENT: readonly OutboxStatus[] = ['pending', 'syncing', 'error']

/** One local change that the server has not confirmed yet. `id` is also the order in which changes were made. */
export interface OutboxEntry {
  id: number
  entity: string
  action: 'create' | 'update' | 'delete'
  local_id?: string | null
  entity_id?: number | string | null
  data: Record<string, unknown>
  /** Where it was made, for a change whose data name no business: people belong to no single shop. */
  business_id?: number | null
  /** Somebody else may be signed in by the time that the change is sent. */
  made_by?: number
  /**
   * The person under whom the server did not take the change, and the business that he worked in: it waits for another
   * person, or for him there where it belongs.
   */
  refused_to?: number
  refused_in?: number | null
  status: OutboxStatus
  created_at: string
  updated_at: string
  timestamp?: string
  client_timestamp?: string
  /** When it was written: the clock may be set back before it is sent. */
  clock?: ClockReading
  reason?: string
  error?: string | null
  error_status?: number | null
  server_result?: Record<string, unknown>
  server_timestamp?: string
  push_unack_count?: number
  /** The created record has come back from the server, although the answer to its create has not. */
  is_on_server?: boolean
  /**
   * The server's record came while this change was on its way. Whether an edit is newer than its values, or a new record
   * in its figures, is unknown.
   */
  is_overtaken?: boolean
  /** The server has said no to this edit or deletion. It stays to be seen and retried, but its values stand no more. */
  is_refused?: boolean
  /** The server does something else with this edit than with a create that says the same: it stays beside the create. */
  is_apart?: boolean
  /** Of an edited transaction: how it stands in the server's balances until this edit arrives. */
  edited_from?: Record<string, unknown>
  last_sent_at?: string
  sync_started_at?: string
  bulk_edit_id?: string
  ledger_batch_id?: string
  _depends_on_local_id?: string
}

/**
 * The key of a stored record. Older records of one kind lie under the table's name ("sales:12") or the
 * entity's ("sale:12"), so whoever fetches a single record by key tries both.
 */
export function makePk(
  kind: string,
  serverId: number | string | null | undefined,
  localId?: unknown,
): string {
  return serverId == null ? `${kind}:local:${localId}` : `${kind}:${serverId}`
}

/** Each index makes every record of a first download slower: only those that somebody asks. */
interface StoreShape {
  keyPath: string
  autoIncrement?: boolean
  /** Indexes on one field, named after it. */
  fields: string[]
  /** Indexes on several fields. A record that misses one of them is not in the index. */
  compound?: Record<string, string[]>
}

const unused: StoreShape = { keyPath: 'pk', fields: ['server_id', 'updated_at'] }

const SHAPES: Record<StoreName, StoreShape> = {
  meta: { keyPath: 'key', fields: [] },
  outbox: {
    keyPath: 'id',
    autoIncrement: true,
    fields: ['status', 'entity', 'created_at'],
    compound: {
      status_created: ['status', 'created_at'],
      entity_action_local: ['entity', 'action', 'local_id'],
    },
  },
  tables: {
    keyPath: 'pk',
    // The last three hold only the bills and payments that name a customer.
    fields: ['table', 'entity', 'server_id', 'customer_id', 'customer_local_id', 'customer_phone'],
    compound: {
      table_branch: ['table', 'branch_id'],
      table_branch_created: ['table', 'branch_id', 'created_at'],
      table_branch_updated: ['table', 'branch_id', 'updated_at'],
      table_sale_number: ['table', 'sale_number'],
      table_sale_id: ['table', 'sale_id'],
      table_local_sale_id: ['table', 'local_sale_id'],
      table_server_id: ['table', 'server_id'],
      table_local_id: ['table', 'local_id'],
      table_token_id: ['table', 'token_id'],
      table_token_number: ['table', 'token_number'],
      table_employee_id: ['table', 'employee_id'],
      table_employee_local_id: ['table', 'employee_local_id'],
      // Only timecards have a work date.
      table_branch_work_date: ['table', 'branch_id', 'work_date'],
      table_branch_status_work_date: ['table', 'branch_id', 'status', 'work_date'],
      table_product_id: ['table', 'product_id'],
      table_supplier_id: ['table', 'supplier_id'],
      table_supplier_local_id: ['table', 'supplier_local_id'],
    },
  },
  products: {
    keyPath: 'pk',
    fields: ['server_id', 'updated_at', 'barcode', 'item_code', 'local_id', 'product_name'],
    compound: {
      business_branch: ['business_id', 'branch_id'],
      business_branch_pk: ['business_id', 'branch_id', 'pk'],
    },
  },
  stock_movements: {
    keyPath: 'pk',
    fields: [
      'server_id',
      'local_id',
      'updated_at',
      'branch_id',
      'product_id',
      'bill_id',
      'supplier_bill_local_id',
    ],
    compound: {
      // Only removals have a category: the index holds none of the many movements of sales.
      branch_remove_category: ['branch_id', 'stock_remove_category'],
      product_type: ['product_id', 'movement_type'],
    },
  },
  stock_layers: {
    keyPath: 'pk',
    fields: ['server_id', 'branch_id', 'product_id'],
  },
  categories: unused,
  suppliers: unused,
  sales: unused,
  inventory: unused,
}

/** Adds what is missing and keeps every record, so that a device of any earlier version ends with this schema. */
export function upgradeSchema(db: IDBDatabase, upgrade: IDBTransaction): void {
  for (const [name, shape] of Object.entries(SHAPES)) {
    const store = db.objectStoreNames.contains(name)
      ? upgrade.objectStore(name)
      : db.createObjectStore(name, { keyPath: shape.keyPath, autoIncrement: shape.autoIncrement })
    const indexes = [
      ...shape.fields.map(field => [field, field] as const),
      ...Object.entries(shape.compound ?? {}),
    ]
    for (const [index, keyPath] of indexes) {
      if (!store.indexNames.contains(index)) store.createIndex(index, keyPath)
    }
  }
  if (db.objectStoreNames.contains('sync_activity')) db.deleteObjectStore('sync_activity')
}

/** Says that the local data holds nothing which the one-time reset of this version would have to clear. */
export function freshMarker(version: string): MetaEntry {
  return { key: `fresh-update:${version}`, value: true }
}
