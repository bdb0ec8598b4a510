/*
 * Puts a window of rows into the page, with one blank row above and one below that stand in for
 * the rest, so the scrollbar fits the full list. The virtualizer follows the scroll position of
 * the surrounding section and gives the indexes to draw. Head and body cells share `cellClass`,
 * which keeps a fixed column in line, and viewerCells turns the values into text.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { useRef } from 'react'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { type ColumnKind, formatViewerValue, type Row, viewerColumnKind } from './viewerCells'

/**
 * Has to match the `h-10` of the cells, which is 40 pixels at the usual root font size. Rows are
 * not measured, so with another height the blank rows would be wrong and the table would shift.
 */
const VIEWER_ROW_HEIGHT = 40
const VIEWER_OVERSCAN_ROWS = 8

/**
 * The kind `other` has no entry, so its headings get no tooltip.
 */
const HINTS: Partial<Record<ColumnKind, string>> = {
  branch: 'Branch — column stays fixed when you scroll sideways',
  business: 'Business',
  item: 'Item / product',
  time: 'Date & time (local display)',
  id: 'Record id',
}

/**
 * Narrower than the kind `branch`: `source_branch_id` is of that kind too, but scrolls with the
 * rest.
 */
const isFixed = (column: string) => column === 'branch_id' || column === 'branchId'
/**
 * A fixed cell needs its background, or the cells that pass beneath it would show through. The
 * Copy column asks with an empty name and so is not fixed.
 */
const cellClass = (column: string) =>
  classes(
    'h-10 truncate bg-surface px-3 shadow-[inset_0_-1px_var(--ui-line)]',
    isFixed(column) && 'sticky left-0',
  )

interface RowsTableProps {
  columns: readonly string[]
  rows: readonly Row[]
  /**
   * Without it the Copy column is left out of head and body alike.
   */
  onCopy?: (row: Row) => void
}

/** Only the rows in sight are drawn. The columns have fixed widths, so that nothing jumps while it scrolls. */
export function RowsTable({ columns, rows, onCopy }: RowsTableProps) {
  const box = useRef<HTMLElement>(null)
  const drawn = useVirtualizer({
    count: rows.length,
    // Asked for through a function because the ref is still null while the first render runs.
    getScrollElement: () => box.current,
    estimateSize: () => VIEWER_ROW_HEIGHT,
    overscan: VIEWER_OVERSCAN_ROWS,
  }).getVirtualItems()
  // With 100 rows and indexes 20 to 45 drawn, the upper spacer is 20 × 40 = 800 pixels and the
  // lower one 54 × 40 = 2,160. When nothing is drawn, the -1 below makes the lower one stand for
  // the whole list.
  const spacer = (count: number) =>
    count > 0 && <tr aria-hidden style={{ height: count * VIEWER_ROW_HEIGHT }} />

  return (
    <section
      ref={box}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
      tabIndex={0}
      aria-label="Rows"
      className="max-h-[60dvh] overflow-auto [overflow-anchor:none]"
    >
      <table className="w-full table-fixed border-separate border-spacing-0 text-left text-sm tabular-nums">
        <thead className="sticky top-0 z-1 text-xs text-muted">
          <tr>
            {onCopy && <th className={classes(cellClass(''), 'w-24')}>Copy</th>}
            {columns.map(column => (
              <th
                key={column}
                title={HINTS[viewerColumnKind(column)]}
                className={classes(cellClass(column), /^(\w+_)?id$/.test(column) ? 'w-36' : 'w-48')}
              >
                {column}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {spacer(drawn[0]?.index ?? 0)}
          {drawn.map(({ index }) => {
            // An index without a row gives an empty object, whose cells read as dashes instead of
            // throwing.
            const row = rows[index] ?? {}
            return (
              <tr key={index}>
                {onCopy && (
                  <td className={cellClass('')}>
                    <Button variant="quiet" size="sm" onClick={() => onCopy(row)}>
                      Copy
                    </Button>
                  </td>
                )}
                {columns.map(column => (
                  <td key={column} title={formatViewerValue(row[column])} className={cellClass(column)}>
                    {formatViewerValue(row[column], column)}
                  </td>
                ))}
              </tr>
            )
          })}
          {spacer(rows.length - 1 - (drawn.at(-1)?.index ?? -1))}
        </tbody>
      </table>
    </section>
  )
}
