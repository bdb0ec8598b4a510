/*
 * Shows one opened selection as a card with a heading, a filter, a button for more rows and the
 * table. The rows come in through `shown`, and the filter works on them in memory without asking
 * the database. `onLoad` asks for a new read, with a higher cap for more rows or without one to
 * start again at the default. Unsynced rows can also be copied as JSON, singly or all that pass
 * the filter.
 */
import { useDeferredValue, useMemo, useState } from 'react'
import { showToast } from '../../../foundation/events'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { copyText } from '../../../ui/controls/copyText'
import { SearchField } from '../../../ui/form/SearchField'
import { Notice } from '../../../ui/lists/ListNotice'
import { toJson } from '../saveJson'
import { VIEWER_LOAD_MORE_STEP, VIEWER_MAX_ROW_CAP } from './contents'
import { RowsTable } from './RowsTable'
import type { OpenRows } from './useRows'
import { filterViewerRows, orderViewerColumns, type Row } from './viewerCells'

/**
 * One shared array keeps `rows` the same object while nothing is loaded. A new `[]` on each render
 * would make both memos below run again.
 */
const NO_ROWS: Row[] = []

/**
 * Parts that do not apply become false and are filtered out before joining. In an English locale,
 * a truncated table of 9,000 with 3,500 loaded reads "9,000 rows in DB • 3,500 loaded • sample
 * order on large tables".
 */
function headingOf({ selection, rows = NO_ROWS, total, truncated }: OpenRows): string {
  if (selection.type === 'nosid') return `${total ?? 0} unsynced row(s) — no server ID`
  // The total is unknown during a first load and after a load that failed.
  if (total === undefined) return 'Table view'
  return [
    `${total.toLocaleString()} row${total === 1 ? '' : 's'} in DB`,
    rows.length < total && `${rows.length.toLocaleString()} loaded`,
    truncated ? 'sample order on large tables' : rows.length > 0 && 'sorted by id (simple view)',
  ]
    .filter(Boolean)
    .join(' • ')
}

async function copyJson(value: unknown, done: string): Promise<void> {
  if (await copyText(toJson(value))) showToast(done, { type: 'success' })
  else showToast('Copy failed', { type: 'error' })
}

/**
 * Gets the rows that pass the filter, so `count` is the number of matches and not of all loaded
 * rows. The note travels along to explain the rows wherever they are pasted.
 */
function copyAll(rows: readonly Row[]): Promise<void> {
  const note = 'Local rows with no server_id (not confirmed on server)'
  const all = { exported_at: new Date().toISOString(), count: rows.length, note, rows }
  return copyJson(all, `Copied ${rows.length} row(s) — paste anywhere`)
}

/**
 * The parent keys this component by selection, so another selection starts with an empty filter,
 * while loading more of the same one keeps what was typed.
 */
export function RowsSection({ shown, onLoad }: { shown: OpenRows; onLoad: (cap?: number) => void }) {
  const { selection, rows = NO_ROWS, total = 0, cap, isLoading } = shown
  const [filter, setFilter] = useState('')
  // The field follows each key at once, while the filtering of a long list may lag a moment
  // behind, so typing stays smooth.
  const wanted = useDeferredValue(filter)
  // Taken from all loaded rows and not from the filtered ones, so the columns do not change while
  // somebody types.
  const columns = useMemo(() => orderViewerColumns(rows), [rows])
  const filtered = useMemo(() => filterViewerRows(rows, wanted), [rows, wanted])
  const isUnsynced = selection.type === 'nosid'
  // The last step shrinks to fit the cap: at 3,500 it is 3,500 more, at 38,500 only 1,500, and at
  // 40,000 it is 0, which hides the button even if the table holds more.
  const more = total > rows.length ? Math.min(VIEWER_LOAD_MORE_STEP, VIEWER_MAX_ROW_CAP - cap) : 0

  return (
    <Card title={headingOf(shown)}>
      <div className="grid grid-cols-1 gap-3">
        {isUnsynced && (
          <div className="flex flex-wrap items-center gap-2">
            <p className="grow text-sm text-muted">
              These rows exist only on this device (server_id empty). Copy JSON below and paste here in chat
              if needed.
            </p>
            <Button variant="quiet" disabled={filtered.length === 0} onClick={() => copyAll(filtered)}>
              Copy all shown ({filtered.length})
            </Button>
            <Button variant="quiet" disabled={isLoading} onClick={() => onLoad()}>
              Refresh list
            </Button>
          </div>
        )}
        {total > rows.length && (
          <p className="text-sm text-muted">
            Showing {rows.length.toLocaleString()} of {total.toLocaleString()} rows for fast browsing. Use
            Load more, or filter within the loaded chunk.
          </p>
        )}
        {rows.length === 0 ? (
          <Notice title={isLoading ? 'Loading rows…' : 'No rows found.'} />
        ) : (
          <>
            <div className="flex flex-wrap items-center gap-3">
              <div className="min-w-48 flex-1">
                <SearchField
                  label="Filter rows in table"
                  placeholder="Filter loaded rows…"
                  value={filter}
                  onChange={setFilter}
                />
              </div>
              {filter && (
                <span className="text-sm text-muted tabular-nums">
                  {filtered.length} / {rows.length}
                </span>
              )}
              {more > 0 && (
                <Button variant="quiet" busy={isLoading} onClick={() => onLoad(cap + more)}>
                  Load {more.toLocaleString()} more (cap {VIEWER_MAX_ROW_CAP.toLocaleString()})
                </Button>
              )}
            </div>
            {filtered.length === 0 ? (
              <Notice title={`No rows match "${filter}"`} />
            ) : (
              <RowsTable
                columns={columns}
                rows={filtered}
                onCopy={isUnsynced ? row => copyJson(row, 'Row copied — paste anywhere') : undefined}
              />
            )}
          </>
        )}
        <p className="text-xs text-muted">
          Order: branch → business → item → id → other → times. created_at and other time fields show in your
          locale date and time. The branch_id column stays fixed when you scroll sideways on a phone. Search
          filters the loaded chunk only.
        </p>
      </div>
    </Card>
  )
}
