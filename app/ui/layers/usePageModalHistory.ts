import { useEffectEvent, useLayoutEffect, useRef } from 'react'
import { type Dismissal, openLayer } from './layers'

interface PageModalHistory {
  page: string
  /** The beginning of the `__modal` mark of this page's history entries, for example "customers-ovl-". */
  modalPrefix: string
  /** How many layers are open now, not counting `Dialog`s: those take Back by themselves. */
  overlayDepth: number
  /** Closes the newest layer on Back. */
  tryDismiss: () => Dismissal
}

/** Lets Back close the open layers of a page (a detail view, a filter panel) one by one before it leaves the page. */
export function usePageModalHistory({ page, modalPrefix, overlayDepth, tryDismiss }: PageModalHistory) {
  const onBack = useEffectEvent(tryDismiss)
  const removers = useRef<(() => void)[]>([])

  useLayoutEffect(() => {
    const open = removers.current
    while (open.length > overlayDepth) open.pop()?.()
    while (open.length < overlayDepth)
      open.push(openLayer({ page, mark: modalPrefix, onBack: () => onBack() }))
  }, [page, modalPrefix, overlayDepth])

  useLayoutEffect(() => {
    const open = removers.current
    return () => {
      while (open.length) open.pop()?.()
    }
  }, [])
}
