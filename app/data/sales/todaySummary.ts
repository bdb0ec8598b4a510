import { isCountedSale, isReportableSale, summarizeSalesTotals } from '../../../common/sale/classification'
import { getSlTodayBoundsMs } from '../../../common/time/time'
import { saleTimeMs } from './newestSales'
import { getLocalSalesByDateRange } from './salesLists'

export interface TodaySales {
  total: number
  /** Bills, without refunds. */
  count: number
  lastBillAt: string | null
}

/** What the branch has sold on this business day, as far as this device knows. */
export async function getTodayBranchSalesSummary(): Promise<TodaySales> {
  const { startMs, endMs } = getSlTodayBoundsMs()
  const sales = await getLocalSalesByDateRange(new Date(startMs), new Date(endMs))
  const lastBillMs = Math.max(0, ...sales.filter(isReportableSale).map(saleTimeMs))
  return {
    total: summarizeSalesTotals(sales).totalSales,
    count: sales.filter(isCountedSale).length,
    lastBillAt: lastBillMs > 0 ? new Date(lastBillMs).toISOString() : null,
  }
}
