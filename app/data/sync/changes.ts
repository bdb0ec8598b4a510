import { isServerId } from '../../../common/ids'
import { syncTimestampToIdbUpdatedAt } from '../../../common/time'
import { getTableRowsByCompoundIndex } from '../../storage/rows'
import type { TableRow } from '../../storage/schema'

const isBlank = (value: unknown) => String(value ?? '').trim() === ''

/** Another till relayed the record before the server gave it an id. */
export function isProvisionalId(id: unknown, data?: Record<string, unknown> | null): boolean {
  return data?._p2p_provisional === true || (!isBlank(id) && !isServerId(id))
}

/** The first time that is there, as it is stored; now when none is. */
export function firstIsoTimestamp(...times: unknown[]): string {
  return syncTimestampToIdbUpdatedAt(times.find(time => !isBlank(time)))
}

const STICKER_FIELDS = [
  'barcode_sticker_status',
  'barcode_sticker_count',
  'barcode_sticker_batch',
  'barcode_last_print_count',
]

/** Another till printed or ordered stickers: its word counts although the product itself is not newer. */
export function isRelayStickerChange(change: { relay_id?: unknown }, data: Record<string, unknown>): boolean {
  return !isBlank(change.relay_id) && STICKER_FIELDS.some(field => field in data)
}

const SALE_TABLES = ['sales', 'sale']

/** Of every branch, deleted ones too. Numbers are not unique: the caller decides which sale is meant. */
export function findSaleRowsByNumber(saleNumber: unknown): Promise<TableRow[]> {
  return findSaleRows('table_sale_number', saleNumber)
}

export function findSaleRowsByLocalId(localId: unknown): Promise<TableRow[]> {
  return findSaleRows('table_local_id', localId)
}

async function findSaleRows(index: string, value: unknown): Promise<TableRow[]> {
  return isBlank(value) ? [] : getTableRowsByCompoundIndex(SALE_TABLES, index, value)
}
