import { showToast } from '../foundation/events'
import { isDialogOpen, onLayerClosed } from '../ui/layers/layers'

const PATIENCE_MS = 10_000

/**
 * Opens a page that somebody asked for from outside, such as by a notification. While a dialog is open it waits: the
 * page would lie under it, or take along what is typed there. Whoever works on for longer is left in peace.
 */
export function openAfterDialogs(title: string, open: () => void): () => void {
  if (!isDialogOpen()) {
    open()
    return () => {}
  }
  const advice = `Close what is open here to see "${title}".`
  showToast(advice, { duration: PATIENCE_MS })
  const giveUp = onLayerClosed(() => {
    if (isDialogOpen()) return
    giveUp()
    // The same words again take the place of the first, and leave at once.
    showToast(advice, { duration: 0 })
    open()
  })
  setTimeout(giveUp, PATIENCE_MS)
  return giveUp
}
