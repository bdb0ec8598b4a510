/*
 * Shows the entries of one source with a search field, a filter panel and buttons that select or
 * clear in bulk. The filters belong to the parent: each change goes up through onFilters and comes
 * back as a new object, from which the shown entries are worked out again. Rows are drawn in steps
 * by RenderWindow, and each gets its own selected entry together with the shared row context.
 */
import { useMemo, useState } from 'react'
import { isLowEndDevice } from '../../../../foundation/performance'
import { Button } from '../../../../ui/controls/Button'
import { Icon } from '../../../../ui/controls/Icon'
import { filter, search } from '../../../../ui/controls/icons'
import { SearchField } from '../../../../ui/form/SearchField'
import { type ListForms, ListNotice } from '../../../../ui/lists/ListNotice'
import { RenderWindow } from '../../../../ui/lists/RenderWindow'
import {
  type AddressListEntry,
  countFilters,
  type Filters,
  filterAddressEntries,
  hasAddress,
  SOURCES,
  type Source,
  showAddressStatus,
} from '../entries'
import { EntryRow, type RowContext } from './EntryRow'
import { FilterPanel } from './FilterPanel'

interface EntryListProps {
  source: Source
  entries: readonly AddressListEntry[]
  /**
   * The empty notice is left out because the list fills it in itself, from the texts of the
   * source.
   */
  forms?: Omit<ListForms, 'empty'>
  filters: Filters
  /**
   * Has to be answered with a new object, not a changed old one: the memo below and the resetKey
   * of RenderWindow both go by the filters object.
   */
  onFilters: (filters: Filters) => void
  context: RowContext
}

export function EntryList({ source, entries, forms, filters, onFilters, context }: EntryListProps) {
  const { selection } = context
  const [isFiltering, setFiltering] = useState(false)
  // The ids are passed on just for the "selected first" order. Under another order this stays
  // undefined, so ticking a row does not filter and sort the list again.
  const sortedFirst = filters.sort === 'selected' ? selection.ids : undefined
  const shown = useMemo(
    () => filterAddressEntries(entries, filters, sortedFirst),
    [entries, filters, sortedFirst],
  )
  // Counted over all entries of the source, not the shown ones, so searching does not change the
  // number in the panel or in the heading between rows.
  const withoutAddress = useMemo(() => entries.filter(entry => !hasAddress(entry)).length, [entries])
  // Indexed by id so that a row finds its selected entry without a scan through the whole
  // selection.
  const selected = useMemo(
    () => new Map(selection.selected.map(entry => [entry.id, entry])),
    [selection.selected],
  )
  // Marks the row above which the "Contacts without address" heading goes. Under another address
  // filter this is false, and when all shown entries have an address it is undefined. Neither
  // equals an entry, so no heading appears.
  const firstWithout = filters.address === 'all' && shown.find(entry => !hasAddress(entry))
  // The step is both the number of rows drawn at first and the number added later: 24 on a low-end
  // device, 80 elsewhere.
  const [activeFilters, step] = [countFilters(filters), isLowEndDevice() ? 24 : 80]

  // Works on what the filters let through and skips entries without an address, since those cannot
  // be printed. With 10 shown and 3 of them lacking an address, 7 ids are added and the message
  // says 7.
  function selectAll() {
    const printable = shown.filter(hasAddress)
    selection.add(...printable.map(({ id }) => id))
    showAddressStatus(`${printable.length} addresses added to selection`)
  }

  // Passes no ids, so unlike selectAll it does not follow the filters.
  function clear() {
    selection.clear()
    showAddressStatus('Selection cleared')
  }

  return (
    <section className="overflow-clip rounded-card bg-surface">
      <div className="grid grid-cols-1 gap-2 p-4">
        <div className="flex flex-wrap items-center gap-1">
          <h2 className="mr-auto text-md font-semibold">
            {SOURCES[source].label}{' '}
            <span className="text-sm font-normal text-muted">{shown.length} shown</span>
          </h2>
          <Button variant="ghost" size="sm" disabled={shown.length === 0} onClick={selectAll}>
            Select all
          </Button>
          <Button variant="ghost" size="sm" disabled={selected.size === 0} onClick={clear}>
            ✕ Clear
          </Button>
        </div>
        <div className="flex items-center gap-2">
          <SearchField
            className="min-w-0 flex-1"
            label="Search"
            placeholder={`Search ${source}…`}
            clearName="Clear search"
            value={filters.search}
            onChange={search => onFilters({ ...filters, search })}
            onKeyDown={event => event.key === 'Escape' && onFilters({ ...filters, search: '' })}
          />
          <Button
            variant={activeFilters ? 'accent-soft' : 'quiet'}
            aria-expanded={isFiltering}
            title={isFiltering ? 'Hide filter options' : 'Show filter options'}
            onClick={() => setFiltering(!isFiltering)}
          >
            <Icon of={filter} /> Filter {activeFilters > 0 && <b>{activeFilters}</b>}
          </Button>
        </div>
        {isFiltering && <FilterPanel {...{ source, entries, withoutAddress, filters, onFilters }} />}
      </div>
      {shown.length === 0 && (
        <ListNotice
          {...forms}
          loadingText="Loading addresses & balances…"
          empty={{ icon: search, title: SOURCES[source].empty }}
        />
      )}
      <RenderWindow
        items={shown}
        initialCount={step}
        step={step}
        resetKey={filters}
        getKey={entry => entry.id}
        renderItem={entry => (
          <>
            {entry === firstWithout && (
              <p className="border-t border-line bg-raised px-4 py-2 text-sm text-muted">
                <b className="block text-ink">Contacts without address ({withoutAddress})</b>
                Click any contact to add address & print
              </p>
            )}
            <EntryRow entry={entry} selected={selected.get(entry.id)} context={context} />
          </>
        )}
      />
    </section>
  )
}
