import { useEffect, useRef, useState } from 'react'
import { formatBusinessDateYmd } from '../../../common/time/time'
import type { SessionUser } from '../../auth/types'
import { getTodayBranchSalesSummary } from '../../data/sales/todaySummary'
import { onAppEvent } from '../../foundation/events'
import { useBusinessDay } from '../../foundation/useBusinessDay'
import { followStored } from '../../storage/live/followStored'
import { areRecordsComing } from '../../storage/live/useRecordsComing'
import {
  fetchTodaySalesSummary,
  readTodaySalesCache,
  type TodayFigures,
  writeTodaySalesCache,
} from './figures'

/** The server may need a moment until its sums hold the sale that was just announced. */
const AFTER_SALE_MS = [40, 160, 440]
const ON_OTHER_PAGES_MS = 10_000

export interface TodaySalesBannerState {
  from: TodayFigures
  to: TodayFigures
  /** Another one starts the counting again. */
  animKey: number
  updatedAt: number
}

interface Asked {
  user: SessionUser
  page: string
  /** May see sales, which is certain by now. */
  isAllowed: boolean
  isPlatformOwner: boolean
}

const isNothing = ({ total, count, shops }: TodayFigures) => total === 0 && count === 0 && !shops
const isSame = (one: TodayFigures | null, other: TodayFigures) =>
  one?.total === other.total &&
  one.count === other.count &&
  JSON.stringify(one.shops) === JSON.stringify(other.shops)

/** What was sold today: always on the home page, and for a moment elsewhere when it has changed. */
export function useTodaySales({ user, page, isAllowed, isPlatformOwner }: Asked) {
  const { business_id, branch_id } = user
  const scope = JSON.stringify([user.id, business_id, branch_id])
  const last = useRef<{ scope: string; day: string; figures: TodayFigures } | null>(null)
  const [banner, setBanner] = useState<TodaySalesBannerState | null>(null)
  const today = useBusinessDay()
  const isHome = page === 'dashboard'
  const isWatching = isAllowed && page !== 'pos'

  useEffect(() => {
    setBanner(null)
    if (!isWatching) return
    let isCurrent = true
    let timers: ReturnType<typeof setTimeout>[] = []
    let hiding: ReturnType<typeof setTimeout> | undefined
    const known = () =>
      last.current?.scope === scope && last.current.day === today ? last.current.figures : null

    function show(figures: TodayFigures) {
      // Asked for before midnight.
      if (formatBusinessDateYmd() !== today) return
      const from = known() ?? { ...figures, total: 0, count: 0 }
      last.current = { scope, day: today, figures }
      writeTodaySalesCache(scope, branch_id, figures)
      const isNews = !isSame(from, figures)
      setBanner(shown => ({
        from: isNews ? from : figures,
        to: figures,
        animKey: (shown?.animKey ?? 0) + (isNews ? 1 : 0),
        updatedAt: Date.now(),
      }))
      if (isHome) return
      clearTimeout(hiding)
      hiding = setTimeout(() => setBanner(null), ON_OTHER_PAGES_MS)
    }

    /** This device knows only its own branch, and perhaps not yet the sales of the others. */
    async function readLocal() {
      if (await areRecordsComing('books')) return null
      const figures = { ...(await getTodayBranchSalesSummary()), shops: null }
      const before = known()
      const isDoubtful = navigator.onLine && isNothing(figures) && before !== null && !isNothing(before)
      return isDoubtful ? null : figures
    }

    let asked = 0
    let newestAnswered = 0

    async function refresh(isFirst = false) {
      const question = ++asked
      const answer = await fetchTodaySalesSummary(isPlatformOwner ? business_id : null)
      // On a slow line an answer from before the last sale may come after one that holds it.
      if (!isCurrent || question < newestAnswered) return
      if (answer) newestAnswered = question
      if (answer === 'hidden' && !isPlatformOwner) return setBanner(null)
      const isAnswered = answer !== null && answer !== 'hidden' && !(isFirst && isNothing(answer))
      const asksDevice = isFirst || !navigator.onLine
      const figures = isAnswered ? answer : asksDevice ? await readLocal() : null
      if (isCurrent && figures && (isFirst || !isSame(known(), figures))) show(figures)
    }
    const refreshQuietly = (isFirst?: boolean) =>
      void refresh(isFirst).catch(error => console.warn("Today's sales could not be read:", error))
    const refreshAt = (delays: number[]) => {
      for (const timer of timers) clearTimeout(timer)
      timers = delays.map(delay => setTimeout(refreshQuietly, delay))
    }

    if (isHome) {
      const cached = readTodaySalesCache(scope, branch_id) ?? known()
      if (cached) {
        last.current = { scope, day: today, figures: cached }
        show(cached)
      }
      refreshQuietly(true)
    }
    const stops = [
      followStored(['sales', 'sale_items', 'refunds'], () => refreshAt(AFTER_SALE_MS)),
      // Only now do the server's sums hold what was sold here.
      onAppEvent('outboxChange', detail => detail?.sent && refreshAt(AFTER_SALE_MS)),
    ]
    return () => {
      isCurrent = false
      clearTimeout(hiding)
      for (const timer of timers) clearTimeout(timer)
      for (const stop of stops) stop()
    }
  }, [scope, today, branch_id, business_id, isWatching, isHome, isPlatformOwner])

  return { banner, dismiss: () => setBanner(null) }
}
