import { isServerId } from '../../../common/records/ids'
import { makePk, type TableRow } from './schema'

/** A record as screens get it: without the fields that only storage needs. */
export function stripStoreFields<Row extends object>(row: Row): Partial<Row> {
  const { pk, _local_updated_at, entity, table, ...fields } = row as Partial<TableRow> // any record may have them
  return fields as Partial<Row>
}

/** The number that the server gave a record; 0 while it does not know it. */
export function serverIdOf(row: { server_id?: unknown; id?: unknown }): number {
  return Number([row.server_id, row.id].find(isServerId) ?? 0)
}

const KEY_NAMES: Partial<Record<string, string>> = {
  products: 'product',
  stock_movements: 'stock_movement',
  held_bills: 'held_bill',
  cash_registers: 'cash_register',
  pos_v3_payment_methods: 'payment_method',
}

/** With it the keys of all records of a table begin. */
export const keyNameOf = (table: string): string => KEY_NAMES[table] ?? table

/** Where the one record of a table lies, under its server id or, until the server knows it, under its local id. */
export function recordKey(table: string, serverId: number | null, localId?: string | null): string {
  return makePk(keyNameOf(table), serverId, localId)
}

/** Products and stock movements have stores of their own. */
export function storeOfTable(table: string): 'products' | 'stock_movements' | 'tables' {
  return table === 'products' || table === 'stock_movements' ? table : 'tables'
}
