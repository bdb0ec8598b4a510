import type { StoredSaleLine } from '../../../common/sale/records'
import type { TableRow } from '../../storage/database/schema'

/** What a transaction finds and writes again: its ids are as the indexes need them. */
type Row = Pick<TableRow, 'pk' | 'server_id' | 'business_id' | 'branch_id'>

export type SaleLineRow = StoredSaleLine & Row

/** A sale and its lines may lie under the table's name or the entity's. */
export const SALE_TABLES = ['sales', 'sale']
export const SALE_LINE_TABLES = ['sale_items', 'sale_item']
