import { createHash } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import { formatRupees, readCents } from '../../../common/money'
import { takesStickers } from '../../../common/products/stickers'
import type { Kind, ShopRecord } from '../../../common/records/kinds'
import { firstOf, type Queries } from '../../database/database'
import type { Fields } from '../../records/effects/effects'
import type { RecordWriter } from '../../records/write'
import type { Change } from './changes'

/** What was changed on one record lately. */
export interface History {
  /** Which device changed a field last, and when that arrived here. */
  edits: Record<string, { at: string; by: string | null }>
  /** The changes themselves, each by its key. */
  applied: string[]
}

/** Their fields belong together or follow rules of their own, so that the last one to arrive always counts. */
const WITHOUT_CONFLICTS: readonly Kind[] = [
  'sales',
  'sale_items',
  'refunds',
  'refund_items',
  'exchange_tokens',
  'held_bills',
  'cash_registers',
  'stock_movements',
  'transactions',
  'timecards',
  'employee_loans',
  'employee_dayoffs',
]

const STICKERS = [
  'barcode_sticker_status',
  'barcode_sticker_count',
  'barcode_sticker_batch',
  'barcode_last_print_count',
]

/**
 * Two changes with one key were made at the same moment and say the same. It is made of what was sent: what the server
 * makes of it is another time, or another hash of a PIN, when the change comes again. Who sends it is no part of it: a
 * backup may be restored on any device.
 */
export function keyOf({ sent, action }: Change): string {
  const text = JSON.stringify([sent.client_timestamp ?? sent.timestamp, action, sent.data])
  return createHash('sha256').update(text).digest('base64').slice(0, 20)
}

export async function readHistory(records: RecordWriter, record: ShopRecord): Promise<History> {
  const histories = await readHistories(records, record.business_id, [record.id])
  return histories.get(record.id) ?? { edits: {}, applied: [] }
}

export async function readHistories(
  queries: Queries,
  businessId: number,
  ids: number[],
): Promise<Map<number, History>> {
  const rows = await queries.query<History & { id: number }>(
    'select id, edits, applied from field_edits where business_id = $1 and id = any($2)',
    [businessId, ids],
  )
  return new Map(rows.map(row => [row.id, row]))
}

interface Remembered {
  key: string
  names: string[]
  by: string | null
}

export const rememberChange = (records: RecordWriter, { business_id, id }: ShopRecord, change: Remembered) =>
  rememberChanges(records, business_id, [{ id, ...change }])

/** Each record may be named once. */
export async function rememberChanges(
  records: RecordWriter,
  businessId: number,
  changes: (Remembered & { id: number })[],
): Promise<void> {
  // Not the time of the transaction, which runs ahead of the clock for as long as the clock itself once did: every
  // later change by another device would seem to be older.
  const at = new Date().toISOString()
  const rows = changes.map(({ id, key, names, by }) => {
    return { id, key, edits: Object.fromEntries(names.map(name => [name, { at, by }])) }
  })
  const written = await records.query<{ bytes: number }>(
    `insert into field_edits (business_id, id, edits, applied)
     select $1, id, edits, array[key] from json_to_recordset($2) as change (id bigint, key text, edits jsonb)
     on conflict (business_id, id) do update set
       edits = field_edits.edits || excluded.edits,
       applied = ${firstOf('excluded.applied || field_edits.applied', 50)}
     returning pg_column_size(edits) as bytes`,
    [businessId, JSON.stringify(rows)],
  )
  records.countRewritten(written)
}

/** Whether another device has changed a field since staff made this change. */
function newerEdits({ edits }: History, { madeAt }: Change, by: string | null) {
  const now = new Date().toISOString()
  return (name: string) => {
    const edit = edits[name]
    // Of a time to come nobody knows when it was: the server's clock ran ahead.
    return madeAt !== null && edit !== undefined && edit.by !== by && edit.at > madeAt && edit.at <= now
  }
}

/** The fields that another device has changed here after staff made this change, each to something else. */
export function conflictingFields(
  history: History,
  record: ShopRecord,
  change: Change,
  by: string | null,
): string[] {
  const { fields, kind } = change
  if (WITHOUT_CONFLICTS.includes(kind)) return []
  const isNewer = newerEdits(history, change, by)
  // A device can print what another one ordered before the order is here. Only a later print has printed the same.
  const ofPrint = kind === 'products' && takesStickers(fields) ? STICKERS : []
  return Object.keys(fields).filter(name =>
    ofPrint.includes(name)
      ? isNewer('barcode_last_print_count')
      : isNewer(name) && !isDeepStrictEqual(record[name], fields[name]),
  )
}

/** In the ledger the last sum to arrive counts. Whoever corrected an older one hears what he has replaced. */
export function replacedSum(history: History, record: ShopRecord, change: Change, by: string | null) {
  const { kind, fields } = change
  if (kind !== 'transactions' || !('amount' in fields)) return undefined
  if (readCents(record.amount) === readCents(fields.amount)) return undefined
  if (!newerEdits(history, change, by)('amount')) return undefined
  return `Another device had changed an entry of the ledger to ${formatRupees(record.amount)} meanwhile. Yours, ${formatRupees(fields.amount)}, stands now: please check it under Accounts.`
}

export const pick = (source: Fields, names: string[]): Fields =>
  Object.fromEntries(names.map(name => [name, source[name] ?? null]))
