import { setTimeout as sleep } from 'node:timers/promises'
import { LONGEST_ID } from '../../common/records/ids'
import {
  KINDS,
  type Kind,
  type KindRecords,
  type RecordBase,
  type ShopRecord,
} from '../../common/records/kinds'
import { oneOf, prepared, type Queries } from '../database/database'
import { pauses } from '../http/pauses'

/** A row of the table `records`. */
export interface RecordRow {
  business_id: number
  id: number
  branch_id: number | null
  local_id: string | null
  created_at: Date
  updated_at: Date
  deleted_at: Date | null
  data: Record<string, unknown>
}

const BASE_COLUMNS = 'business_id, id, branch_id, local_id, created_at, updated_at, deleted_at'
export const RECORD_COLUMNS = `${BASE_COLUMNS}, data`

/**
 * Each kind is a table of its own, which the database finds sooner than through `records`. The name goes into the text
 * of a statement, so it is never taken on trust.
 */
export function tableOf(kind: Kind): string {
  if (!Object.hasOwn(KINDS, kind)) throw new Error(`There is no kind of records "${kind}".`)
  return kind
}

/** The record as devices know it. */
export function toRecord<K extends Kind>(row: RecordRow): KindRecords[K] {
  const base: RecordBase = {
    id: row.id,
    business_id: row.business_id,
    branch_id: row.branch_id,
    local_id: row.local_id,
    created_at: row.created_at.toISOString(),
    updated_at: row.updated_at.toISOString(),
    deleted_at: row.deleted_at?.toISOString() ?? null,
  }
  // The write path takes only this kind's fields, so `data` holds them. Spread, they would take ten times as long.
  return Object.assign({}, row.data, base) as unknown as KindRecords[K]
}

/** Nobody else is heard while somebody goes through a list. So a business rests after one that is longer than any month's. */
const LONG_LIST = 10_000
const ROWS_A_MS = 50
/** One cashier goes through a list a hundred times, and all tills of his shop wait for it. */
const MOST_REST_MS = 3000
const restsUntil = new Map<number, number>()
function restAfter(rows: readonly Pick<RecordRow, 'business_id'>[]): void {
  const [{ business_id } = {}] = rows
  if (!business_id || rows.length <= LONG_LIST) return
  const now = Date.now()
  const since = Math.max(now, restsUntil.get(business_id) ?? 0)
  restsUntil.set(business_id, Math.min(since + rows.length / ROWS_A_MS, now + MOST_REST_MS))
}

/** Before a transaction, never within one: others would wait for its locks and its connection. */
export async function rested(businessId: number): Promise<void> {
  const restMs = (restsUntil.get(businessId) ?? 0) - Date.now()
  if (restMs > 0) return sleep(restMs)
  restsUntil.delete(businessId)
}

/** For as many as a shop may have: others are heard in between. */
export async function toRecords<K extends Kind>(rows: readonly RecordRow[]): Promise<KindRecords[K][]> {
  const records: KindRecords[K][] = []
  const pause = pauses()
  for (const row of rows) {
    records.push(toRecord<K>(row))
    await pause()
  }
  restAfter(rows)
  return records
}

const isoTime = (column: string) => `to_char(${column} at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"')`

/**
 * The same record as JSON text, for an SQL select. Whoever passes on many records lets the database write them: that
 * costs this process a tenth of reading and writing them itself.
 */
export const RECORD_JSON = `(data || jsonb_build_object(
  'id', id, 'business_id', business_id, 'branch_id', branch_id, 'local_id', local_id,
  'created_at', ${isoTime('created_at')}, 'updated_at', ${isoTime('updated_at')}, 'deleted_at', ${isoTime('deleted_at')}
))::text`

/** One record, deleted ones included. */
export async function findRecord<K extends Kind>(
  queries: Queries,
  kind: K,
  businessId: number,
  id: number,
): Promise<KindRecords[K] | undefined> {
  const [row] = await queries.query<RecordRow>(
    `select * from ${tableOf(kind)} where business_id = $1 and id = $2`,
    [businessId, id],
  )
  return row && toRecord(row)
}

