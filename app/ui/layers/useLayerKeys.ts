import { type RefObject, useEffectEvent, useLayoutEffect } from 'react'
import { isNewestLayer } from './layers'

/**
 * Hears the keys while the dialog around an element is the newest layer, wherever the focus is. `isFirst`: before the
 * control that has it.
 */
export function useLayerKeys(
  inside: RefObject<HTMLElement | null>,
  hear: (event: KeyboardEvent) => void,
  { isFirst = false } = {},
): void {
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const dialog = inside.current?.closest('[data-management-dialog]')
    const isShortcut = event.ctrlKey || event.altKey || event.metaKey
    // The till stays loaded behind other pages, and its dialogs with it.
    if (dialog && isNewestLayer(dialog) && !dialog.closest('[inert]') && !isShortcut) hear(event)
  })
  // In the moment in which the dialog takes the focus: on a busy device the first key comes before later effects.
  useLayoutEffect(() => {
    const listen = (event: KeyboardEvent) => onKey(event)
    window.addEventListener('keydown', listen, isFirst)
    return () => window.removeEventListener('keydown', listen, isFirst)
  }, [isFirst])
}
