/*
 * Tells from the last and the next view which way a change of page goes, and plays short
 * animations on parts of the workspace. The last view is kept in a ref, so it survives renders
 * without causing one. The caller attaches the returned ref to an element around those parts;
 * without it no part is found and nothing plays.
 */
import { useLayoutEffect, useRef } from 'react'
import { prefersReducedMotion } from '../foundation/performance'

const EASING = 'cubic-bezier(.22,.65,.25,1)'
const STILL_PAGES = ['pos', 'customerDisplay']

export interface View {
  page: string
  /** What the page shows inside itself, see `Heading`. */
  subView: string | null
}

/** +1: deeper into the application, -1: back towards the home page, 0: no motion. */
export function directionOf(from: View, to: View): -1 | 0 | 1 {
  if (from.page === to.page && from.subView === to.subView) return 0
  if (STILL_PAGES.includes(from.page) || STILL_PAGES.includes(to.page)) return 0
  // Changing from one account straight to another is not a closing: "Nimal" to "Kamala" on the
  // same page gives 1.
  const isSubViewClosed = from.page === to.page && from.subView !== null && to.subView === null
  return to.page === 'dashboard' || isSubViewClosed ? -1 : 1
}

/** Page and header fade and slide in, from the side where the person comes from. */
export function usePageTransition({ page, subView }: View, { isStill = false, speed = 1 } = {}) {
  const frame = useRef<HTMLDivElement>(null)
  const shown = useRef<View>({ page, subView })

  // A layout effect starts the animations before the browser paints, so the new page is not seen
  // at full strength first.
  useLayoutEffect(() => {
    const direction = directionOf(shown.current, { page, subView })
    // Stored before the early return, so that a change without motion still becomes the starting
    // point of the next one.
    shown.current = { page, subView }
    const isSpared = isStill || prefersReducedMotion() || document.hidden
    if (!direction || isSpared || document.querySelector('.pos-reduce-motion')) return

    const playing: Animation[] = []
    // A higher speed shortens the time: 520 ms at speed 2 takes 260 ms. A part that is not on the
    // page is skipped.
    const play = (selector: string, ms: number, from: Keyframe, to: Keyframe = {}) => {
      const element = frame.current?.querySelector(selector)
      const keyframes = [from, { opacity: 1, ...to }]
      if (element) playing.push(element.animate(keyframes, { duration: ms / speed, easing: EASING }))
    }
    play('.dashboard-main', 520, { opacity: 0.2 })
    // Going deeper starts 16px to the right, going back 16px to the left.
    play('[data-page-heading]', 600, { opacity: 0, translate: `${16 * direction}px` }, { translate: '0px' })
    play(
      '.workspace-header__menu svg',
      560,
      { opacity: 0.4, rotate: `${-12 * direction}deg`, scale: 0.86 },
      { rotate: '0deg', scale: 1 },
    )
    play('.workspace-header__actions', 480, { opacity: 0.25 })

    // Cancelling drops the keyframes at once, so the parts stand in their normal style when the
    // tab is hidden or the next change begins.
    const stop = () => {
      for (const animation of playing) animation.cancel()
    }
    document.addEventListener('visibilitychange', stop)
    return () => {
      document.removeEventListener('visibilitychange', stop)
      stop()
    }
  }, [page, subView, isStill, speed])

  return frame
}
