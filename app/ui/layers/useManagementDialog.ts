import { useEffectEvent, useLayoutEffect, useMemo } from 'react'
import { focusableIn, type Layer, openLayer } from './layers'
import { lockScroll } from './scrollLock'

/**
 * Makes the element marked `data-management-dialog={id}` modal while an id is given: the focus moves into it, stays
 * there and returns afterwards; Escape closes it; the page behind it stands still. `Dialog` does this by itself,
 * and with `back` takes the Back button too.
 */
export function useManagementDialog(
  id: string | null | undefined,
  close: () => void,
  back?: Pick<Layer, 'onBack' | 'isBusy' | 'page' | 'mark'>,
) {
  const onEscape = useEffectEvent(close)
  const onBack = useEffectEvent(() => back?.onBack?.() ?? false)
  const isBusy = useEffectEvent(() => back?.isBusy?.() ?? false)
  // Read before the dialog is drawn: a field in it may take the focus by itself.
  const focusedBefore = useMemo(() => document.activeElement, [id])
  const { page, mark } = back ?? {}
  const takesBack = back?.onBack !== undefined

  // Before anything else runs: what follows the closing must find the focus where it was.
  useLayoutEffect(() => {
    const element = id
      ? document.querySelector<HTMLElement>(`[data-management-dialog="${CSS.escape(id)}"]`)
      : null
    if (!element) return
    const hasFocus = element.contains(document.activeElement)
    const returnTo = hasFocus ? focusedBefore : document.activeElement
    const unlock = lockScroll(element.closest<HTMLElement>('.dashboard-main') ?? document.documentElement)
    const remove = openLayer({
      element,
      page,
      mark,
      onEscape: () => onEscape(),
      onBack: takesBack ? () => onBack() : undefined,
      isBusy: () => isBusy(),
    })
    if (!hasFocus) {
      // While it has nothing to focus yet, what is typed must not go into the field behind it.
      element.tabIndex = -1
      const first = focusableIn(element)[0] ?? element
      first.focus()
    }
    return () => {
      remove()
      unlock()
      if (returnTo instanceof HTMLElement && returnTo.isConnected) returnTo.focus()
    }
  }, [id, focusedBefore, page, mark, takesBack])
}
