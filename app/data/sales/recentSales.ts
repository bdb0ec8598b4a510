/*
 * Reads the bills of one register session from the local database and adds their lines. With a
 * limit it tries a paged read first and falls back to filtering the whole period when that fails.
 * Both ways give a total and rows, so the count is reported before the rows are cut. The lines
 * come from the stored rows or from the sales themselves.
 */
import { recordBelongsToRegister } from '../../../common/register/registers'
import type { SaleRegisterSession, StoredSale } from '../../../common/sale/records'
import { getSlDayBoundsMs } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { dedupeMergeSaleItemRows, extractEmbeddedSaleItems } from './mergeSaleLines'
import { pageRegisterSales, type SalesPage } from './registerSales'
import { readSaleLines, type SaleWithItems } from './saleLines'
import { getLocalSales, getLocalSalesByDateRange } from './salesLists'

const DAY_MS = 86_400_000
const EVERYTHING = 10_000
const BILLS_AT_ONCE = 50

interface RecentSalesOptions {
  cashRegisterId: string | number
  session: SaleRegisterSession | null
  /** Null gives all. */
  limit: number | null
  /** `embedded` shows the lines that the sales carry themselves and reads no others. */
  itemMode?: 'stored' | 'embedded'
  /** Gets the number of bills, those beyond the limit included. */
  onCount?: (total: number) => void
}

/** The newest bills of a register session with their lines, newest first. */
export async function getRecentLocalSales(options: RecentSalesOptions): Promise<SaleWithItems[]> {
  const { cashRegisterId, session, itemMode = 'stored', onCount } = options
  // Null, zero and anything from 10,000 up mean no limit, while a fraction is cut: 49.7 becomes
  // 49.
  const limit = options.limit && options.limit < EVERYTHING ? Math.floor(options.limit) : null
  const { total, rows } = await readRegister(cashRegisterId, session, limit)
  onCount?.(total)
  // The fallback returns rows beyond the limit. The cut keeps the first ones and relies on the
  // reads to put the newest there.
  const sales = limit ? rows.slice(0, limit) : rows
  if (itemMode === 'stored') return withStoredLines(sales)
  return sales.map(sale => ({ ...sale, items: dedupeMergeSaleItemRows(extractEmbeddedSaleItems(sale)) }))
}

async function readRegister(
  cashRegisterId: string | number,
  session: SaleRegisterSession | null,
  limit: number | null,
): Promise<SalesPage> {
  // From that day's beginning: where the till's clock runs ahead, its first bills have times before its opening.
  const { startMs } = getSlDayBoundsMs(session?.opened_at ?? '')
  // Without a usable opening time there is no period to search, so the register check alone
  // decides.
  if (!startMs) return belonging(await getLocalSales(), cashRegisterId, session)

  const openedAt = new Date(startMs).toISOString()
  // Reaches a day ahead, so that bills with times somewhat after the present clock are still
  // found.
  const endDate = new Date(Date.now() + DAY_MS).toISOString()
  if (limit) {
    const period = { cashRegisterId, session, openedAt, endDate }
    const page = await pageRegisterSales(period, { limit }).catch(error => {
      console.warn('[Sales] Limited register scan failed, falling back to full read:', error)
      return null
    })
    if (page) return page
  }
  return belonging(await getLocalSalesByDateRange(openedAt, endDate), cashRegisterId, session)
}

function belonging(
  sales: StoredSale[],
  cashRegisterId: string | number,
  session: SaleRegisterSession | null,
): SalesPage {
  const register = session && { ...session }
  const rows = sales.filter(sale => recordBelongsToRegister(sale, cashRegisterId, register))
  return { total: rows.length, rows }
}

async function withStoredLines(sales: readonly StoredSale[]): Promise<SaleWithItems[]> {
  const scope = await getCurrentUserContext()
  const complete: SaleWithItems[] = []
  // 120 bills are read as 50, 50 and 20. Lines are matched to their bill by position within the
  // group.
  for (let start = 0; start < sales.length; start += BILLS_AT_ONCE) {
    const group = sales.slice(start, start + BILLS_AT_ONCE)
    const lines = await readSaleLines(group, scope)
    complete.push(...group.map((sale, index) => ({ ...sale, items: lines[index] ?? [] })))
  }
  return complete
}
