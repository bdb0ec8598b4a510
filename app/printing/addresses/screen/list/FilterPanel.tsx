/*
 * Offers the address, city, balance and sort choices for a list and holds none of them itself.
 * Each control reads its value from filters and sends back a full new filters object through
 * onFilters. The city choices and address counts come from the unfiltered entries, so they stay
 * the same while the user narrows the list.
 */
import { useMemo } from 'react'
import { counted } from '../../../../../common/text/counted'
import { Button } from '../../../../ui/controls/Button'
import { ChipGroup } from '../../../../ui/controls/Chip'
import { Select } from '../../../../ui/controls/Select'
import { capitals } from '../../book/printAddress'
import {
  type AddressListEntry,
  countFilters,
  type Filters,
  isContact,
  NO_FILTERS,
  SOURCES,
  type Source,
} from '../entries'

const BALANCES = [
  { value: 'all', label: 'All balances' },
  { value: 'due', label: 'Has Due (> 0)' },
  { value: 'credit', label: 'Has Credit (< 0)' },
  { value: 'zero', label: 'Zero balance' },
] as const

/**
 * The value "selected" is also tested in EntryList, which passes the selected ids to the filtering
 * just for this order.
 */
const SORTS = [
  { value: 'name', label: 'Sort: A–Z' },
  { value: 'balance', label: 'Sort: Highest Due' },
  { value: 'city', label: 'Sort: City' },
  { value: 'selected', label: 'Sort: Selected first' },
] as const

interface FilterPanelProps {
  source: Source
  entries: readonly AddressListEntry[]
  /**
   * Also used to work out the opposite count: with 50 entries and 12 without an address, the chips
   * read 50, 38 and 12.
   */
  withoutAddress: number
  filters: Filters
  onFilters: (filters: Filters) => void
}

export function FilterPanel({ source, entries, withoutAddress, filters, onFilters }: FilterPanelProps) {
  // Spellings that capitals makes equal become one option. Blank cities are dropped, as the empty
  // value already stands for all cities.
  const cities = useMemo(
    () => [...new Set(entries.map(({ city }) => capitals(city)))].filter(Boolean).sort(),
    [entries],
  )
  // At zero the reset line is hidden. Resetting puts back NO_FILTERS but keeps the search text,
  // whose field lies outside this panel.
  const active = countFilters(filters)
  // Builds the value and onChange props for one filter. The type parameter ties both to the same
  // name, so the city control cannot write a sort value.
  const field = <Name extends keyof Filters>(name: Name) => ({
    value: filters[name],
    // The other filters are copied along, so choosing a city keeps the chosen balance and sort.
    onChange: (value: Filters[Name]) => onFilters({ ...filters, [name]: value }),
  })
  return (
    <div className="grid grid-cols-1 gap-3 pt-1 sm:grid-cols-3">
      {isContact(source) && (
        <div className="ui-field col-span-full">
          <span className="ui-field__label">Address Status:</span>
          <ChipGroup<Filters['address']>
            label="Address Status"
            {...field('address')}
            options={[
              { value: 'all', label: `All ${SOURCES[source].label} ${entries.length}` },
              { value: 'with', label: `Ready with Address ${entries.length - withoutAddress}` },
              { value: 'none', label: `No Address / Incomplete ${withoutAddress}` },
            ]}
          />
        </div>
      )}
      <Select
        label="City"
        {...field('city')}
        placeholder={`All cities (${cities.length})`}
        options={[
          { value: '', label: `All cities (${cities.length})` },
          ...cities.map(city => ({ value: city, label: city })),
        ]}
      />
      <Select label="Balance" {...field('balance')} options={BALANCES} />
      <Select label="Sort" {...field('sort')} options={SORTS} />
      {active > 0 && (
        <p className="col-span-full flex items-center justify-between text-sm text-muted">
          {counted(active, 'filter')} active
          <Button
            variant="ghost"
            size="sm"
            onClick={() => onFilters({ ...NO_FILTERS, search: filters.search })}
          >
            ✕ Reset filters
          </Button>
        </p>
      )}
    </div>
  )
}
