import { isCustomerIncome } from '../../../common/ledger/customerIncome'
import type { ShopRecord } from '../../../common/records/kinds'
import { readStoredList } from '../../../common/text/storedJson'
import { findRecord } from '../read'
import { without } from '../without'
import type { NewRow, RecordWriter } from '../write'
import type { Effects, Fields } from './effects'
import { findAlike } from './find'
import { correctBooked, expenseOf } from './paidAtClose'

/**
 * Two devices that close one register without hearing of each other both book its takings. Only the close that stands
 * counts. The rows of the other one are stored as deleted, so that its device takes them back like any deleted row.
 */
export function bookingClosesOnce(transactions: Effects): Effects {
  return {
    ...transactions,
    async create(records, sent) {
      const rows = sent.map(row => (isPaidByCustomer(row) ? byHand(row) : row))
      const store = (some: NewRow[]) => transactions.create?.(records, some) ?? records.createAll(some)
      if (!rows.some(row => row.closed_stretch)) return store(rows)
      const created: ShopRecord[] = []
      // A close books thousands of entries, and what is known of one holds for all.
      const closes = new Map<string, boolean>()
      for (const row of rows) {
        const { branch_id, closed_stretch, register_closed_at, register_number } = row
        const close = JSON.stringify([branch_id, closed_stretch, register_closed_at, register_number])
        const isSecond = closes.get(close) ?? (await isOfSecondClose(records, row))
        closes.set(close, isSecond)
        created.push(...(await (isSecond ? storeVoid(records, row) : store([row]))))
      }
      await correctBooked(records, created)
      return created
    },
    /** An older row names its expense in its notes only, which people edit. */
    change(records, row, sent, personId) {
      const isNoted = sent.notes !== undefined && row.closed_stretch && row.posting_key === undefined
      const id = expenseOf(row)
      const changes = without(sent, OF_CLOSE)
      const kept = isNoted ? { ...changes, posting_key: id ? `exp:${id}` : '' } : changes
      return transactions.change ? transactions.change(records, row, kept, personId) : kept
    },
  }
}

/**
 * By these an entry follows what becomes of its drawer and its expense. A close writes them with the entry: neither what
 * somebody has entered by hand nor what a customer has paid ever gets them.
 */
const OF_CLOSE = new Set(['closed_stretch', 'register_closed_at', 'posting_key'])

const isPaidByCustomer = (row: object) => isCustomerIncome(row)
const byHand = (row: NewRow): NewRow => {
  const { kind, business_id } = row
  return { ...without(row, OF_CLOSE), kind, business_id }
}

async function isOfSecondClose(records: RecordWriter, row: NewRow): Promise<boolean> {
  const { business_id, branch_id = null, closed_stretch, register_closed_at, register_number } = row
  if (!closed_stretch) return false
  const [register] = await findAlike(
    records,
    'cash_registers',
    { business_id, branch_id },
    { register_number },
  )
  if (readStoredList<Fields>(register?.other_closes).some(close => close.closed_at === register_closed_at))
    return true
  if (register?.closed_at && register.closed_at === register_closed_at) return false
  // The register itself may be missing, or have come whole from both devices.
  const booked = await records.query(
    `select from transactions
      where business_id = $1 and data->>'closed_stretch' = $2 and data->>'register_closed_at' <> $3
        and deleted_at is null limit 1`,
    [business_id, String(closed_stretch), String(register_closed_at)],
  )
  return booked.length > 0
}

async function storeVoid(records: RecordWriter, row: NewRow): Promise<ShopRecord[]> {
  // Its device has moved the balances of these accounts, and hears the true ones again.
  for (const id of [row.from_account_id, row.to_account_id].map(Number).filter(Number.isSafeInteger)) {
    const account = await findRecord(records, 'accounts', row.business_id, id)
    if (account) await records.updateAll('accounts', [{ record: account, changes: {} }])
  }
  const changes = { deleted_at: records.time.toISOString() }
  const stored = await records.createAll([row])
  return records.updateAll(
    'transactions',
    stored.map(record => ({ record, changes })),
  )
}
