import { recordBelongsToRegister } from '../../../common/register/registers'
import type { SaleRegisterSession, StoredSale } from '../../../common/sale/records'
import { getApiDateTimeMs } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { serverIdOf, stripStoreFields } from '../../storage/database/records'
import { forEachByIndexRange, getByIds, getByIndexRange } from '../../storage/reads/queries'
import { daysRange, isVisible } from '../records/storedRows'
import { newestSales, saleIdentity } from './newestSales'
import { rangeTimeMs } from './salesLists'
import { SALE_TABLES } from './storedSales'

interface RegisterPeriod {
  cashRegisterId: string | number
  session: SaleRegisterSession | null
  openedAt: string
  /** Later than any sale, also of a till whose clock runs ahead. */
  endDate: string
}

export interface SalesPage {
  /** All bills of the session, those of other pages included. */
  total: number
  rows: StoredSale[]
}

const READ_AT_ONCE = 1000

/** One request is ten times as quick as a step for each sale, but weeks of them must not lie in memory together. */
async function forEachSale(range: IDBKeyRange | null, visit: (sale: StoredSale) => void): Promise<void> {
  const rows = await getByIndexRange<StoredSale>(
    'tables',
    'table_branch_created',
    range,
    READ_AT_ONCE,
    'prev',
  )
  if (rows.length < READ_AT_ONCE) rows.forEach(visit)
  else await forEachByIndexRange('tables', 'table_branch_created', range, 'prev', visit)
}

/** Calls `visit` for every stored sale of a register session. False when the session's days can't be told. */
async function scanRegisterSales(
  { cashRegisterId, session, openedAt, endDate }: RegisterPeriod,
  visit: (sale: StoredSale, at: number) => void,
): Promise<boolean> {
  const scope = await getCurrentUserContext()
  const { branch_id } = scope
  if (!branch_id) return false
  const ranges = SALE_TABLES.map(table => daysRange(table, branch_id, openedAt, endDate))
  if (ranges.includes(null)) return false
  const [from, to] = [getApiDateTimeMs(openedAt), getApiDateTimeMs(endDate)]
  const register = session && { ...session }
  for (const range of ranges) {
    await forEachSale(range, row => {
      const at = rangeTimeMs(row)
      const isInSession = at > 0 && at >= from && at <= to
      if (isInSession && isVisible(row, scope) && recordBelongsToRegister(row, cashRegisterId, register)) {
        visit(row, at)
      }
    })
  }
  return true
}

/**
 * One page of a session's bills, newest first. A session may hold weeks of bills, so only the keys of all of them are
 * kept in memory and the page's own rows are read afterwards. Null when the session can't be scanned.
 */
export async function pageRegisterSales(
  period: RegisterPeriod,
  { limit, offset = 0 }: { limit: number; offset?: number },
): Promise<SalesPage | null> {
  const bills = new Map<string, { at: number; isKnown: boolean; pk: string }>()
  const hasScanned = await scanRegisterSales(period, (sale, at) => {
    const held = bills.get(saleIdentity(sale))
    const isKnown = serverIdOf(sale) > 0
    if (!held || (isKnown && !held.isKnown)) bills.set(saleIdentity(sale), { at, isKnown, pk: sale.pk ?? '' })
  })
  if (!hasScanned) return null
  const newest = [...bills.values()].sort((a, b) => b.at - a.at).slice(offset, offset + limit)
  const rows = await getByIds<StoredSale>(
    'tables',
    newest.map(bill => bill.pk),
  )
  return { total: bills.size, rows: newestSales([...rows.values()]).map(stripStoreFields) }
}
