import { isCustomerIncome } from '../../../common/ledger/customerIncome'
import type { ShopRecord } from '../../../common/records/kinds'
import { readStoredList } from '../../../common/text/storedJson'
import { findMemberById } from '../../accounts/rights'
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
      const rows = sent.map(row => (isPaidByCustomer(row) || !row.closed_stretch ? byHand(row) : row))
      const store = (some: NewRow[]) => transactions.create?.(records, some) ?? records.createAll(some)
      const ofCloses = rows.filter(row => row.closed_stretch)
      const [first] = ofCloses
      if (!first) return store(rows)
      const { sent_by, created_by }: Fields = first
      const sender = await findMemberById(records, Number(sent_by ?? created_by), first.business_id)
      // Waiting or cancelled, it would move nothing, and its close would count as booked. Owners give back what they had cancelled.
      if (sender?.role !== 'owner') for (const row of ofCloses) row.status = 'Completed'
      const created: ShopRecord[] = []
      const isOfSecondClose = secondCloses(records)
      for (const row of rows)
        created.push(...(await ((await isOfSecondClose(row)) ? storeVoid(records, row) : store([row]))))
      await correctBooked(records, created)
      return created
    },
    /** An older row names its expense in its notes only, which people edit. */
    change(records, row, sent, personId) {
      const isNoted = sent.notes !== undefined && row.closed_stretch && row.posting_key === undefined
      const id = expenseOf(row)
      const { type, from_account_id = null, to_account_id = null }: Fields = row
      const isMoved = [sent.type, sent.from_account_id, sent.to_account_id].some(one => one !== undefined)
      const booked_as = row.booked_as ?? { type, from_account_id, to_account_id }
      const changes = { ...without(sent, OF_CLOSE), ...(!!row.closed_stretch && isMoved && { booked_as }) }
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

/** A close books thousands of entries: each drawer, and what is booked of its time, is asked for once. */
function secondCloses(records: RecordWriter): (row: NewRow) => Promise<boolean> {
  const registers = new Map<string, ShopRecord | null>()
  const booked = new Map<string, Set<unknown>>()

  async function registerOf({ business_id, branch_id = null, register_number }: NewRow) {
    const key = JSON.stringify([branch_id, register_number])
    const known = registers.get(key)
    if (known !== undefined) return known
    const place = { business_id, branch_id }
    const [register = null] = await findAlike(records, 'cash_registers', place, { register_number })
    registers.set(key, register)
    return register
  }

  /** The closes that stand in the ledger. */
  async function closesOf({ business_id, branch_id }: NewRow, stretch: string) {
    const known = booked.get(stretch)
    if (known) return known
    const rows = await records.query<{ closed_at: string }>(
      `select distinct data->>'register_closed_at' as closed_at from transactions
        where business_id = $1 and branch_id = $2 and data->>'closed_stretch' = $3
          and data->>'register_closed_at' is not null and deleted_at is null`,
      [business_id, branch_id, stretch],
    )
    const closes = new Set<unknown>(rows.map(({ closed_at }) => closed_at))
    booked.set(stretch, closes)
    return closes
  }

  return async row => {
    const { closed_stretch, register_closed_at } = row
    if (!closed_stretch) return false
    const { closed_at, other_closes }: Fields = (await registerOf(row)) ?? {}
    if (readStoredList<Fields>(other_closes).some(close => close.closed_at === register_closed_at))
      return true
    const stretch = String(closed_stretch)
    const closedAt = String(register_closed_at)
    const isThis = closed_at && closed_at === register_closed_at
    // The register itself may be missing, or have come whole from both devices.
    const closes = isThis ? booked.get(stretch) : await closesOf(row, stretch)
    if (closes && !isThis && [...closes].some(other => other !== closedAt)) return true
    closes?.add(closedAt)
    return false
  }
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
