/*
 * Reads the vouchers and batches of one business together with their sums, and turns vouchers into
 * CSV text. Whether a voucher has expired is decided by the business's own day, which is read
 * first and handed to the queries. The SQL pieces for status and outstanding balance are shared,
 * so each query that uses them must pass that day as its second parameter.
 */
import {
  asOfDay,
  type GiftVoucher,
  type VoucherBatch,
  type VoucherFilter,
  type VoucherList,
  type VoucherSummary,
} from '../../common/vouchers/voucher'
import type { Queries } from '../database/database'
import { queryVouchers, readToday } from './store'

/** `effectiveStatus` on the day in $2. */
const STATUS = `case when status in ('active', 'unsold') and expiry_date < $2 then 'expired' else status end`

/**
 * A voucher is still good on its expiry date, and one without a date does not expire. If 300 is
 * left on a voucher that ran out yesterday, it adds nothing here. Without `coalesce` the sum would
 * be null when no voucher is active.
 */
const OUTSTANDING = `coalesce(sum(balance) filter (where ${STATUS} = 'active'), 0) as outstanding_balance`

/** Devices without a network filter and add up their copy by the same rules. */
export async function listVouchers(
  queries: Queries,
  businessId: number,
  { status, q, batch_id, limit, offset }: Required<VoucherFilter>,
): Promise<VoucherList> {
  const today = await readToday(queries, businessId)
  // The order is fixed by the numbers in the SQL: both queries take these five, and the list adds
  // its limit and offset as $6 and $7. The search is in lower case because codes and names are
  // lowered for the comparison.
  const params = [businessId, today, status, batch_id, q.trim().toLowerCase()]
  // A null batch admits all batches. A search for 12 or #12 finds serial number 12 but not 112 by
  // its number, while codes and names match on any part.
  const isAdmitted = `$3 in ('', ${STATUS}) and ($4::bigint is null or batch_id = $4)
    and (strpos(lower(code), $5) > 0 or strpos(lower(customer_name), $5) > 0 or $5 in (serial_no::text, '#' || serial_no))`
  // The filter sits inside the count, not in the `where` of the sums. So `total` counts the
  // matches on all pages, while the other sums cover the whole business whatever is searched for.
  const [vouchers, [sums]] = await Promise.all([
    queryVouchers(
      queries,
      `select * from gift_vouchers where business_id = $1 and ${isAdmitted} order by id desc limit $6 offset $7`,
      [...params, limit, offset],
    ),
    queries.query<VoucherSummary & { total: number }>(
      `select count(*) filter (where ${isAdmitted}) as total, ${OUTSTANDING},
              coalesce(sum(initial_value) filter (where status <> 'cancelled'), 0) as total_issued,
              count(*) filter (where status = 'unsold') as unsold_count,
              coalesce(sum(initial_value) filter (where status = 'unsold'), 0) as unsold_value
         from gift_vouchers where business_id = $1`,
      params,
    ),
  ])
  // An aggregate without `group by` gives one row even for a business without vouchers, so this is
  // not the empty case.
  if (!sums) throw new Error('The database gave no sums.')
  const { total, ...summary } = sums
  return { vouchers: vouchers.map(voucher => asOfDay(voucher, today)), total, summary }
}

export async function listBatches(queries: Queries, businessId: number): Promise<VoucherBatch[]> {
  // The lateral query counts for one batch at a time and gives a row of zeros for a batch without
  // vouchers. Cancelled ones are left out: 10 generated and 1 cancelled make a quantity of 9.
  // `count(printed_at)` skips those with no print time.
  return queries.query<VoucherBatch>(
    `select batch.id, name, face_value, batch.expiry_date, counted.*
       from gift_voucher_batches batch,
            lateral (select count(*) as quantity, count(printed_at) as printed_count,
                            count(*) filter (where status = 'unsold') as unsold_count,
                            count(*) filter (where status = 'redeemed') as redeemed_count, ${OUTSTANDING}
                       from gift_vouchers
                      where business_id = $1 and batch_id = batch.id and status <> 'cancelled') counted
      where business_id = $1 order by batch.id desc`,
    [businessId, await readToday(queries, businessId)],
  )
}

/** No free text, so no cell needs quotes or can be taken for a formula. The mark in front says UTF-8. */
export function toCsv(vouchers: GiftVoucher[]): string {
  // The cells must stay in the order of the header below. A null expiry date becomes an empty
  // cell, and 500 is written as 500.00.
  const rows = vouchers.map(({ serial_no, code, initial_value, expiry_date, discount_percent, status }) =>
    [serial_no, code, initial_value.toFixed(2), expiry_date, discount_percent, status].join(','),
  )
  return `\ufeff${['serial_no,code,value,expiry_date,discount_percent,status', ...rows].join('\r\n')}\r\n`
}
