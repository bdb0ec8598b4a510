/*
 * Reads what the reports on a stretch of days need from the local database and hands it to the
 * computing in common/reports. readPeriod comes first: it reads sales, expenses, tokens and names,
 * and returns the figures together with the bills of the days. readItems then takes those bills,
 * gets their lines through readLines, fills in their quantities and computes the items. Rows may
 * lie under two table names and carry a server id, a local id or both, so lookups here join
 * several keys.
 */
import { extractRegisterNumber } from '../../../../common/register/registers'
import type { PeriodBills } from '../../../../common/reports/billLists'
import {
  createDayTeller,
  type Names,
  type ReportBill,
  taxPaidBack,
  toReportBills,
} from '../../../../common/reports/bills'
import { toReportExpenses } from '../../../../common/reports/expenses'
import { computeFigures } from '../../../../common/reports/figures'
import { billQuantity, computeItems } from '../../../../common/reports/items'
import { chartDays, type Days, isWithin, previousDays } from '../../../../common/reports/period'
import type { StoredSaleLine } from '../../../../common/sale/records'
import { firstText, plainText } from '../../../../common/text/cleanText'
import { addDays, setCachedBusinessTimeZone } from '../../../../common/time/time'
import { serverIdOf } from '../../../storage/database/records'
import type { TableRow } from '../../../storage/database/schema'
import { dedupeMergeSaleItemRows, readEmbeddedLines } from '../../sales/mergeSaleLines'
import { newestSales } from '../../sales/newestSales'
import { namesOf, type Place, readDays, readRows } from './readRows'

export interface PeriodSource extends Place {
  days: Days
}

/** A row may have been stored or changed long after the day that it counts for, but hardly before. */
const since = (day: string): Days => ({ start: addDays(day, -1), end: '2999-12-31' })

/**
 * Maps ids as text to names. With isNeeded false it gives an empty map without touching the
 * database.
 */
async function readNames(kind: string, nameOf: (row: TableRow) => unknown, isNeeded = true): Promise<Names> {
  const rows = isNeeded
    ? await readRows(
        'table',
        namesOf(kind).map(only => ({ only })),
      )
    : []
  // A row is entered under each id it has: one with id 7 and local_id 'a' is found as '7' and as
  // 'a', whichever a bill refers to.
  const idsOf = (row: TableRow) => [row.id, row.server_id, row.local_id].filter(Boolean).map(String)
  return new Map(rows.flatMap(row => idsOf(row).map(id => [id, firstText(nameOf(row))])))
}

/** The exchange tokens that paid for a bill in these days, each once. */
async function readSpentTokens(source: PeriodSource): Promise<TableRow[]> {
  const dayOf = createDayTeller(source.zone)
  // A token can be made weeks before it is spent, so the index by update time is read, from the
  // day before the period onwards, and the day of completion decides afterwards.
  const rows = await readDays('exchange_tokens', source, since(source.days.start), 'table_branch_updated')
  const spent = rows.filter(
    row =>
      plainText(row.status) === 'completed' &&
      isWithin(dayOf(row.completed_at || row.updated_at), source.days),
  )
  return [...new Map(spent.map(row => [row.token_id || row.token_number || row.pk, row])).values()]
}

/** Bills from before these, of which one of these paid back tax. */
async function readTaxedBefore(bills: readonly ReportBill[], zone: string): Promise<ReportBill[]> {
  const read = new Set(bills.map(({ sale }) => sale.sale_number))
  // A refund in these days may belong to a bill that was not read with them, so that bill is
  // fetched by its number. Numbers already read are left out, since those bills are in the figures
  // anyway.
  const missing = bills
    .filter(taxPaidBack)
    .flatMap(({ sale }) => sale.refund_original_sale_number || [])
    .filter(number => !read.has(number))
  const ranges = missing.flatMap(number => namesOf('sales').map(name => ({ only: [name, number] })))
  return toReportBills(newestSales(await readRows('table_sale_number', ranges)), zone)
}

