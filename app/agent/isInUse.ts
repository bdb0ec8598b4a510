import { isSaleInThisWindow } from '../foundation/saleInProgress'

/** Somebody would lose something if this window were reloaded or covered now. */
export function isInUse(): boolean {
  const field = document.activeElement
  const isTyping =
    (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) && field.value !== ''
  return isSaleInThisWindow() || isTyping
}
