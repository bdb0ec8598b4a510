import { recordBelongsToRegister } from '../../../common/register/registers'
import type { SaleRegisterSession, StoredSale } from '../../../common/sale/records'
import { getApiDateTimeMs } from '../../../common/time/time'
import { authService } from '../../auth/authService'
import { getCurrentUserContext } from '../../auth/scope'
import { dedupeMergeSaleItemRows, extractEmbeddedSaleItems } from './mergeSaleLines'
import { pageRegisterSales, type RegisterSession, type SalesPage } from './registerSales'
import { readSaleLines, type SaleWithItems } from './saleLines'
import { getLocalSales, getLocalSalesByDateRange } from './salesLists'
import { tillSession } from './tillSession'

const DAY_MS = 86_400_000
const EVERYTHING = 10_000
const BILLS_AT_ONCE = 50

export interface RecentSalesOptions {
  limit?: number | null
  offset?: number
  /** Only the user's own bills, unless he is owner or admin. Bills of a register are everybody's at that till. */
  filterByUser?: boolean
  /** The bills of one register session: the given one, or the one open now. */
  cashRegisterId?: string | number | null
  session?: SaleRegisterSession | null
  /** `embedded` shows the lines that the sales carry themselves and reads no others. */
  itemMode?: 'stored' | 'embedded'
  /** Gets the bills at once, before their stored lines are read. */
  onPartial?: (sales: SaleWithItems[]) => void
  /** Gets the number of bills, those beyond the limit included. */
  onCount?: (total: number) => void
}

/** The newest bills with their lines, newest first. */
export async function getRecentLocalSales(options: RecentSalesOptions = {}): Promise<SaleWithItems[]> {
  const { offset = 0, itemMode = 'stored', onPartial, onCount } = options
  const limit = options.limit && options.limit < EVERYTHING ? Math.floor(options.limit) : null
  const { total, rows } = options.cashRegisterId
    ? await readRegister(options.cashRegisterId, options.session ?? null, limit, offset)
    : await readBranch(limit, options.filterByUser ?? true)
  onCount?.(total)

  const sales = limit ? rows.slice(0, limit) : rows
  const partial = sales.map(sale => ({
    ...sale,
    items: dedupeMergeSaleItemRows(extractEmbeddedSaleItems(sale)),
  }))
  onPartial?.(partial)
  return itemMode === 'embedded' ? partial : withStoredLines(partial)
}

async function readRegister(
  cashRegisterId: string | number,
  given: SaleRegisterSession | null,
  limit: number | null,
  offset: number,
): Promise<SalesPage> {
  const session = given ?? (await tillSession.getRegisterSession().catch(() => null))
  const openedAt = session?.opened_at
  if (!openedAt || !getApiDateTimeMs(openedAt))
    return belonging(await getLocalSales(), cashRegisterId, session)

  const endDate = new Date(Date.now() + DAY_MS).toISOString()
  if (limit) {
    const range: RegisterSession = { cashRegisterId, session, openedAt, endDate }
    const page = await pageRegisterSales(range, { limit, offset }).catch(error => {
      console.warn('[Sales] Limited register scan failed, falling back to full read:', error)
      return null
    })
    if (page) return page
    if (offset > 0) return { total: 0, rows: [] }
  }
  return belonging(await getLocalSalesByDateRange(openedAt, endDate, false), cashRegisterId, session)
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

async function readBranch(limit: number | null, filterByUser: boolean): Promise<SalesPage> {
  // Copies, and for a cashier the bills of others, fall away after the read.
  const sales = await getLocalSales({
    limit: limit && Math.min(Math.max(2 * limit, limit + 30), limit + 100),
  })
  const [user, { user_id }] = await Promise.all([authService.getUser(), getCurrentUserContext()])
  const seesAll = user?.is_owner || user?.is_platform_owner || ['owner', 'admin'].includes(user?.role ?? '')
  const rows =
    !filterByUser || seesAll || !user_id
      ? sales
      : sales.filter(sale => [sale.created_by, sale.cashier_id].some(id => Number(id) === user_id))
  return { total: rows.length, rows }
}

async function withStoredLines(sales: SaleWithItems[]): Promise<SaleWithItems[]> {
  const scope = await getCurrentUserContext()
  const complete: SaleWithItems[] = []
  for (let start = 0; start < sales.length; start += BILLS_AT_ONCE) {
    const group = sales.slice(start, start + BILLS_AT_ONCE)
    const lines = await readSaleLines(group, scope)
    complete.push(...group.map((sale, index) => ({ ...sale, items: lines[index] ?? [] })))
  }
  return complete
}
