/*
 * Holds the controls above a table's rows: the zoom buttons, and the search form with its selects
 * for branch, direction, sort column and page size. None of them loads rows by changing its own
 * state; they hand partial changes of the view to the parent through change. The search text is
 * the exception in that it is kept as a draft until the form is submitted. Changes that alter
 * which rows are listed also take the reader back to the first page.
 */
import { useState } from 'react'
import type { TableColumn, TableSchema } from '../../../../common/console/tables'
import { Button } from '../../../ui/controls/Button'
import { IconButton } from '../../../ui/controls/IconButton'
import { minus, plus } from '../../../ui/controls/icons'
import { type Option, Select } from '../../../ui/controls/Select'
import { SearchField } from '../../../ui/form/SearchField'
import { ADMIN_DB_PAGE_SIZES, clampZoom, type ViewProps, ZOOM_MAX, ZOOM_MIN } from './viewState'

/**
 * Fits the one decimal that clampZoom rounds to. A much smaller step, such as 0.04 from 1, would
 * be rounded back to 1 and the buttons would do nothing.
 */
const ZOOM_STEP = 0.1
const DIRECTIONS = [
  { value: 'desc', label: 'Newest first' },
  { value: 'asc', label: 'Oldest first' },
]

export function Zoom({ view: { zoom }, change }: ViewProps) {
  // Returns a click handler instead of acting at once. Rounding in clampZoom keeps repeated steps
  // from drifting: 1.1 + 0.1 gives 1.2000000000000002, which is stored as 1.2.
  const zoomTo = (next: number) => () => change({ zoom: clampZoom(next) })
  return (
    <fieldset aria-label="Zoom table" className="flex items-center">
      <IconButton
        name="Zoom out"
        icon={minus}
        size="sm"
        disabled={zoom <= ZOOM_MIN}
        onClick={zoomTo(zoom - ZOOM_STEP)}
      />
      <Button variant="ghost" size="sm" title="Reset zoom" onClick={zoomTo(1)}>
        {Math.round(zoom * 100)}%
      </Button>
      <IconButton
        name="Zoom in"
        icon={plus}
        size="sm"
        disabled={zoom >= ZOOM_MAX}
        onClick={zoomTo(zoom + ZOOM_STEP)}
      />
    </fieldset>
  )
}

interface FiltersProps extends ViewProps {
  schema?: TableSchema
  columns: TableColumn[]
  branches: Option<string>[]
  reload: () => void
}

export function Filters({ view, change, schema, columns, branches, reload }: FiltersProps) {
  // Taken from the view at mount; typing then changes this draft alone, so no request goes out for
  // each keystroke.
  const [search, setSearch] = useState(view.search)
  // An old offset may lie beyond the new result: at skip 400, a search that matches 30 rows would
  // show an empty page. skip comes last in the object, so it wins over one in the changes.
  const narrow: typeof change = changes => change({ ...changes, skip: 0 })
  const choice = { hideLabel: true, className: 'min-w-32 flex-1' }
  // The value '' stands for no choice of one's own, and its label names the column the schema
  // sorts by, or "position" when there is none. It is also the placeholder.
  const sorts = [
    { value: '', label: `Sort by ${schema?.order_column || 'position'} (default)` },
    ...columns.map(({ name }) => ({ value: name, label: `Sort by ${name}` })),
  ]
  return (
    <>
      <form
        className="flex items-center gap-2"
        onSubmit={event => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault()
          // The same again may find the table less busy.
          if (search === view.search) reload()
          else narrow({ search })
        }}
      >
        <SearchField
          label="Search any column"
          placeholder="Search any column…"
          className="min-w-0 flex-1"
          value={search}
          onChange={setSearch}
        />
        <Button type="submit" variant="quiet">
          Search
        </Button>
      </form>
      <div className="flex flex-wrap gap-2">
        {schema?.has_branch_id && (
          <Select
            label="Branch"
            {...choice}
            options={[{ value: '', label: 'All branches' }, ...branches]}
            placeholder="All branches"
            value={view.branchId}
            onChange={branchId => narrow({ branchId })}
          />
        )}
        <Select
          label="Direction"
          {...choice}
          options={DIRECTIONS}
          value={view.orderDir}
          onChange={orderDir => narrow({ orderDir })}
        />
        <Select
          label="Sort column"
          hideLabel
          className="min-w-32 flex-2"
          options={sorts}
          placeholder={sorts[0]?.label}
          value={view.orderBy}
          onChange={orderBy => narrow({ orderBy })}
        />
        <Select
          label="Rows per page"
          {...choice}
          options={ADMIN_DB_PAGE_SIZES.map(size => ({ value: size, label: `${size} / page` }))}
          value={view.pageSize}
          onChange={pageSize => narrow({ pageSize })}
        />
      </div>
    </>
  )
}
