import { useEffect, useState } from 'react'

interface GrowingWindow<Item> {
  items: readonly Item[]
  initialCount: number
  step: number
  /** While it stays the same, a new list keeps what was scrolled to. */
  resetKey?: unknown
  rootMargin?: string
}

/** How many items of a long list to draw: more each time the marker after the last one comes near the view. */
export function useGrowingWindow<Item>(options: GrowingWindow<Item>) {
  const { items, initialCount, step, resetKey, rootMargin = '600px' } = options
  const [count, setCount] = useState(initialCount)
  const [marker, setMarker] = useState<HTMLElement | null>(null)
  const [last, setLast] = useState({ items, initialCount, resetKey })

  let wanted = count
  if (last.items !== items || last.initialCount !== initialCount || last.resetKey !== resetKey) {
    setLast({ items, initialCount, resetKey })
    const isOtherList = resetKey === undefined ? !hasSameItems(last.items, items) : last.resetKey !== resetKey
    if (isOtherList || last.initialCount !== initialCount) {
      wanted = initialCount
      setCount(wanted)
    }
  }
  const shown = Math.min(wanted, items.length)
  const canObserve = typeof IntersectionObserver === 'function'
  const growBy = (now: number) => Math.min(now + step, Math.max(items.length, initialCount))

  const [root, setRoot] = useState<HTMLElement | null>()
  useEffect(() => {
    if (!marker || !canObserve) return
    // It reports once the page is laid out. Asked before, the browser would lay it out for the answer alone.
    const laidOut = new IntersectionObserver(() => {
      laidOut.disconnect()
      setRoot(scrollAreaOf(marker))
    })
    laidOut.observe(marker)
    return () => laidOut.disconnect()
  }, [marker])

  // Watched anew after each step: a marker that is still near gives no further report by itself.
  useEffect(() => {
    if (!marker) return
    const grow = () => setCount(growBy)
    if (canObserve && root === undefined) return
    if (!canObserve) return growOnScroll(marker, Number.parseFloat(rootMargin) || 0, grow)
    const observer = new IntersectionObserver(seen => seen.some(entry => entry.isIntersecting) && grow(), {
      root,
      rootMargin,
    })
    observer.observe(marker)
    return () => observer.disconnect()
  }, [marker, root, shown, items.length, step, rootMargin])

  return {
    shown,
    hasMore: shown < items.length,
    marker: setMarker,
    canObserve,
    showMore: () => setCount(growBy),
  }
}

function hasSameItems(before: readonly unknown[], now: readonly unknown[]) {
  return (
    before === now || (before.length === now.length && now.every((item, index) => item === before[index]))
  )
}

/** A margin counts only from the area that scrolls; from the page's edge it would not reach into that area. */
export function scrollAreaOf(element: HTMLElement): HTMLElement | null {
  for (let area = element.parentElement; area; area = area.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(area).overflowY)) return area === document.body ? null : area
  }
  return null
}

function growOnScroll(marker: HTMLElement, margin: number, grow: () => void) {
  let frame = 0
  function look() {
    frame = 0
    const height = window.visualViewport?.height ?? window.innerHeight
    if (marker.getBoundingClientRect().top <= height + margin) grow()
  }
  const lookSoon = () => {
    frame ||= requestAnimationFrame(look)
  }
  lookSoon()
  window.addEventListener('scroll', lookSoon, true)
  window.addEventListener('resize', lookSoon)
  return () => {
    cancelAnimationFrame(frame)
    window.removeEventListener('scroll', lookSoon, true)
    window.removeEventListener('resize', lookSoon)
  }
}
