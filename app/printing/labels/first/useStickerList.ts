/*
 * Keeps the list of products that wait for stickers and which of them are chosen. The choice is
 * held as keys and the chosen rows are worked out from the current ones, so a changed count is
 * seen at once.
 */
import { useState } from 'react'
import { getPendingBarcodeProducts, type PendingStickerItem } from '../../../data/stickers/pendingStickers'
import { usePendingRows } from '../jobs/screen/usePendingStickers'
import { tell } from '../jobs/tell'

/** The products that wait for stickers, of which all begin chosen. */
export function useStickerList() {
  const { rows, forms, setCount } = usePendingRows(() => tell('Update failed', 'error'))
  // Null means that nothing was chosen yet. An empty set is a choice too, and is not filled again.
  const [keys, setKeys] = useState<ReadonlySet<string> | null>(null)
  const select = (chosen: readonly { key: string }[]) => setKeys(new Set(chosen.map(row => row.key)))
  if (!keys && rows.length > 0) select(rows)
  const isSelected = (row: PendingStickerItem) => keys?.has(row.key) ?? false
  const selected = rows.filter(isSelected)
  return {
    rows,
    forms,
    setCount,
    selected,
    select,
    isSelected,
    // Built from the rows at hand, so keys of vanished rows drop out.
    toggle: (row: PendingStickerItem) =>
      select(isSelected(row) ? selected.filter(other => other !== row) : [...selected, row]),
    /** Chooses all that is stored now, which the rows may not show yet. */
    startOver: () => getPendingBarcodeProducts().then(select, () => select([])),
  }
}

export type StickerList = ReturnType<typeof useStickerList>

export const stickersOf = (rows: readonly PendingStickerItem[]) =>
  rows.reduce((sum, row) => sum + row.sticker_count, 0)
