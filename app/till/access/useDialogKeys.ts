import { type RefObject, useEffect, useEffectEvent } from 'react'
import { isNewestLayer } from '../../ui/layers/layers'

/**
 * The keys of the dialog around an element, wherever the focus is: a button that is disabled while something is
 * checked loses it. The answer says whether the key meant something.
 */
export function useDialogKeys(inside: RefObject<HTMLElement | null>, press: (key: string) => boolean): void {
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const dialog = inside.current?.closest('[data-management-dialog]')
    const isShortcut = event.ctrlKey || event.altKey || event.metaKey || event.repeat
    if (!dialog || !isNewestLayer(dialog) || isShortcut) return
    if (press(event.key)) event.preventDefault()
  })
  useEffect(() => {
    const listen = (event: KeyboardEvent) => onKey(event)
    window.addEventListener('keydown', listen)
    return () => window.removeEventListener('keydown', listen)
  }, [])
}
