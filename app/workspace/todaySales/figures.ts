/*
 * Gets today's sales from the server, in one shape whether there is one shop or several, and keeps
 * a copy in session storage. The list of branches is asked first; with more than one left, they
 * are summed here, otherwise a second request brings the single summary. Callers must tell null,
 * no answer, from 'hidden', no permission. The cache functions share one key for each scope and
 * accept a record only on the day it was written.
 */
import { formatSlDateYmd } from '../../../common/time/time'
import { callServer } from '../../foundation/api'

export interface ShopSalesFigure {
  id: string
  name: string
  total: number
  count: number
  lastBillAt: string | null
}

export interface TodayFigures {
  total: number
  /** Bills, without refunds. */
  count: number
  lastBillAt: string | null
  /** One line for each shop; null when there is only one. */
  shops: ShopSalesFigure[] | null
}

interface BranchAnswer {
  business_id: number | null
  branch_id: number | null
  branch_name: string | null
  business_name: string | null
  total_sales: number
  bill_count: number
  last_bill_at: string | null
}
interface SummaryAnswer {
  has_permission?: boolean
  total_sales: number
  bill_count: number
  last_bill_at: string | null
}

/**
 * Null, undefined and text that is no number become 0, so sums cannot turn into NaN; "12.5"
 * becomes 12.5.
 */
const number = (value: unknown) => Number(value) || 0

/** The figures of the server; null without an answer. `onlyBusiness` leaves out the others where it is listed. */
export async function fetchTodaySalesSummary(
  onlyBusiness: number | null,
): Promise<TodayFigures | 'hidden' | null> {
  if (!navigator.onLine) return null
  const all = await callServer<{ branches?: BranchAnswer[] }>('/api/v1/sales/today-all-branches')
  const listed = (all.ok && all.data.branches) || []
  // With `onlyBusiness` null nothing matches, since Number() never gives null, and the whole list
  // is used. The same happens when the business is not in the list.
  const own = listed.filter(branch => Number(branch.business_id) === onlyBusiness)
  const branches = own.length ? own : listed
  if (branches.length > 1) return sumShops(branches)

  const answer = await callServer<SummaryAnswer>('/api/v1/sales/today-summary')
  if (!answer.ok) return null
  const { has_permission, total_sales, bill_count, last_bill_at } = answer.data
  // Only an explicit false hides the figures; an answer without the field counts as permitted.
  if (has_permission === false) return 'hidden'
  return {
    total: number(total_sales),
    count: number(bill_count),
    lastBillAt: last_bill_at || null,
    shops: null,
  }
}

function sumShops(branches: BranchAnswer[]): TodayFigures {
  const shops = branches.map(branch => ({
    id: `${branch.business_id ?? 0}-${branch.branch_id ?? 0}`,
    name: shopDisplayName(branch, branches),
    total: number(branch.total_sales),
    count: number(branch.bill_count),
    lastBillAt: branch.last_bill_at || null,
  }))
  const sum = (field: 'total' | 'count') => shops.reduce((total, shop) => total + shop[field], 0)
  // Sorted as text, so the last one is the newest only while the stamps share one format. Shops
  // without a bill drop out; if none has one, the result is null.
  const lastBillAt =
    shops
      .flatMap(shop => shop.lastBillAt ?? [])
      .sort()
      .at(-1) ?? null
  return { total: sum('total'), count: sum('count'), lastBillAt, shops }
}

type Named = Pick<BranchAnswer, 'business_id' | 'branch_name' | 'business_name'>

/** As short as it can be without being taken for another shop of the list. */
export function shopDisplayName(branch: Named, branches: readonly Named[]): string {
  const name = branch.branch_name?.trim() ?? ''
  const business = branch.business_name?.trim() ?? ''
  // A missing business id equals 0 here, as it does in the ids that sumShops builds.
  const isOfSameBusiness = (other: Named) => (other.business_id ?? 0) === (branch.business_id ?? 0)
  if (branches.every(isOfSameBusiness)) return name || business || 'Branch'
  const hasSiblings = branches.filter(isOfSameBusiness).length > 1
  if (hasSiblings && name && business) return `${business} · ${name}`
  return business || name || 'Branch'
}

const TODAY_SALES_CACHE_PREFIX = 'qv_today_sales_banner'
const cacheKey = (scope: string) => `${TODAY_SALES_CACHE_PREFIX}:${scope}`

/** Kept for this window and business day, so that the home page shows them at once. */
export function writeTodaySalesCache(scope: string, branchId: number | null, figures: TodayFigures): void {
  const { total, count, lastBillAt, shops } = figures
  const record = {
    b: branchId,
    t: total,
    c: count,
    d: formatSlDateYmd(),
    ...(lastBillAt && { lb: lastBillAt }),
    ...(shops && { shops }),
  }
  try {
    sessionStorage.setItem(cacheKey(scope), JSON.stringify(record))
  } catch {
    // The next look waits for the server.
  }
}

export function readTodaySalesCache(scope: string, branchId: number | null): TodayFigures | null {
  try {
    const record = JSON.parse(sessionStorage.getItem(cacheKey(scope)) ?? 'null')
    // A missing entry parses to null and fails here too, as does a record from another day.
    if (record?.d !== formatSlDateYmd()) return null
    // Branches are compared only when both are known; a record written without a branch fits any.
    if (branchId && record.b && Number(record.b) !== branchId) return null
    return {
      total: number(record.t),
      count: number(record.c),
      lastBillAt: record.lb || null,
      shops: Array.isArray(record.shops) ? record.shops : null,
    }
  } catch {
    return null
  }
}
