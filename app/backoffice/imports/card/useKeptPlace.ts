import { useLayoutEffect, useRef } from 'react'

/** Whoever comes back from a form goes on where he was in the list. */
export function useKeptPlace(isListShown: boolean): void {
  const place = useRef<number>(undefined)
  useLayoutEffect(() => {
    if (!isListShown) {
      scrollTo({ top: 0 })
      return
    }
    if (place.current !== undefined) scrollTo({ top: place.current })
    const keep = () => {
      place.current = scrollY
    }
    window.addEventListener('scroll', keep, { passive: true })
    return () => window.removeEventListener('scroll', keep)
  }, [isListShown])
}
