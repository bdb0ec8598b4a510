import { type RefObject, useLayoutEffect } from 'react'

/**
 * Keeps an open dialog inside the part of the screen that an on-screen keyboard leaves free, and the focused field
 * of its scrolling body in view. The style sheet reads the two variables.
 */
export function useDialogViewport(
  isOpen: boolean,
  dialog: RefObject<HTMLElement | null>,
  bodySelector: string,
) {
  useLayoutEffect(() => {
    const element = dialog.current
    if (!isOpen || !element) return
    const viewport = window.visualViewport
    let frame = 0

    function measure() {
      element?.style.setProperty('--dialog-viewport-height', `${viewport?.height ?? window.innerHeight}px`)
      element?.style.setProperty('--dialog-viewport-top', `${viewport?.offsetTop ?? 0}px`)
    }
    function onResize() {
      measure()
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => {
        const focused = document.activeElement
        if (element?.querySelector(bodySelector)?.contains(focused))
          focused?.scrollIntoView({ block: 'nearest' })
      })
    }

    measure()
    viewport?.addEventListener('scroll', measure)
    viewport?.addEventListener('resize', onResize)
    window.addEventListener('resize', onResize)
    return () => {
      viewport?.removeEventListener('scroll', measure)
      viewport?.removeEventListener('resize', onResize)
      window.removeEventListener('resize', onResize)
      cancelAnimationFrame(frame)
    }
  }, [isOpen, dialog, bodySelector])
}
