import { useEffect } from 'react'
import { whenIdle } from '../foundation/whenIdle'

/** Publishes what an on-screen keyboard leaves of the window, so that nothing ends up behind it. */
export function useVisibleViewport(): void {
  useEffect(() => {
    const viewport = window.visualViewport
    if (!viewport) return
    const { style } = document.documentElement
    let frame = 0
    const publish = () => {
      frame = 0
      // Both are read first: after a change the browser would lay the page out anew to tell the other one.
      const { height, offsetTop } = viewport
      style.setProperty('--dashboard-viewport-height', `${Math.round(height)}px`)
      style.setProperty('--dashboard-viewport-top', `${Math.round(offsetTop)}px`)
    }
    const onChange = () => {
      frame ||= requestAnimationFrame(publish)
    }
    // Not while the page is drawn for the first time.
    const stopWaiting = whenIdle(publish, { atLatestMs: 1_000, otherwiseMs: 300 })
    viewport.addEventListener('resize', onChange)
    viewport.addEventListener('scroll', onChange)
    return () => {
      stopWaiting()
      cancelAnimationFrame(frame)
      viewport.removeEventListener('resize', onChange)
      viewport.removeEventListener('scroll', onChange)
    }
  }, [])
}
