import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { authService } from '../../../auth/authService'
import { readUserNames } from '../../../data/records/userNames'
import { isStockInMovement, type StockMovement } from '../../../data/stock/stockMovement'
import { serverIdOf } from '../../../storage/database/records'
import { useLive } from '../../../storage/live/useLive'
import { repairRowsByIds } from '../../../sync/integrity/repairRows'
import { hydrateOfflineUsersFromServer } from '../../../sync/service/offlineUsers'
import { HISTORY_KINDS, readHistory, userIdOf, whoMoved } from './readHistory'

type HistoryTab = 'all' | 'in' | 'out'
export type History = ReturnType<typeof useStockHistory>

const PAGE = 3
/** Sales are read this many at a time, ahead of the rows that are shown. */
const SALES_AT_ONCE = 24
const NO_ROWS: readonly StockMovement[] = []

const BELONGS: Record<HistoryTab, (row: StockMovement) => boolean> = {
  all: () => true,
  in: isStockInMovement,
  out: row => String(row.movement_type).toLowerCase() === 'out',
}

/** The history of a product in three tabs, each of which grows a few rows at a time. */
export function useStockHistory(productId: number | string) {
  const [tab, setTab] = useState<HistoryTab>('all')
  const [counts, setCounts] = useState({ all: PAGE, in: PAGE, out: PAGE })
  const sales = Math.ceil((Math.max(counts.all, counts.out) + PAGE) / SALES_AT_ONCE) * SALES_AT_ONCE
  const { data, forms } = useLive(HISTORY_KINDS, () => readHistory(productId, sales), productId)
  const rows = data?.rows ?? NO_ROWS
  // As part of the question it would empty the list for a moment.
  const readAgain = useEffectEvent(forms.onRetry)
  useEffect(() => {
    if (sales > SALES_AT_ONCE) readAgain()
  }, [sales])

  function pageOf(id: HistoryTab) {
    const ofTab = rows.filter(BELONGS[id])
    const hasMore = ofTab.length > counts[id] || (id !== 'in' && data?.hasMoreSales === true)
    return { shown: ofTab.slice(0, counts[id]), hasMore }
  }
  const pages = { all: pageOf('all'), in: pageOf('in'), out: pageOf('out') }
  useMissingFigures(rows, productId)

  return {
    rows,
    pages,
    forms,
    tab,
    setTab,
    userNames: useUserNames(pages[tab].shown),
    showMore() {
      if (pages[tab].hasMore) setCounts({ ...counts, [tab]: counts[tab] + PAGE })
    },
  }
}

/** Asks the server, once each, for movements that lack the stock before and after. */
function useMissingFigures(rows: readonly StockMovement[], productId: number | string) {
  const tried = useRef(new Set<number>())
  useEffect(() => {
    const ids = rows
      .filter(row => row.source !== 'sale_item' && (row.stock_before == null || row.stock_after == null))
      .map(serverIdOf)
      .filter(id => id > 0 && !tried.current.has(id))
    if (ids.length === 0 || !navigator.onLine) return
    for (const id of ids) tried.current.add(id)
    repairRowsByIds('stock_movements', ids)
      .then(() => repairRowsByIds('products', [productId]))
      .catch(error => console.warn('[StockHistory] Could not repair missing stock values:', error))
  }, [rows, productId])
}

/** Somebody who is new in the business is asked of the server, once. */
function useUserNames(shown: readonly StockMovement[]) {
  const names = useLive(['users', 'employees'], () => readUserNames({ ...authService.user })).data
  const wasAsked = useRef(false)
  const isIncomplete = names !== undefined && shown.some(row => userIdOf(row) && !whoMoved(row, names))
  useEffect(() => {
    if (!isIncomplete || wasAsked.current) return
    wasAsked.current = true
    void hydrateOfflineUsersFromServer({ force: true })
  }, [isIncomplete])
  return names
}
