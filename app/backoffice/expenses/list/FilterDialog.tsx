/*
 * Edits the filters of the expense list. It keeps no copy of them: a control sends just the fields
 * it changes, and the caller merges these into the filters it passes back. The choices for
 * category, method and register are gathered from the expenses themselves, so that what occurs in
 * them can be picked.
 */
import { firstText } from '../../../../common/text/cleanText'
import { useExpenseCategories } from '../../../data/expenses/categories'
import type { Expense } from '../../../data/expenses/expenses'
import { Button } from '../../../ui/controls/Button'
import { ChipGroup } from '../../../ui/controls/Chip'
import { type Option, Select } from '../../../ui/controls/Select'
import { DateField } from '../../../ui/form/DateField'
import { Dialog } from '../../../ui/layers/Dialog'
import { daysOf, type Filters, type Preset, type Sort, thisMonth } from './expenseFilters'

/**
 * There is no chip for 'custom', the preset that the two date fields set. Changing a date by hand
 * therefore leaves no chip lit.
 */
const PRESETS: Option<Preset>[] = [
  { value: 'today', label: 'Today' },
  { value: 'yesterday', label: 'Yesterday' },
  { value: 'week', label: 'Week' },
  { value: 'month', label: 'Month' },
  { value: 'all', label: 'All' },
]

const SORTS: Option<Sort>[] = [
  { value: 'newest', label: 'Newest' },
  { value: 'oldest', label: 'Oldest' },
  { value: 'amount_desc', label: 'Amount ↓' },
  { value: 'amount_asc', label: 'Amount ↑' },
]

/**
 * Digits are compared as numbers, so register 9 comes before register 10. The compare of a
 * collator is bound to it and can be passed on alone.
 */
const byName = new Intl.Collator(undefined, { numeric: true }).compare

/**
 * Duplicates are dropped after firstText, so values that it turns into the same text make one
 * option. Empty texts must go, because optionsOf uses the empty value for its first entry.
 */
const distinct = (texts: unknown[]) =>
  [...new Set(texts.map(text => firstText(text)))].filter(Boolean).sort(byName)

/**
 * The prefix is for the eye only: register 3 is labelled "#3" but keeps the value "3".
 */
const optionsOf = (all: string, values: string[], prefix = '') => [
  { value: '', label: all },
  ...values.map(value => ({ value, label: prefix + value })),
]

/**
 * Shows a short label and gives screen readers the longer name in its place.
 */
const spoken = (shown: string, name: string) => (
  <>
    <span aria-hidden="true">{shown}</span>
    <span className="sr-only">{name}</span>
  </>
)

interface FilterDialogProps {
  expenses: readonly Expense[]
  filters: Filters
  onChange: (changes: Partial<Filters>) => void
  onClose: () => void
}

/** Every change applies at once. */
export function FilterDialog({ expenses, filters, onChange, onClose }: FilterDialogProps) {
  // The list of categories alone is not enough: an expense may have one that is not in it.
  const categories = distinct([...useExpenseCategories(), ...expenses.map(one => one.category)])
  // Without any recorded method the select still offers 'cash'.
  const methods = distinct(expenses.map(one => one.payment_method))
  // With no register numbers the list stays empty, and the register select is left out.
  const registers = distinct(expenses.map(one => one.register_number))
  // Done merely closes, as there is nothing left to apply. Reset leaves the dialog open with the
  // filters of thisMonth.
  const footer = (
    <>
      <Button variant="ghost" onClick={() => onChange(thisMonth())}>
        Reset
      </Button>
      <Button onClick={onClose}>Done</Button>
    </>
  )
  return (
    <Dialog focusesClose title="Expense filters" closeName="Close filters" footer={footer} onClose={onClose}>
      <ChipGroup
        label="Date range"
        options={PRESETS}
        value={filters.preset}
        onChange={preset => onChange(daysOf(preset))}
      />
      <div className="grid grid-cols-1 items-start gap-3.5 sm:grid-cols-2">
        <DateField
          label="From date"
          value={filters.start}
          onChange={start => onChange({ start, preset: 'custom' })}
        />
        <DateField
          label="To date"
          value={filters.end}
          onChange={end => onChange({ end, preset: 'custom' })}
        />
        <Select
          label={spoken('Category', 'Filter by category')}
          options={optionsOf('All categories', categories)}
          value={filters.category}
          onChange={category => onChange({ category })}
        />
        <Select
          label="Paid via"
          options={optionsOf('All methods', methods.length > 0 ? methods : ['cash'])}
          value={filters.method}
          onChange={method => onChange({ method })}
        />
        {registers.length > 0 && (
          <Select
            label={spoken('Register', 'Filter by register')}
            options={optionsOf('All registers', registers, '#')}
            value={filters.register}
            onChange={register => onChange({ register })}
          />
        )}
        <Select
          label={spoken('Sort', 'Sort expenses')}
          options={SORTS}
          value={filters.sort}
          onChange={sort => onChange({ sort })}
        />
      </div>
    </Dialog>
  )
}
