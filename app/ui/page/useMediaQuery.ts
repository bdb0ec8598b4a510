/*
 * Tells a component whether a media query matches, and draws it again when the answer changes.
 */
import { useMemo, useSyncExternalStore } from 'react'

export function useMediaQuery(query: string): boolean {
  // Subscribing and reading use this same object until the query changes.
  const media = useMemo(() => matchMedia(query), [query])
  return useSyncExternalStore(
    changed => {
      media.addEventListener('change', changed)
      return () => media.removeEventListener('change', changed)
    },
    () => media.matches,
  )
}
