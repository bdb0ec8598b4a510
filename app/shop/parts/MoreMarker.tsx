import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'

interface MoreMarkerProps {
  /** How many are shown above: a marker that is still in sight after more have come asks again. */
  shown: number
  onNear: () => void
  when: IntersectionObserverInit
  children: ReactNode
}

/** The end of a list that grows. */
export function MoreMarker({ shown, onNear, when: { rootMargin, threshold }, children }: MoreMarkerProps) {
  const marker = useRef<HTMLDivElement>(null)
  const tell = useEffectEvent(onNear)
  useEffect(() => {
    if (!marker.current || shown === 0) return
    const observer = new IntersectionObserver(entries => entries.at(-1)?.isIntersecting && tell(), {
      rootMargin,
      threshold,
    })
    observer.observe(marker.current)
    return () => observer.disconnect()
  }, [shown, rootMargin, threshold])
  return (
    <div ref={marker} className="grid min-h-14 place-items-center text-sm text-muted [overflow-anchor:none]">
      {children}
    </div>
  )
}
