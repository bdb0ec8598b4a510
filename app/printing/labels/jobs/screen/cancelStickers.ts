/*
 * Cancels pending products in the local store, one at once or a selection after a confirmation,
 * and reports the result as a toast. Failures are logged and shown here and do not reach the
 * caller, so a resolved promise does not prove that anything was cancelled.
 */
import type { LabelProduct } from '../../../../data/stickers/pendingStickers'
import { cancelItemsLocal } from '../../../../data/stickers/stickerWrites'
import { confirmDialog } from '../../../../ui/layers/confirmDialog'
import { messageOf, showLabelToast } from '../showLabelToast'

export async function cancelStickerProduct({ id }: LabelProduct): Promise<void> {
  try {
    // The write is awaited inside the message, so success is announced only once there is a batch
    // to name.
    showLabelToast(`Cancelled — batch ${await cancelItemsLocal([id])}`, 'success', 5_000)
  } catch (error) {
    console.error('[V3] cancel single product:', error)
    showLabelToast('Failed to cancel product', 'error')
  }
}

export async function cancelSelectedStickers(products: readonly LabelProduct[]): Promise<void> {
  const isWanted = await confirmDialog({
    title: `Cancel ${products.length} selected item(s)?`,
    text: 'They will be removed from pending and marked cancelled.',
    confirm: 'Cancel stickers',
    cancel: 'Keep',
    danger: true,
  })
  if (!isWanted) return
  try {
    // The ids go in one call, so the whole selection shares one batch.
    const batch = await cancelItemsLocal(products.map(product => product.id))
    showLabelToast(`Cancelled ${products.length} item(s) — batch ${batch}`, 'success', 5_000)
  } catch (error) {
    console.error('[V3] cancel selected:', error)
    showLabelToast(`Failed to cancel: ${messageOf(error, 'Unknown error')}`, 'error', 5_000)
  }
}
