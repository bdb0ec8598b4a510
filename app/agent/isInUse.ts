import { isSaleInThisWindow } from '../foundation/saleInProgress'
import { hasUnsavedWork } from '../ui/layers/unsavedWork'

/** Somebody would lose something if this window were reloaded or covered now. */
export function isInUse(): boolean {
  const field = document.activeElement
  const isTyping =
    (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) && field.value !== ''
  // A refund is work too, wherever the focus is.
  const isInDialog = document.querySelector('[role="dialog"][aria-modal="true"]') !== null
  return isSaleInThisWindow() || isTyping || isInDialog || hasUnsavedWork()
}
