import { useEffect, useEffectEvent } from 'react'

const OWN = '[data-money-pad], [data-money-field]'
const CONTROL = 'input, textarea, select, button, a, label, [role="button"], [role="option"]'
/** A finger that goes farther is scrolling. */
const TAP_WITHIN_PX = 16

const isIn = (selector: string, { target }: Event) => target instanceof Element && !!target.closest(selector)

/** Tells of taps beside the keypad and its fields: on another control, which the keyboard may reach too, or on nothing. */
export function useTapsOutside(handlers: { onControl: () => void; onNothing: () => void }): void {
  const onControl = useEffectEvent(handlers.onControl)
  const onNothing = useEffectEvent(handlers.onNothing)

  useEffect(() => {
    const listening = new AbortController()
    const listen = <Name extends keyof DocumentEventMap>(
      name: Name,
      listener: (event: DocumentEventMap[Name]) => void,
    ) => document.addEventListener(name, listener, { capture: true, signal: listening.signal })
    let press: PointerEvent | null = null

    listen('pointerdown', event => {
      press = isIn(OWN, event) ? null : event
    })
    listen('pointerup', event => {
      const isTap = press && Math.hypot(event.x - press.x, event.y - press.y) <= TAP_WITHIN_PX
      press = null
      if (!isTap || isIn(OWN, event)) return
      if (isIn(CONTROL, event)) onControl()
      else onNothing()
    })
    // The field keeps the focus under a tap on a key or on nothing.
    listen('mousedown', event => {
      if (isIn('[data-money-pad]', event) || !isIn(CONTROL, event)) event.preventDefault()
    })
    listen('focusin', event => {
      const isServed = isIn('[data-money-field] input:not([readonly]), [data-money-pad]', event)
      if (!isServed && isIn(CONTROL, event)) onControl()
    })
    return () => listening.abort()
  }, [])
}
