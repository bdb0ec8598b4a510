import { useEffect } from 'react'

/** A window that shrinks by less has only shown a bar of the browser. */
const LEAST_KEYBOARD_PX = 150
const GAP_PX = 15

/** Says in `--pae-actions-kb` how far the save bar must rise to stand above a device's own keyboard. */
export function useKeyboardLift(isFollowed: boolean): void {
  useEffect(() => {
    const viewport = window.visualViewport
    if (!viewport || !isFollowed) return
    const { style } = document.documentElement
    const measure = () => {
      // Against the page's own height: a window that was made smaller, or a phone that was turned, has no keyboard.
      const lift = window.innerHeight - viewport.height * viewport.scale
      const px = lift > LEAST_KEYBOARD_PX ? Math.max(0, lift - viewport.offsetTop + GAP_PX) : 0
      style.setProperty('--pae-actions-kb', `${px}px`)
    }
    viewport.addEventListener('resize', measure)
    viewport.addEventListener('scroll', measure)
    return () => {
      viewport.removeEventListener('resize', measure)
      viewport.removeEventListener('scroll', measure)
      style.removeProperty('--pae-actions-kb')
    }
  }, [isFollowed])
}
