/*
 * Holds the SQL for vouchers and for the movements that make up their history. Whole voucher rows
 * are read through one function, which turns them into plain JSON values. Writing goes through the
 * record writer, whose single time stamps what one operation generates or changes. Storing
 * vouchers and adding movements are separate steps, so a caller that changes a balance has to do
 * both, with the new balance already in the voucher.
 */
import { randomInt } from 'node:crypto'
import { formatBusinessDateYmd } from '../../common/time/time'
import type { GiftVoucher, VoucherHistoryEntry } from '../../common/vouchers/voucher'
import type { Queries } from '../database/database'
import { pauses } from '../http/pauses'
import { listRecords } from '../records/read'
import type { RecordWriter } from '../records/write'

/** Nothing that a reader could take for another character. */
const CHARACTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

/** 60 random bits. */
function newCode(): string {
  // 32 characters give 5 bits each, and three groups of four make the 60. `randomInt` leaves out
  // its upper bound, so the index stays inside the string.
  const group = () => Array.from({ length: 4 }, () => CHARACTERS[randomInt(CHARACTERS.length)]).join('')
  return `GV-${group()}-${group()}-${group()}`
}

/** Runs a statement that gives whole rows of `gift_vouchers`. */
export async function queryVouchers(
  queries: Queries,
  sql: string,
  params: unknown[],
): Promise<GiftVoucher[]> {
  const vouchers: GiftVoucher[] = []
  const pause = pauses()
  for (const row of await queries.query(sql, params)) {
    // Times come as dates and leave as text.
    vouchers.push(JSON.parse(JSON.stringify(row)))
    await pause()
  }
  return vouchers
}

/**
 * The codes must come without dashes: a stored GV-ABCD-EFGH-JKLM is compared as GVABCDEFGHJKLM.
 * Codes that are not found are simply missing from the result, which has no fixed order.
 */
export const findVouchersByCode = (queries: Queries, businessId: number, compactCodes: string[]) =>
  queryVouchers(
    queries,
    `select * from gift_vouchers where business_id = $1 and replace(code, '-', '') = any($2)`,
    [businessId, compactCodes],
  )

export async function readZone(queries: Queries, businessId: number): Promise<string | null> {
  const [business] = await listRecords(queries, 'businesses', businessId)
  return business?.timezone ?? null
}

/**
 * The day in the business's time zone, which near midnight can differ from the server's.
 */
export const readToday = async (queries: Queries, businessId: number) =>
  formatBusinessDateYmd(new Date(), await readZone(queries, businessId))

interface NewVouchers {
  value: number
  expiry_date: string | null
  discount_percent: number | null
  note: string | null
  customer_name?: string | null
  batch_id?: number
  request_id?: string
}

/** What this very request has generated before, when its answer was lost. */
export const findGenerated = (records: RecordWriter, businessId: number, requestId?: string) =>
  queryVouchers(
    records,
    'select * from gift_vouchers where business_id = $1 and request_id = $2 order by serial_no',
    [businessId, requestId],
  )

/**
 * Inserts new rows at each call, so a request that may be repeated has to be looked up with
 * `findGenerated` first.
 */
export async function generateVouchers(
  records: RecordWriter,
  businessId: number,
  quantity: number,
  { value, expiry_date, discount_percent, note, customer_name, batch_id, request_id }: NewVouchers,
): Promise<GiftVoucher[]> {
  const codes = Array.from({ length: quantity }, newCode)
  // The maximum is null for a business without vouchers, and 0 then stands in for it. `ordinality`
  // counts from 1, so the first voucher gets number 1, and three more after 40 get 41, 42 and 43.
  const [last] = await records.query<{ serial_no: number | null }>(
    'select max(serial_no) as serial_no from gift_vouchers where business_id = $1',
    [businessId],
  )
  const vouchers = await queryVouchers(
    records,
    `insert into gift_vouchers (business_id, serial_no, code, batch_id, initial_value, expiry_date, discount_percent,
                                customer_name, note, issued_at, updated_at, request_id)
     select $1, $11::bigint + place, code,
            $3, $4, $5, $6, $7, $8, $9, $9, $10
       from unnest($2::text[]) with ordinality as new (code, place) order by place
     returning *`,
    [
      businessId,
      codes,
      batch_id,
      value,
      expiry_date,
      discount_percent ?? 0,
      customer_name,
      note,
      records.time,
      request_id,
      last?.serial_no ?? 0,
    ],
  )
  // SQL promises no order for the rows of `returning`.
  return vouchers.sort((a, b) => a.serial_no - b.serial_no)
}

/** Stores what sales, spends, adjustments and a cancellation change. */
export async function storeVouchers(records: RecordWriter, vouchers: GiftVoucher[]): Promise<void> {
  const json = JSON.stringify(vouchers)
  // Each keeps the bills that it has paid, and somebody may pay thousands with one.
  records.countRewritten([{ bytes: json.length }])
  // Overwrites the listed columns and nothing else, so a changed code or note is not stored. The
  // vouchers must be complete, because a missing key is read as null and would empty its column.
  // The new `updated_at` is what brings them into the next snapshot.
  await records.query(
    `update gift_vouchers stored
        set (balance, movement_sum, booked_sales, status, expiry_date, discount_percent, sold_at, sold_amount,
             sold_sale_id, updated_at)
          = (new.balance, new.movement_sum, new.booked_sales, new.status, new.expiry_date, new.discount_percent,
             new.sold_at, new.sold_amount, new.sold_sale_id, $2)
       from jsonb_populate_recordset(null::gift_vouchers, $1) new
      where stored.business_id = new.business_id and stored.id = new.id`,
    [json, records.time],
  )
}

export interface Movement extends Partial<Pick<VoucherHistoryEntry, 'bill_number' | 'note'>> {
  /** As it is after the movement. */
  voucher: Pick<GiftVoucher, 'business_id' | 'id' | 'balance'>
  type: VoucherHistoryEntry['type']
  /**
   * May be 0 for an entry that just carries a note.
   */
  amount: number
  created_at: string
  created_by?: number
  request_id?: string
  sale_id?: number
}

export async function addMovements(records: RecordWriter, movements: Movement[]): Promise<void> {
  // Flattens the voucher into the columns of the table, and its balance becomes `balance_after`.
  const rows = movements.map(({ voucher: { business_id, id, balance }, ...movement }) => ({
    ...movement,
    business_id,
    voucher_id: id,
    balance_after: balance,
  }))
  // The same list names the columns of the insert and of the select, so the two cannot drift
  // apart. Optional fields that a movement lacks are stored as null.
  const columns =
    'business_id, voucher_id, type, amount, balance_after, bill_number, note, request_id, created_by, created_at, sale_id'
  await records.query(
    `insert into gift_voucher_movements (${columns})
     select ${columns} from jsonb_populate_recordset(null::gift_voucher_movements, $1)`,
    [JSON.stringify(rows)],
  )
}
