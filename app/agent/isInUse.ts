import { isSaleInThisWindow } from '../foundation/saleInProgress'

/** Somebody would lose something if this window were reloaded or covered now. */
export function isInUse(): boolean {
  const field = document.activeElement
  const isTyping =
    (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) && field.value !== ''
  // A half-filled form or a refund is work too, wherever the focus is. A page marks itself by `data-unsaved`.
  const hasWork = document.querySelector('[role="dialog"][aria-modal="true"], [data-unsaved]') !== null
  return isSaleInThisWindow() || isTyping || hasWork
}
