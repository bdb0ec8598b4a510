/*
 * Shows the rows as they were read from the file, before any mapping, with a search and pages of
 * 50. The rows pass through the filter first and are then cut to one page, so the page count and
 * the title follow the search. Nothing here changes the import: a search narrows the view, not
 * what is sent.
 */
import { useMemo, useState } from 'react'
import { cellText, type ImportRow, type SheetImportColumn } from '../../../../common/console/sheets'
import { Button } from '../../../ui/controls/Button'
import { SearchField } from '../../../ui/form/SearchField'
import { useDebounced } from '../../../ui/form/useDebounced'
import { Note, SheetTable, Step } from '../parts'

const PREVIEW_PAGE_SIZE = 50

export function SourcePreview({ rows, columns }: { rows: ImportRow[]; columns: SheetImportColumn[] }) {
  const [search, setSearch] = useState('')
  const [wantedPage, setPage] = useState(1)
  // The filter goes through each cell of up to 100,000 rows, so it waits for a break in the
  // typing.
  const sought = useDebounced(search.trim().toLowerCase(), 200)
  const found = useMemo(
    () =>
      sought
        ? rows.filter(row => columns.some(({ id }) => cellText(row, id).toLowerCase().includes(sought)))
        : rows,
    [rows, columns, sought],
  )
  // At least one page, even when nothing is found, so that `page` cannot fall to 0.
  const pages = Math.max(1, Math.ceil(found.length / PREVIEW_PAGE_SIZE))
  // The wanted page may lie beyond the end after the list has shrunk, so it is cut back here. With
  // 120 rows there are 3 pages, and the third starts at index 100.
  const page = Math.min(wantedPage, pages)
  const start = (page - 1) * PREVIEW_PAGE_SIZE
  const shown = found.slice(start, start + PREVIEW_PAGE_SIZE)

  // The # column gives the row's place in the file if it is known. Otherwise it counts through the
  // found rows: the first one on page 3 is 101.
  return (
    <Step title={`Preview Extracted Data (${found.length} of ${rows.length} items)`}>
      <SearchField
        label="Search file rows"
        placeholder="Search file rows..."
        value={search}
        onChange={text => {
          setSearch(text)
          // The old page number would mean nothing in the new result.
          setPage(1)
        }}
      />
      <SheetTable
        label="File rows"
        rows={shown}
        columns={[
          { title: '#', cell: row => String(row.__sourceRow ?? start + shown.indexOf(row) + 1) },
          ...columns.map(({ id, label }) => ({ title: label, cell: (row: ImportRow) => cellText(row, id) })),
        ]}
      />
      {pages > 1 && (
        <div className="flex items-center justify-between gap-2">
          <Button variant="quiet" disabled={page === 1} onClick={() => setPage(page - 1)}>
            ← Previous
          </Button>
          <Note>{`Page ${page} of ${pages}`}</Note>
          <Button variant="quiet" disabled={page === pages} onClick={() => setPage(page + 1)}>
            Next →
          </Button>
        </div>
      )}
    </Step>
  )
}
