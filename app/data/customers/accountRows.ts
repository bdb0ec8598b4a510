import {
  ACCOUNT_KINDS,
  type AccountEntry,
  type AccountKind,
  accountEntryOf,
  customerPhoneKey,
  unlinkedPhoneKey,
} from '../../../common/customers/balance'
import { isServerId } from '../../../common/records/ids'
import { kindNamed } from '../../../common/records/kinds'
import { matchesScope } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import { answer } from '../../storage/database/requests'
import type { TableRow } from '../../storage/database/schema'
import { getAllByIndex, getAllKeysByIndex, read } from '../../storage/reads/queries'
import { keepRows, readRowsByKeys } from '../records/keptRows'
import type { Shop } from '../records/storedRows'
import type { Customer } from './findCustomers'

/** A stored bill or payment, as little of it as a balance needs. */
export interface StoredEntry extends AccountEntry {
  kind: AccountKind
  /** The same for this device's copy and the server's. */
  identity: string
  isOnServer: boolean
  /**
   * The `current_balance` of the customer counts it: the server's own copy came together with that, while an answer
   * brings only the id. A payment that is made here moves it at once.
   */
  isInStoredBalance: boolean
  business_id: unknown
  branch_id: unknown
  /** Whom it names: 0 and empty where it does not. */
  customerId: number
  customerLocalId: string
  phoneKey: string
}

export function toEntry(row: TableRow): StoredEntry | null {
  const named = kindNamed(row.table ?? '')
  const kind = ACCOUNT_KINDS.find(one => one === named)
  const entry = kind && accountEntryOf(kind, row)
  if (!entry) return null
  const customerId = isServerId(row.customer_id) ? Number(row.customer_id) : 0
  const customerLocalId = String(row.customer_local_id || (!customerId && row.customer_id) || '')
  const phoneKey = entry.isBill ? unlinkedPhoneKey(row) : ''
  if (!customerId && !customerLocalId && !phoneKey) return null
  const id = serverIdOf(row)
  return {
    isBill: entry.isBill,
    dueCents: entry.dueCents,
    pendingCents: entry.pendingCents,
    kind,
    // Never by number or amount: two real bills can share both.
    identity: `${kind}:${row.local_id || id || row.pk}`,
    isOnServer: id > 0,
    isInStoredBalance: (id > 0 && row.deleted_at !== undefined) || !entry.isBill,
    business_id: row.business_id,
    branch_id: row.branch_id,
    customerId,
    customerLocalId,
    phoneKey,
  }
}

/** Those of the entries that count for this customer here, each once. */
export function countedFor<Entry extends StoredEntry>(
  customer: Customer,
  entries: Entry[],
  shop: Shop,
): Entry[] {
  // He buys in his own branch and may pay in any. One without a branch has an account in each.
  const branchId = customer.branch_id == null ? shop.branch_id : null
  const own = entries.filter(entry => matchesScope(entry, shop.business_id, branchId))
  if (own.every(entry => entry.isOnServer)) return own
  const kept = new Map<string, Entry>()
  for (const entry of own) if (!kept.get(entry.identity)?.isOnServer) kept.set(entry.identity, entry)
  return [...kept.values()]
}

/** Bills with a number and no customer, under the key of the number: each shopper writes his in his own way. */
const readUnlinkedBills = keepRows(
  ['sales'],
  async take => {
    const [numbered, ...linked] = await Promise.all([
      getAllKeysByIndex('tables', 'customer_phone', IDBKeyRange.lowerBound('', true)),
      getAllKeysByIndex('tables', 'customer_id', IDBKeyRange.bound(0, Number.POSITIVE_INFINITY, true)),
      getAllKeysByIndex('tables', 'customer_local_id', IDBKeyRange.lowerBound('', true)),
    ])
    const seen = new Set(linked.flat())
    take(await readRowsByKeys(numbered.filter(key => !seen.has(key))))
  },
  row => {
    const phoneKey = toEntry(row)?.phoneKey
    return phoneKey ? { pk: row.pk, phoneKey } : null
  },
)

/** The rows that name this customer by an id, or that carry his number. */
export async function readRowsNaming(customer: Customer): Promise<TableRow[]> {
  const [id, localId, key] = [serverIdOf(customer), customer.local_id, customerPhoneKey(customer)]
  const unlinked = key ? await readUnlinkedBills() : []
  const asked = { customer_id: [id, id && String(id), localId], customer_local_id: [localId] }
  const store = await read('tables')
  const keys = await Promise.all(
    Object.entries(asked).flatMap(([index, values]) =>
      [...new Set(values)].flatMap(value => (value ? [answer(store.index(index).getAllKeys(value))] : [])),
    ),
  )
  const byNumber = unlinked.filter(bill => bill.phoneKey === key).map(({ pk }) => pk)
  return readRowsByKeys(new Set([...keys.flat(), ...byNumber]))
}

/** Between two pages the window answers keys. */
const PAGE_ROWS = 5_000

/** Gives their keys. */
async function readRowsWithId(take: (rows: readonly TableRow[]) => void): Promise<Set<IDBValidKey>> {
  const seen = new Set<IDBValidKey>()
  for (let range: IDBKeyRange | null = null; ; ) {
    const store = await read('tables')
    const page = await answer<TableRow[]>(store.index('customer_id').getAll(range, PAGE_ROWS))
    // It is a key, or the row would not be in the index.
    const last = page[PAGE_ROWS - 1]?.customer_id as IDBValidKey | undefined
    const rows =
      last === undefined ? page : [...page, ...(await getAllByIndex('tables', 'customer_id', last))]
    for (const row of rows) seen.add(row.pk)
    take(rows)
    if (last === undefined) break
    range = IDBKeyRange.lowerBound(last, true)
  }
  return seen
}

async function readAllNamingRows(take: (rows: readonly TableRow[]) => void): Promise<void> {
  const anyText = IDBKeyRange.lowerBound('', true)
  const [seen, ...others] = await Promise.all([
    readRowsWithId(take),
    getAllKeysByIndex('tables', 'customer_local_id', anyText),
    getAllKeysByIndex('tables', 'customer_phone', anyText),
  ])
  take(await readRowsByKeys(new Set(others.flat().filter(key => !seen.has(key)))))
}

/** The entries of all accounts on this device. No bill without a customer is ever read for them. */
export const readAllEntries = keepRows(ACCOUNT_KINDS, readAllNamingRows, toEntry)
