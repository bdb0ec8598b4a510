import { useLayoutEffect } from 'react'
import { onAppEvent } from '../../../foundation/events'

let place = 0
onAppEvent('scopeChanged', () => {
  place = 0
})

/** Whoever comes back finds the list where he left it, or at its top, where a product stands that he has saved. */
export function useScrollPlace(isActive: boolean): void {
  useLayoutEffect(() => {
    if (!isActive) return
    if (sessionStorage.getItem('productsViewUpdated') === 'true') place = 0
    sessionStorage.removeItem('productsViewUpdated')
    scrollTo({ top: place, behavior: 'instant' })
    const note = () => {
      place = scrollY
    }
    addEventListener('scroll', note, { passive: true })
    return () => removeEventListener('scroll', note)
  }, [isActive])
  // The next page begins at its own top.
  useLayoutEffect(() => () => scrollTo({ top: 0, behavior: 'instant' }), [])
}