/** Those that are there, deleted ones included. */
export async function findRecords<K extends Kind>(
  queries: Queries,
  kind: K,
  businessId: number,
  ids: number[],
): Promise<KindRecords[K][]> {
  if (ids.length === 0) return []
  const rows = await queries.query<RecordRow>(
    prepared(
      `select ${RECORD_COLUMNS} from ${tableOf(kind)} where business_id = $1 and id ${oneOf('$2', 'bigint')}`,
    ),
    [businessId, ids],
  )
  return toRecords<K>(rows)
}

const LONG = 6000
const SAY_SUMS = `key in ('payment_method', 'payments', 'partial_payments', 'gift_voucher_sales', 'original_bill_data', 'earlier_sums')`
/**
 * A record's `data` for those who add up thousands of them, and change none: of a long one only the beginning of each text that
 * says nothing of its money. Somebody may have written pages on each bill of a drawer. Most are known to be short by how they
 * are stored.
 */
export const DATA_OF_SUMS = `case
  when pg_column_size(data) < ${LONG} and (pg_column_compression(data) is null or octet_length(data::text) < ${LONG}) then data
  else (select jsonb_object_agg(key, case when jsonb_typeof(value) <> 'string' or ${SAY_SUMS} then value
                                          when length(value #>> '{}') <= ${LONGEST_ID} then value
                                          else to_jsonb(left(value #>> '{}', ${LONGEST_ID}) || '…') end)
          from jsonb_each(data) where ${SAY_SUMS} or jsonb_typeof(value) = 'string' or octet_length(value::text) < 1000)
  end`

/** Long lists that a transaction has read, each with the number of the last change in it. */
export type Known = Map<string, { rows: Map<number, ShopRecord>; lastNo: number }>

/**
 * All records of which this is true, deleted or not. Each of many changes asks for them, so that a transaction reads again only
 * what it has changed since: a record that ceases to belong to them must be forgotten.
 */
export async function readKnown(
  queries: Queries & { known?: Known },
  kind: Kind,
  condition: string,
  params: readonly unknown[],
  /** Of what is read in short, nothing may be written back. */
  data = 'data',
): Promise<ShopRecord[]> {
  const key = JSON.stringify([kind, condition, params, data])
  const known = queries.known?.get(key) ?? { rows: new Map(), lastNo: -1 }
  queries.known?.set(key, known)
  const rows = await queries.query<RecordRow & { change_no: number }>(
    `select ${BASE_COLUMNS}, ${data} as data, change_no from ${tableOf(kind)}
      where ${condition} ${known.lastNo < 0 ? '' : `and change_no > ${known.lastNo}`} order by id`,
    [...params],
  )
  const pause = pauses()
  let { lastNo } = known
  for (const row of rows) {
    known.rows.set(row.id, toRecord<'sales'>(row))
    lastNo = Math.max(lastNo, row.change_no)
    await pause()
  }
  // Only now, or who asks meanwhile would hear of a part.
  known.lastNo = lastNo
  const all = [...known.rows.values()]
  restAfter(all)
  return all
}

/** The undeleted records of a business, oldest first, whose fields equal those of `match`. For kinds of few records. */
export async function listRecords<K extends Kind>(
  queries: Queries,
  kind: K,
  businessId: number,
  match: Partial<KindRecords[K]> = {},
): Promise<KindRecords[K][]> {
  const rows = await queries.query<RecordRow>(
    `select * from records
      where kind = $1 and business_id = $2 and deleted_at is null and data @> $3
      order by id`,
    [kind, businessId, JSON.stringify(match)],
  )
  return toRecords<K>(rows)
}

/** A longer one is no amount, and would leave the sum that it is part of unreadable. */
const NUMBER = String.raw`'^-?\d{1,16}(\.\d{1,100})?$'`

/** SQL for a text of `data` as a number. What is none counts 0. */
export const numberIn = (text: string) => `case when ${text} ~ ${NUMBER} then (${text})::numeric else 0 end`