export async function readPeriod(source: PeriodSource) {
  const { days, zone } = source
  setCachedBusinessTimeZone({ timezone: zone })
  const before = previousDays(days)
  // Days are texts that sort by date, so the first of the two is the earlier: the days compared
  // with and the chart can each reach further back.
  const [start = days.start] = [before.start, chartDays(days).start].sort()
  // A period whose start lies after its end has no days of its own; sales are then read only up to
  // the end of the days before it.
  const [sales, expenses, tokens, users] = await Promise.all([
    readDays('sales', source, { start, end: days.start > days.end ? before.end : days.end }),
    readDays('expenses', source, since(before.start)),
    readSpentTokens(source),
    readNames('users', user => user.full_name || user.username || user.name),
  ])
  const all = toReportBills(newestSales(sales), zone)
  const figures = computeFigures(days, {
    bills: [...all, ...(await readTaxedBefore(all, zone))],
    expenses: toReportExpenses(expenses, zone),
    tokens,
    users,
  })
  const bills = all.filter(bill => isWithin(bill.day, days))
  // Bills carry both themselves, but for old ones.
  const lacksName = bills.some(
    ({ sale }) => !sale.customer_name && (sale.customer_id || sale.customer_local_id),
  )
  const lacksRegister = bills.some(
    ({ sale }) =>
      (sale.cash_register_id || sale.register_id || sale.session_id) && !extractRegisterNumber(sale),
  )
  // quantities starts empty: readItems fills this same map once the lines are read.
  const period: PeriodBills = {
    bills,
    tokens,
    customers: await readNames('customers', customer => customer.customer_name, lacksName),
    registers: await readNames('cash_registers', extractRegisterNumber, lacksRegister),
    quantities: new Map(),
  }
  return { figures, period }
}

/** The lines of each bill. Rows name it by its id or its local id; by its number only when they know neither. */
function sortLines(rows: readonly StoredSaleLine[]): (bill: ReportBill) => StoredSaleLine[] {
  const lines = new Map<string, StoredSaleLine[]>()
  for (const row of rows) {
    // The # keeps numbers apart from ids: sale number 12 lies under '#12', sale id 12 under '12'.
    const key = String(row.sale_id || row.local_sale_id || `#${row.sale_number}`)
    const others = lines.get(key)
    if (others) others.push(row)
    else lines.set(key, [row])
  }
  const under = (key: unknown) => lines.get(String(key)) ?? []
  return ({ sale }) => {
    // Lines can be split between both ids of a bill, say one with sale_id 12 and one with only the
    // local id, so both lists are joined.
    const own = under(serverIdOf(sale)).concat(under(sale.local_id))
    return own.length > 0 ? own : under(`#${sale.sale_number}`)
  }
}

/** Lines that wait on this device, and those of an edit, do not lie among the days of their bill. */
async function readStrayLines(bills: readonly ReportBill[]): Promise<TableRow[]> {
  const keys = (ids: (number | string | null | undefined)[]) =>
    namesOf('sale_items').flatMap(name => ids.flatMap(id => (id ? { only: [name, id] } : [])))
  const lists = await Promise.all([
    readRows('table_sale_id', keys(bills.map(bill => serverIdOf(bill.sale)))),
    readRows('table_local_sale_id', keys(bills.map(bill => bill.sale.local_id))),
  ])
  // A row that carries both ids comes back from both indexes; its pk keeps it once.
  return [...new Map(lists.flat().map(row => [row.pk, row])).values()]
}

/** The lines of bills of these days. */
export async function readLines(source: PeriodSource, bills: readonly ReportBill[]) {
  const rows = await readDays('sale_items', source, source.days)
  const ofDays = sortLines(rows)
  const unsure = new Set(
    bills.filter(bill => bill.sale.is_edited_sale || bill.sale._local_updated || ofDays(bill).length === 0),
  )
  const strays = sortLines(await readStrayLines([...unsure]))
  const lines = new Map<ReportBill, StoredSaleLine[]>()
  for (const bill of bills) {
    const found = unsure.has(bill) ? strays(bill) : []
    // Lines found by id replace those of the days instead of joining them, which could count a
    // line twice.
    const stored = found.length > 0 ? found : ofDays(bill)
    // Only a line that the server does not know yet can lie here twice.
    const isSettled = !unsure.has(bill) && stored.every(line => line.server_id)
    // A bill with no rows at all is in unsure, so it never counts as settled and its lines come
    // from the bill itself.
    const own = isSettled
      ? stored
      : dedupeMergeSaleItemRows(stored.length > 0 ? stored : readEmbeddedLines(bill.sale))
    // The key is the bill object, so callers must ask with the very objects they passed in.
    lines.set(bill, own)
  }
  return lines
}

export async function readItems(source: PeriodSource, { bills, quantities }: PeriodBills) {
  const [lines, categories] = await Promise.all([
    readLines(source, bills),
    readNames('categories', category => category.category_name || category.name),
  ])
  for (const [bill, own] of lines) quantities.set(bill, billQuantity(own))
  return computeItems(bills, bill => lines.get(bill) ?? [], categories)
}
