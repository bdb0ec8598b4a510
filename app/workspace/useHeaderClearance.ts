import { useCallback } from 'react'

const GAP_PX = 10

/** Tells the page how much room the floating header takes, which follows its content and the size of the text. */
export function useHeaderClearance() {
  return useCallback((header: HTMLElement | null) => {
    if (!header) return
    const { style } = document.documentElement
    const measure = () => {
      const { bottom, height } = header.getBoundingClientRect()
      if (height) style.setProperty('--dashboard-header-clearance', `${Math.ceil(bottom + GAP_PX)}px`)
      else style.removeProperty('--dashboard-header-clearance')
    }
    // It is called for the first time once the page is laid out, which costs nothing more then.
    const observer = new ResizeObserver(measure)
    observer.observe(header)
    return () => {
      observer.disconnect()
      style.removeProperty('--dashboard-header-clearance')
    }
  }, [])
}
