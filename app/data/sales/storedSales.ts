import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import type { RowOf } from '../../storage/database/schema'

export type SaleRow = RowOf<StoredSale>
export type SaleLineRow = RowOf<StoredSaleLine>

/** A sale and its lines may lie under the table's name or the entity's. */
export const SALE_TABLES = ['sales', 'sale']
export const SALE_LINE_TABLES = ['sale_items', 'sale_item']
