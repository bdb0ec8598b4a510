import { useEffect, useState } from 'react'
import { scrollAreaOf } from '../../../ui/lists/useGrowingWindow'

/** Whether the element that gets the ref has ever come this near to what is in sight. */
export function useIsNear(rootMargin: string) {
  const [element, setElement] = useState<HTMLElement | null>(null)
  const [isNear, setNear] = useState(typeof IntersectionObserver !== 'function')
  useEffect(() => {
    if (!element || isNear) return
    const observer = new IntersectionObserver(
      seen => seen.some(entry => entry.isIntersecting) && setNear(true),
      { root: scrollAreaOf(element), rootMargin },
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [element, isNear, rootMargin])
  return [isNear, setElement] as const
}
