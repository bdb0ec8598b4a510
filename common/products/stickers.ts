import type { AnyProduct } from '../records/fields/products'
import { readNumber } from '../text/numbers'

export const readCount = (count: unknown) => Math.max(0, Math.floor(readNumber(count) ?? 0))

/** Devices have written the status in many ways. Without one, the count decides. */
export function hasPendingStickers({ barcode_sticker_status, barcode_sticker_count }: AnyProduct): boolean {
  const status = String(barcode_sticker_status ?? '')
    .trim()
    .toLowerCase()
  if (['', 'null', 'undefined'].includes(status)) return readCount(barcode_sticker_count) > 0
  return ['pending', 'processing', 't', 'true', '1'].includes(status)
}

/** The count of a product that needs no stickers is a leftover. */
export const pendingStickersOf = (product: AnyProduct) =>
  hasPendingStickers(product) ? readCount(product.barcode_sticker_count) : 0

export const stickerBatchOf = (product: AnyProduct) => String(product.barcode_sticker_batch ?? '').trim()

/** Whether a change is a print or a cancel, which says how many stickers it took off. */
export const takesStickers = (changes: AnyProduct) =>
  stickerBatchOf(changes) !== '' && changes.barcode_last_print_count !== undefined

/** What a print or a cancel of `count` stickers leaves. Those of goods that came meanwhile go on waiting. */
export function stickersAfter(
  product: AnyProduct,
  batch: string,
  count: number,
  end: 'printed' | 'cancelled',
) {
  const left = Math.max(0, pendingStickersOf(product) - count)
  return {
    barcode_sticker_status: left > 0 ? 'pending' : end,
    barcode_sticker_count: left,
    barcode_sticker_batch: batch,
    barcode_last_print_count: count,
  }
}

/** New goods need stickers, beside those that still wait. The batch of a finished print says nothing about them. */
export function stickersWith(product: AnyProduct, added: number) {
  return {
    barcode_sticker_status: 'pending',
    barcode_sticker_count: pendingStickersOf(product) + added,
    barcode_sticker_batch: (hasPendingStickers(product) && stickerBatchOf(product)) || null,
  }
}
