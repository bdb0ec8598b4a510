import { isSaleInThisWindow } from '../foundation/saleInProgress'

/** Somebody would lose something if this window were reloaded or covered now. */
export function isInUse(): boolean {
  const field = document.activeElement
  const isTyping =
    (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) && field.value !== ''
  // A half-filled form or a refund is work too, wherever the focus is.
  const hasDialog = document.querySelector('[role="dialog"][aria-modal="true"]') !== null
  return isSaleInThisWindow() || isTyping || hasDialog
}
