import { useLayoutEffect } from 'react'
import { onProductsChange } from '../../../data/products/productCache'
import { onAppEvent } from '../../../foundation/events'

let place = 0
/** A product was made while the list was not in front. */
let hasNews = false

onAppEvent('scopeChanged', () => {
  place = 0
})
onProductsChange(({ replacements = [] }) => {
  hasNews ||= replacements.some(({ previous, next }) => !previous && next && !next.server_id)
})

/** Where the page will stand when the list is shown again. */
export const placeOfReturn = () => (hasNews ? 0 : place)

/** Whoever comes back finds the list where he left it, or at its top when he has added a product, which stands there. */
export function useScrollPlace(isActive: boolean): void {
  useLayoutEffect(() => {
    if (!isActive) return
    place = placeOfReturn()
    scrollTo({ top: place, behavior: 'instant' })
    const note = () => {
      place = scrollY
    }
    addEventListener('scroll', note, { passive: true })
    return () => {
      removeEventListener('scroll', note)
      hasNews = false
    }
  }, [isActive])
  // The next page begins at its own top.
  useLayoutEffect(() => () => scrollTo({ top: 0, behavior: 'instant' }), [])
}
