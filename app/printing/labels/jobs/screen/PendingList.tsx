/*
 * Draws the pending products as a grid of cards, or a single notice when no row is left to show.
 * It holds no state: rows, selection, view and counts come in with the list, and a card's toggle
 * or new count goes straight back to it.
 */
import { barcode, search } from '../../../../ui/controls/icons'
import { ListNotice } from '../../../../ui/lists/ListNotice'
import { RenderWindow } from '../../../../ui/lists/RenderWindow'
import { StickerProductCard } from './StickerProductCard'
import type { PendingStickers } from './usePendingStickers'

const NONE_PENDING = { icon: barcode, title: 'No products with pending barcode stickers' }
const NONE_SHOWN = { icon: search, title: 'No products match' }

export function PendingList({ list, isBusy }: { list: PendingStickers; isBusy: boolean }) {
  // Twelve rows with none shown means the filters hide them, so the notice says that nothing
  // matches. With no rows at all it says that nothing is pending.
  if (list.shown.length === 0) {
    return (
      <div className="rounded-card bg-surface">
        <ListNotice
          {...list.forms}
          loadingText="Loading…"
          empty={list.rows.length > 0 ? NONE_SHOWN : NONE_PENDING}
        />
      </div>
    )
  }
  return (
    <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,380px),1fr))] gap-2 [&>.ui-marker]:col-span-full">
      <RenderWindow
        items={list.shown}
        initialCount={40}
        step={40}
        resetKey={list.view}
        getKey={row => row.key}
        renderItem={row => (
          <StickerProductCard
            row={row}
            isBusy={isBusy}
            isSelected={list.isSelected(row)}
            onToggle={() => list.toggle(row)}
            onCount={count => list.setCount(row, count)}
          />
        )}
        renderMore={(shown, total) => (
          <p className="col-span-full text-center text-sm text-muted">
            Showing {shown} of {total}. Scroll to load more.
          </p>
        )}
      />
    </div>
  )
}
