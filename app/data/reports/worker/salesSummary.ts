/*
 * Adds up the sales and sale lines that this device stores for a branch between two business days,
 * into totals, revenue by day and a list of leading products. Sales and lines are read separately
 * and not matched: the total revenue comes from the bills, that of the products from the lines, so
 * the two can differ. Money is summed in cents and turned into rupees at the end.
 */
import { readCents, toCents, toRupees } from '../../../../common/money'
import { createDayTeller } from '../../../../common/reports/bills'
import { addTo, largestFirst, type Sum } from '../../../../common/reports/figures'
import { isWithin } from '../../../../common/reports/period'
import { readNumber } from '../../../../common/text/numbers'
import { formatBusinessDateYmd, type TimeValue } from '../../../../common/time/time'
import { readDays } from './readRows'

export interface SummaryQuestion {
  branchId?: number
  zone: string
  startDate?: TimeValue
  endDate?: TimeValue
}

const TOP_PRODUCTS = 50

/** What is stored for these business days, whatever its status: to compare a device with another, not for owners. */
export async function aggregateSalesReport({ branchId, zone, startDate, endDate }: SummaryQuestion) {
  // A branchId of 0 is refused like none.
  if (!branchId) throw new Error('branchId required')
  if (!startDate || !endDate) throw new Error('startDate and endDate required')
  const days = { start: formatBusinessDateYmd(startDate, zone), end: formatBusinessDateYmd(endDate, zone) }
  if (!days.start || !days.end) throw new Error('Invalid startDate / endDate')
  const dayOf = createDayTeller(zone)
  // readDays reads somewhat more than the days, so rows are checked again by their own day.
  const read = async (kind: string) =>
    (await readDays(kind, { branchId: Number(branchId), zone }, days)).filter(row =>
      isWithin(dayOf(row.created_at), days),
    )
  const [sales, lines] = await Promise.all([read('sales'), read('sale_items')])

  const byDay = new Map<string, Sum>()
  let revenueCents = 0
  for (const sale of sales) {
    const cents = readCents(sale.total_amount ?? sale.grand_total ?? sale.total)
    revenueCents += cents
    addTo(byDay, dayOf(sale.created_at), '', cents)
  }
  const products = new Map<string, Sum>()
  for (const line of lines) {
    const key = String(line.product_id ?? line.item_code ?? '')
    // No quantity counts as 1, an unreadable one as 0.
    const quantity = readNumber(line.quantity ?? 1) ?? 0
    // A stored line_total wins, even 0; otherwise 3 units at 40 give 120.
    const revenue =
      readNumber(line.line_total) ?? quantity * (readNumber(line.unit_price ?? line.selling_price) ?? 0)
    // Lines with neither id nor code enter no product but still count in saleItemsCount.
    if (key) addTo(products, key, String(line.product_name ?? ''), toCents(revenue), quantity)
  }
  return {
    totalSales: sales.length,
    totalRevenue: toRupees(revenueCents),
    byDay: Object.fromEntries([...byDay].map(([day, sum]) => [day, toRupees(sum.cents)])),
    topProducts: largestFirst(products.values())
      .slice(0, TOP_PRODUCTS)
      .map(({ key, label, count, cents }) => ({
        product_id: readNumber(key) ?? key,
        qty: count,
        revenue: toRupees(cents),
        name: label,
      })),
    saleItemsCount: lines.length,
  }
}
