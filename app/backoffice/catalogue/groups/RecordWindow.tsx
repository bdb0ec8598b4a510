import { useVirtualizer } from '@tanstack/react-virtual'
import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react'
import { classes } from '../../../ui/classes'

interface RecordWindowProps<Item> {
  label: string
  items: readonly Item[]
  /** Gives each its own `key`. */
  renderItem: (item: Item) => ReactNode
  /** As many stand side by side as get this width. */
  leastWidthPx: number
  /** Of a row that has not been drawn yet. */
  usualHeightPx: number
  gapPx: number
  /** The item that it opens at. */
  initialIndex?: number
  /** Sets its height. */
  className: string
}

/** A box that scrolls through thousands of items and draws those in sight. */
export function RecordWindow<Item>(props: RecordWindowProps<Item>) {
  const { label, items, renderItem, leastWidthPx, usualHeightPx, gapPx, initialIndex = 0, className } = props
  const [box, setBox] = useState<HTMLElement | null>(null)
  const [columns, setColumns] = useState(0)
  useLayoutEffect(() => {
    if (!box) return
    const count = () =>
      setColumns(Math.max(1, Math.floor((box.clientWidth + gapPx) / (leastWidthPx + gapPx))))
    count()
    const observer = new ResizeObserver(count)
    observer.observe(box)
    return () => observer.disconnect()
  }, [box, leastWidthPx, gapPx])

  const rows = useVirtualizer({
    count: columns && Math.ceil(items.length / columns),
    getScrollElement: () => box,
    estimateSize: () => usualHeightPx,
    gap: gapPx,
    overscan: 2,
    useFlushSync: false,
  })
  // Only when it opens: a row that moves because its stock changed must not pull the view along.
  const isLaidOut = columns > 0
  useEffect(() => {
    if (isLaidOut && initialIndex > 0)
      rows.scrollToIndex(Math.floor(initialIndex / columns), { align: 'start' })
  }, [isLaidOut])

  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll what has the focus
    <section ref={setBox} aria-label={label} tabIndex={0} className={classes('overflow-y-auto', className)}>
      <div className="relative" style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map(({ key, index, start }) => (
          <div
            key={key}
            ref={rows.measureElement}
            data-index={index}
            className="absolute inset-x-0 grid"
            style={{ top: start, gap: gapPx, gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` }}
          >
            {items.slice(index * columns, (index + 1) * columns).map(item => renderItem(item))}
          </div>
        ))}
      </div>
    </section>
  )
}
