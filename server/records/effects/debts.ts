import {
  ACCOUNT_KINDS,
  type AccountEntry,
  type AccountKind,
  accountEntryOf,
  balanceOf,
  customerPhoneKey,
  unlinkedPhoneKey,
} from '../../../common/customers/balance'
import { readCents, toRupees } from '../../../common/money'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { pauses } from '../../http/pauses'
import { DATA_OF_SUMS, findRecords } from '../read'
import type { RecordWriter } from '../write'
import { withDayChange } from './dayChanges'
import { phoneHolders, unlinkedSales } from './debtors'
import type { Effects, Fields } from './effects'
import { keepFirstSum } from './firstSum'
import { bookOncePaid } from './oncePaid'

// A customer's `current_balance` is added up anew, as devices do it, whenever something changes what he owes: so the
// order in which bills, payments and he himself arrive does not matter.

/** Without what may be large. */
const FIGURES = `(${DATA_OF_SUMS}) - 'pictures' - 'original_bill_data'`

const dueCents = (kind: AccountKind, row: Fields) => accountEntryOf(kind, row)?.dueCents ?? 0

/** The effects of bills, payments or transactions, and after them the debts of whom they name. */
export function withDebts(kind: AccountKind, effects: Effects = {}): Effects {
  const settleNamed = (records: RecordWriter, rows: ShopRecord[]) =>
    settleCustomersOf(
      records,
      rows.filter(row => dueCents(kind, row) !== 0),
    )
  return {
    ...effects,
    async create(records, rows) {
      const created = await (effects.create?.(records, rows) ?? records.createAll(rows))
      await settleNamed(records, created)
      return created
    },
    async afterChange(records, before, after) {
      await effects.afterChange?.(records, before, after)
      await settleNamed(records, [before, after])
    },
  }
}

export const customers: Effects = {
  async create(records, rows) {
    const created = await records.createAll(
      rows.map(row => ({ ...row, current_balance: toRupees(readCents(row.opening_balance)) })),
    )
    // Bills that name them by a local id come when they are linked.
    await settleUnlinked(records, created.map(customerPhoneKey))
    return created
  },
  async change(records, customer, { current_balance, ...changes }, personId) {
    const keys = [customer, { ...customer, ...changes }].map(customerPhoneKey)
    if (keys[0] !== keys[1] || changes.deleted_at) await linkSales(records, keys)
    const { opening_balance = customer.opening_balance } = changes
    const opened = { ...customer, amount: customer.opening_balance }
    const kept = await keepFirstSum(records, opened, { amount: opening_balance }, personId)
    return { ...changes, ...kept, ...changedAccountOf(records, customer, changes, personId) }
  },
  async afterChange(records, before, after) {
    const keys = [before, after].map(customerPhoneKey)
    const isNumberMoved = keys[0] !== keys[1] || before.deleted_at !== after.deleted_at
    if (isNumberMoved) await settleUnlinked(records, keys)
    if (isNumberMoved || before.opening_balance !== after.opening_balance)
      records.postpone(settleCustomers, [after.id])
  },
}

/** By how much his opening balance was lowered, and who he was before: another name and number make him somebody else. */
function changedAccountOf(records: RecordWriter, customer: ShopRecord, changes: Fields, personId: number) {
  const after: Fields = { ...customer, ...changes }
  const less = readCents(customer.opening_balance) - readCents(after.opening_balance)
  const who = { customer_name: customer.customer_name, phone: customerPhoneKey(customer) }
  if (less === 0 && who.customer_name === after.customer_name && who.phone === customerPhoneKey(after))
    return {}
  const all = withDayChange(records, customer, customer.opening_changes, personId, who)
  const ofDay = all.pop()
  return {
    opening_changes: [...all, { ...ofDay, less: toRupees(readCents(ofDay?.less) + less) }],
  }
}

/** Before a number moves: the bills that only it ties to somebody stay his. */
async function linkSales(records: RecordWriter, keys: string[]): Promise<void> {
  const sales = await unlinkedSales(records, keys)
  const holders = await phoneHolders(records, sales)
  const updates = sales.flatMap(record => {
    const customer_id = holders.get(unlinkedPhoneKey(record))
    return customer_id ? [{ record, changes: { customer_id } }] : []
  })
  await records.updateAll('sales', updates)
}

/** Somebody has one of these numbers only now, or no longer. */
async function settleUnlinked(records: RecordWriter, keys: string[]): Promise<void> {
  const sales = await unlinkedSales(records, keys)
  await settleCustomersOf(records, sales)
  const owed = sales.filter(sale => dueCents('sales', sale) > 0)
  records.postpone(
    bookOncePaid,
    owed.map(({ id }) => id),
  )
}

async function settleCustomersOf(records: RecordWriter, rows: readonly ShopRecord[]): Promise<void> {
  const ids = rows.map(row => row.customer_id).filter(isServerId)
  const holders = await phoneHolders(records, rows)
  records.postpone(settleCustomers, [...ids.map(Number), ...holders.values()])
}

/** Works out what these customers owe from all their bills and payments. */
export async function settleCustomers(records: RecordWriter, ids: number[]): Promise<void> {
  if (ids.length === 0) return
  const [businessId = 0] = records.businessIds
  const found = await findRecords(records, 'customers', businessId, ids)
  const named = await records.query<{ kind: AccountKind; data: Fields }>(
    ACCOUNT_KINDS.map(
      kind => `select kind, ${FIGURES} as data from ${kind}
        where business_id = $1 and data->>'customer_id' = any($2) and deleted_at is null`,
    ).join(' union all '),
    [businessId, ids.map(String)],
  )
  const unlinked = await unlinkedSales(records, found.map(customerPhoneKey))
  const holders = await phoneHolders(records, unlinked)
  const entriesOf = new Map(found.map(({ id }): [unknown, AccountEntry[]] => [id, []]))
  const enter = (id: unknown, entry: AccountEntry | null) => entry && entriesOf.get(id)?.push(entry)
  const pause = pauses()
  for (const { kind, data } of named) {
    enter(Number(data.customer_id), accountEntryOf(kind, data))
    await pause()
  }
  for (const sale of unlinked) {
    enter(holders.get(unlinkedPhoneKey(sale)), accountEntryOf('sales', sale))
    await pause()
  }
  const updates = found.flatMap(record => {
    const current_balance = balanceOf(record.opening_balance, entriesOf.get(record.id) ?? []).currentBalance
    return current_balance === record.current_balance ? [] : [{ record, changes: { current_balance } }]
  })
  await records.updateAll('customers', updates)
}
