/*
 * Fetches the ledger entries that closes of one drawer have booked, and nets entries into one
 * rupee sum for each posting key.
 */
import { readCents, toRupees } from '../../../common/money'
import type { ShopRecord } from '../../../common/records/kinds'
import { extractRegisterNumber } from '../../../common/register/registers'
import type { Queries } from '../../database/database'
import { type RecordRow, toRecord } from '../read'

/** What a close has booked of a drawer, as far as it is here. */
export async function readBooked(
  queries: Queries,
  drawer: ShopRecord,
): Promise<(ShopRecord & { created_no: number })[]> {
  // Deleted entries and those of other closes of this drawer come too, so callers must sort them
  // out. Case is ignored: "REG-a" finds "REG-A".
  const rows = await queries.query<RecordRow & { created_no: number }>(
    `select * from transactions
      where business_id = $1 and branch_id = $2
        and data->>'closed_stretch' is not null and lower(data->>'register_number') = lower($3)`,
    [drawer.business_id, drawer.branch_id, extractRegisterNumber(drawer)],
  )
  return rows.map(row => ({ ...toRecord<'transactions'>(row), created_no: row.created_no }))
}

/** As a close keeps them in `close_postings`. */
export function sumsByKey(entries: readonly ShopRecord[]): Record<string, number> {
  const sums: Record<string, number> = {}
  for (const { posting_key, type, amount } of entries) {
    const key = String(posting_key)
    // An expense counts against its key: 50 of another type and an expense of 20 leave 30.
    const cents = type === 'Expense' ? -readCents(amount) : readCents(amount)
    sums[key] = toRupees(readCents(sums[key]) + cents)
  }
  return sums
}
