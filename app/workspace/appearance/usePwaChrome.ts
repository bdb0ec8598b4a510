import { useEffect } from 'react'
import type { Theme } from './variables'

/** The bar of the phone or window around the page takes the page's colour. */
export function usePwaChrome(theme: Theme): void {
  useEffect(() => {
    const entry = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')
    if (!entry) return
    const before = entry.content
    entry.content = theme === 'light' ? '#ffffff' : '#000000'
    return () => {
      if (before) entry.content = before
    }
  }, [theme])
}
