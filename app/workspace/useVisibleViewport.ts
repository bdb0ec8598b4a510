import { useEffect } from 'react'

/** Publishes what an on-screen keyboard leaves of the window, so that nothing ends up behind it. */
export function useVisibleViewport(): void {
  useEffect(() => {
    const viewport = window.visualViewport
    if (!viewport) return
    const { style } = document.documentElement
    let frame = 0
    const publish = () => {
      frame = 0
      style.setProperty('--dashboard-viewport-height', `${Math.round(viewport.height)}px`)
      style.setProperty('--dashboard-viewport-top', `${Math.round(viewport.offsetTop)}px`)
    }
    const onChange = () => {
      frame ||= requestAnimationFrame(publish)
    }
    publish()
    viewport.addEventListener('resize', onChange)
    viewport.addEventListener('scroll', onChange)
    return () => {
      cancelAnimationFrame(frame)
      viewport.removeEventListener('resize', onChange)
      viewport.removeEventListener('scroll', onChange)
    }
  }, [])
}
