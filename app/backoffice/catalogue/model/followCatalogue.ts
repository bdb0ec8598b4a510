import { getLocalProducts, getProductsOfList } from '../../../data/products/catalogue'
import { listLocalCategories } from '../../../data/products/categories'
import { onProductsChange } from '../../../data/products/productCache'
import { keyOf } from '../../../data/records/links'
import { listLocalSuppliers } from '../../../data/suppliers/suppliers'
import { onAppEvent } from '../../../foundation/events'
import { getProductsPageSize } from '../../../foundation/performance'
import { followStored } from '../../../storage/live/followStored'
import { onStored } from '../../../storage/live/onStored'
import { catalogueState } from '../catalogueState'
import { takeVisibleGroups } from '../groups/clusters'
import { screenState } from '../screenState'
import { describeFilters, summaryFilterLabel } from './filterChips'
import { buildProductFilter, dependsOnStock } from './filterProducts'
import { areSame, listProducts, type Question } from './listProducts'
import { buildNameMap, type Names, NO_NAMES } from './names'
import type { StockInDates } from './orderProducts'
import { readBillFacts, readStockInDates } from './stockIns'

/** Years of movements take longer than anybody waits. The list then stands by the days of creation at first. */
const WAIT_FOR_DATES_MS = 400
/** Half a screenful. A whole page of cards in one go would hold up the next key. */
const CARDS_AT_ONCE = 6
const AFTER_TYPING_MS = 700
/** A catalogue that is read by then needs no preview, which would only flash up. */
const BEFORE_PREVIEW_MS = 250

const NOTHING_LISTED = { listed: null, visibleGroups: new Map(), hasMore: false }

/** What was read and worked out for the present branch. It is kept between visits, so that the next one has no work. */
interface Known {
  names?: Promise<Names>
  dates: StockInDates
  bills?: { chosen: readonly string[]; facts: ReturnType<typeof readBillFacts> }
  drawn?: { filters: Question['filters']; count: number }
  answer?: Awaited<ReturnType<typeof listProducts>> & { asked: unknown[] }
}

let known: Known = { dates: {} }
let followers = 0
let canViewCost = false
let typedAt = Number.NEGATIVE_INFINITY
let [isWorking, isDue] = [false, false]

onAppEvent('scopeChanged', () => {
  known = { dates: {} }
  catalogueState.setState(catalogueState.getInitialState())
  void refresh()
})
onStored(['suppliers', 'categories'], () => {
  known.names = undefined
})
onStored(['stock_movements', 'supplier_bills'], () => {
  known.bills = undefined
})
onProductsChange(() => catalogueState.setState(({ stockChanges }) => ({ stockChanges: stockChanges + 1 })))

async function readNames(): Promise<Names> {
  const [suppliers, categories] = await Promise.all([listLocalSuppliers(), listLocalCategories()])
  return {
    supplierById: buildNameMap(suppliers, 'supplier_name'),
    categoryById: buildNameMap(categories, 'category_name'),
  }
}

function readDates(mine: Known): Promise<unknown> {
  const reading = readStockInDates().then(
    dates => {
      if (dates === mine.dates) return
      mine.dates = dates
      void refresh()
    },
    error => console.error('Failed to read when goods came in:', error),
  )
  const isWaitedFor = !mine.answer || Object.keys(mine.dates).length > 0
  return Promise.race([
    reading,
    new Promise(resolve => setTimeout(resolve, isWaitedFor ? WAIT_FOR_DATES_MS : 0)),
  ])
}

async function ask(mine: Known): Promise<Question> {
  const { filters, query } = screenState.getState()
  const chosen = filters.selectedBills
  mine.names ??= readNames()
  if (chosen.length === 0) mine.bills = undefined
  else if (mine.bills?.chosen !== chosen) {
    const facts = readBillFacts(chosen)
    mine.bills = { chosen, facts }
    // Years of movements take seconds, and the former list must not pass for what came on these bills.
    const clearing = setTimeout(() => catalogueState.setState(NOTHING_LISTED), BEFORE_PREVIEW_MS)
    facts.catch(() => {}).finally(() => clearTimeout(clearing))
  }
  const [products, names, bills] = await Promise.all([
    getLocalProducts(),
    mine.names,
    mine.bills?.facts,
    filters.sortBy === 'newest' && readDates(mine),
  ])
  return { products, names, dates: mine.dates, bills, filters, query, canViewCost }
}

