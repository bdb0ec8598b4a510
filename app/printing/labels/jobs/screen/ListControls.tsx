/*
 * Draws the controls above the pending list: search, filter chips, selection buttons, sorting and
 * a line of figures. It holds no state and hands each change of the view or the selection back to
 * the list, whose next render brings the new rows and counts. Summary picks the line of figures
 * from the selection and the filters.
 */
import type { ReactNode } from 'react'
import { Button } from '../../../../ui/controls/Button'
import { Chip } from '../../../../ui/controls/Chip'
import { IconButton } from '../../../../ui/controls/IconButton'
import { close } from '../../../../ui/controls/icons'
import { Select } from '../../../../ui/controls/Select'
import { SearchField } from '../../../../ui/form/SearchField'
import { cancelSelectedStickers } from './cancelStickers'
import { SORTS } from './shownStickers'
import type { PendingStickers } from './usePendingStickers'

interface ListControlsProps {
  list: PendingStickers
  isBusy: boolean
  /**
   * The parent passes false when the button sits in its bottom bar, and React then renders nothing
   * here.
   */
  printButton: ReactNode
}

/** Finds, picks and counts what is to be printed. */
export function ListControls({ list, isBusy, printButton }: ListControlsProps) {
  // rows are the waiting items before filtering, and list.shown those that are left after it. The
  // buttons and the sorting depend on rows, so they stay in place when a search finds nothing, say
  // 0 of 12.
  const { view, rows, selected } = list
  // An empty string stands for no filter, which is what the "All" chip sets, and a group without
  // names is left out. "Select All" takes only the items shown. Cancelling is locked while a task
  // runs, so that stickers on their way to the printer are not cancelled under it.
  return (
    <>
      <SearchField
        label="Search products for barcode printing"
        placeholder="Search by product name or code…"
        clearName="Clear search"
        value={view.search}
        onChange={search => list.change({ search })}
      />
      {list.groups.map(
        ({ field, title, names }) =>
          names.length > 0 && (
            <fieldset key={field} className="min-w-0">
              <legend className="ui-field__label mb-1">{title}</legend>
              <div className="flex gap-2 overflow-x-auto p-0.5 whitespace-nowrap *:flex-none">
                <Chip on={!view[field]} onClick={() => list.pick(field, '')}>
                  All {rows.length}
                </Chip>
                {names.map(([name, count]) => (
                  <Chip key={name} on={view[field] === name} onClick={() => list.pick(field, name)}>
                    {name} {count}
                  </Chip>
                ))}
              </div>
            </fieldset>
          ),
      )}
      {rows.length > 0 && (
        <>
          <div className="grid grid-cols-3 gap-2 *:px-2">
            <Button variant="quiet" title="Select all" onClick={list.selectShown}>
              Select All
            </Button>
            <Button variant="quiet" title="Deselect all" onClick={list.deselect}>
              Deselect
            </Button>
            <Button
              variant="quiet"
              title="Cancel selected items (mark cancelled, assign batch number)"
              disabled={isBusy || selected.length === 0}
              onClick={() => cancelSelectedStickers(selected)}
            >
              Cancel
            </Button>
          </div>
          <div className="flex items-center justify-between gap-3">
            <Summary list={list} />
            <div className="ml-auto w-32 flex-none">
              <Select
                label="Sort list"
                hideLabel
                options={SORTS}
                value={view.sort}
                onChange={sort => list.change({ sort })}
              />
            </div>
          </div>
          {printButton}
        </>
      )}
    </>
  )
}

/**
 * Shows one of three things: the figures of a selection, else how far the list is filtered, else
 * nothing. A selection hides the filter text and its clear buttons, but the chips above can still
 * clear a filter.
 */
function Summary({ list }: { list: PendingStickers }) {
  const { selected, shown, rows, view, isFiltered } = list
  if (selected.length > 0) {
    // The keys are the words on screen, and their order here is the order shown. Spreading false
    // adds nothing, so the third figure appears only under a filter: 3 selected, 18 stickers, 7
    // shown.
    const figures = {
      selected: selected.length,
      stickers: list.stickers,
      ...(isFiltered && { shown: shown.length }),
    }
    return (
      <p className="flex gap-4 text-xs text-muted">
        {Object.entries(figures).map(([name, figure]) => (
          <span key={name}>
            <strong className="block text-base font-semibold text-ink tabular-nums">{figure}</strong> {name}
          </span>
        ))}
      </p>
    )
  }
  if (!isFiltered) return null
  // Reads like "Showing 7 of 40", followed by each chosen filter with a button that clears just
  // that one. A search text is not listed here, as its field has its own clear button.
  return (
    <p className="flex min-w-0 flex-wrap items-center gap-x-1 text-sm text-muted">
      Showing {shown.length} of {rows.length}
      {list.groups.map(
        ({ field }) =>
          view[field] && (
            <span key={field} className="flex min-w-0 items-center">
              <span className="truncate">· {view[field]}</span>
              <IconButton
                size="sm"
                name={`Clear filter ${view[field]}`}
                icon={close}
                onClick={() => list.pick(field, '')}
              />
            </span>
          ),
      )}
    </p>
  )
}
