/*
 * Draws the given rows through the shared `List` and passes each tick on to `list`, which holds
 * the selection. The caller decides which rows are shown and in what order, and draws their words
 * and counts through callbacks.
 */
import type { ReactNode } from 'react'
import type { PendingStickerItem } from '../../../data/stickers/pendingStickers'
import { barcode } from '../../../ui/controls/icons'
import { List } from '../../../ui/lists/List'
import type { StickerList } from './useStickerList'

interface StickerRowsProps {
  list: StickerList
  shown: readonly PendingStickerItem[]
  emptyText: string
  drawWords: (row: PendingStickerItem) => ReactNode
  drawCount: (row: PendingStickerItem) => ReactNode
  /**
   * Without this every row can be ticked, as only an explicit `false` disables the box.
   */
  canToggle?: (row: PendingStickerItem) => boolean
}

/** Products to tick, each with its number of stickers. */
export function StickerRows({ list, shown, emptyText, drawWords, drawCount, canToggle }: StickerRowsProps) {
  // The label holds the box and the words, so a click on the words ticks the row. The count stays
  // outside, so that using it leaves the tick alone.
  return (
    <div className="rounded-card bg-surface">
      <List
        {...list.forms}
        items={shown}
        getKey={row => row.key}
        loadingText="Loading products..."
        empty={{ icon: barcode, title: emptyText }}
        renderItem={row => (
          <div className="ui-row">
            <label className="flex min-h-control min-w-0 flex-1 cursor-pointer items-center gap-3">
              <input
                type="checkbox"
                className="ui-check"
                checked={list.isSelected(row)}
                disabled={canToggle?.(row) === false}
                onChange={() => list.toggle(row)}
              />
              <span className="min-w-0 [overflow-wrap:anywhere]">{drawWords(row)}</span>
            </label>
            {drawCount(row)}
          </div>
        )}
      />
    </div>
  )
}
