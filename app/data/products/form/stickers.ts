import { DEFAULT_STICKER_THRESHOLD } from './formSettings'

/** Each new piece gets a sticker. Above the threshold the user says how many. */
export function computeInitialStickerCount({ qty = 0, stickerThreshold = DEFAULT_STICKER_THRESHOLD }): {
  stickerCount: number
  needsPrompt: boolean
} {
  if (!(qty > 0)) return { stickerCount: 0, needsPrompt: false }
  const needsPrompt = qty > (stickerThreshold || DEFAULT_STICKER_THRESHOLD)
  return { stickerCount: needsPrompt ? 0 : Math.floor(qty), needsPrompt }
}

/** Undefined leaves the status as it is. What the old stickers say is no longer true, so they are printed again. */
export function stickerStatusForEdit({
  barcodeStickerPrinted,
  editMeta,
}: {
  barcodeStickerPrinted?: boolean
  editMeta?: { barcode_sticker_count?: unknown; barcode_sticker_status?: unknown } | null
}): 'printed' | 'pending' | undefined {
  if (barcodeStickerPrinted) return 'printed'
  const wasPrinted =
    editMeta?.barcode_sticker_status === 'printed' && Number(editMeta.barcode_sticker_count) > 0
  return wasPrinted ? 'pending' : undefined
}