/** Tens of thousands of products take seconds to read after a start. What came in last is shown meanwhile. */
async function showPreview(mine: Known): Promise<void> {
  const isWanted = () => {
    const { filters, query } = screenState.getState()
    const isUsual = filters.sortBy === 'newest' && describeFilters(filters, NO_NAMES).length === 0
    return mine === known && !mine.answer && isUsual && !query
  }
  if (!isWanted()) return
  const dates = await readStockInDates()
  // Bare numbers are sorted ten times as fast as entries.
  const leastMs = new Float64Array(Object.values(dates)).sort().at(-CARDS_AT_ONCE) ?? 0
  const newest = Object.keys(dates)
    .filter(id => (dates[id] ?? 0) >= leastMs)
    .sort((a, b) => (dates[b] ?? 0) - (dates[a] ?? 0))
    .slice(0, CARDS_AT_ONCE)
  const products = await getProductsOfList(newest)
  if (isWanted())
    catalogueState.setState({ visibleGroups: new Map(products.map(one => [keyOf(one), [one]])) })
}

async function show(mine: Known): Promise<void> {
  if (!mine.answer) setTimeout(() => showPreview(mine).catch(() => {}), BEFORE_PREVIEW_MS)
  const question = await ask(mine)
  const { products, names, filters, query } = question
  const asked = [
    ...Object.values(question),
    dependsOnStock(filters) && catalogueState.getState().stockChanges,
  ]
  const isKnown = mine.answer && areSame(asked, mine.answer.asked)
  if (!mine.answer || !isKnown) mine.answer = { asked, ...(await listProducts(question)) }
  if (mine !== known) return

  const { listed, groups } = mine.answer
  const before = catalogueState.getState()
  const { visibleCount } = screenState.getState()
  const isSameList = mine.drawn?.filters === filters && before.query === query
  const count = Math.min(visibleCount, CARDS_AT_ONCE + ((isSameList && mine.drawn?.count) || 0))
  mine.drawn = { filters, count }
  const visible = takeVisibleGroups(groups, count, getProductsPageSize())
  const hasRest = visible.size < ('size' in groups ? groups.size : groups.length)
  if (hasRest && count < visibleCount) drawMoreSoon()
  const hasMore = hasRest && count === visibleCount
  if (isKnown && visible.size === before.visibleGroups.size && hasMore === before.hasMore && !before.error)
    return
  // A group with the same rows keeps its list, and its card is not drawn again.
  for (const [key, rows] of visible) {
    const former = before.visibleGroups.get(key)
    if (former?.length === rows.length && areSame(former, rows)) visible.set(key, former)
  }
  const accept = summaryFilterLabel(filters) && buildProductFilter(filters, question.bills)
  catalogueState.setState({
    products,
    names,
    listed,
    query,
    groupBy: filters.groupBy,
    summed: isKnown ? before.summed : accept ? products.filter(accept) : products,
    visibleGroups: visible,
    hasMore,
    error: null,
  })
}

/** The cards below the screen can wait for the end of the typing: the next letter may replace them all. */
function drawMoreSoon(): void {
  const waitMs = typedAt + AFTER_TYPING_MS - performance.now()
  setTimeout(waitMs > 0 ? drawMoreSoon : refresh, Math.max(waitMs, 20))
}

/** One run at a time; whatever changes meanwhile brings one more. The list that stands stays until the next is whole. */
export async function refresh(): Promise<void> {
  isDue = true
  if (isWorking) return
  isWorking = true
  while (isDue && followers > 0) {
    isDue = false
    const mine = known
    await show(mine).catch(error => {
      console.error('Failed to load products:', error)
      mine.names = mine.bills = undefined
      if (mine === known) catalogueState.setState({ error: 'Failed to load products' })
    })
  }
  isWorking = false
}

/** Keeps `catalogueState` in step with the database and the choices, until the returned function is called. */
export function followCatalogue(rights = { canViewCost: false }): () => void {
  canViewCost = rights.canViewCost
  const stops = [
    followStored(['products', 'stock_movements', 'supplier_bills', 'suppliers', 'categories'], refresh),
    screenState.subscribe((now, before) => {
      if (now.typed !== before.typed) typedAt = performance.now()
      if ((['filters', 'query', 'visibleCount'] as const).every(part => now[part] === before[part])) return
      // The preview must not pass for what was searched for.
      if (!known.answer) catalogueState.setState({ visibleGroups: new Map() })
      void refresh()
    }),
  ]
  followers++
  void refresh()
  return () => {
    followers--
    for (const stop of stops) stop()
  }
}
