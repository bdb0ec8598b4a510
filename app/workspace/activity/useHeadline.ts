/*
 * Gives a component the newest activity line and the number of unread ones. One read is set for
 * shortly after mounting, and the followed feed can call for more. A read compares its page with
 * the one kept from the read before, so the first to succeed yields a head but no news.
 */
import { useEffect, useState } from 'react'
import {
  ACTIVITY_PAGE_SIZE,
  type ActivityPage,
  fillStockProductNames,
  followActivity,
  loadActivityPage,
} from './feed'
import { ALL } from './filters'
import type { ActivityItem } from './items'
import { countOf, headOf, newsOf } from './news'

const MOST_UNREAD = 99
/** The page comes first. */
const FIRST_READ_IN_MS = 200
/** A device that catches up brings history, not news. Generous, since the clocks of two tills differ. */
const HISTORY_MS = 10 * 60_000

interface Headline {
  isLoaded: boolean
  head?: ActivityItem
  unread: number
  /** How often something new has come. */
  arrivals: number
}

/** The newest line, and how many have come while the panel was closed. */
export function useHeadline(isPanelOpen: boolean): Headline {
  const [headline, setHeadline] = useState<Headline>({ isLoaded: false, unread: 0, arrivals: 0 })
  // Set while rendering, so React renders again at once and the old number is not shown; the test
  // for more than 0 ends the loop.
  if (isPanelOpen && headline.unread > 0) setHeadline({ ...headline, unread: 0 })

  useEffect(() => {
    const sinceMs = Date.now() - HISTORY_MS
    let former: ActivityPage | undefined
    let newestRead = 0

    async function read(): Promise<void> {
      // Reads may overlap. One that is no longer the newest drops its result before it touches
      // former or the headline.
      const thisRead = ++newestRead
      const newsIn = ({ items }: ActivityPage) => (former ? newsOf(former, items, sinceMs) : [])
      try {
        let page = await loadActivityPage(ALL, ACTIVITY_PAGE_SIZE)
        // A page full of news may have more behind it, so a longer one is read to count further.
        if (newsIn(page).length === ACTIVITY_PAGE_SIZE) page = await loadActivityPage(ALL, MOST_UNREAD)
        const newest = headOf(page.items)
        const [head] = newest ? await fillStockProductNames([newest]) : []
        if (thisRead !== newestRead) return
        const count = countOf(newsIn(page), page.items)
        former = page
        setHeadline(({ unread, arrivals }) => ({
          isLoaded: true,
          head,
          unread: Math.min(MOST_UNREAD, unread + count),
          arrivals: arrivals + Math.sign(count),
        }))
      } catch (error) {
        console.warn('[ActivityBar] Local activity feed failed:', error)
        setHeadline(shown => ({ ...shown, isLoaded: true }))
      }
    }

    const timer = setTimeout(read, FIRST_READ_IN_MS)
    const stop = followActivity(read, ALL)
    return () => {
      // A read that is still loading then finds itself outdated and leaves the headline alone.
      newestRead++
      clearTimeout(timer)
      stop()
    }
  }, [])

  return headline
}
