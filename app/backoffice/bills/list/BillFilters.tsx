/*
 * Lets the user narrow and sort the list of supplier bills in a sheet. It keeps no state of its
 * own: each control shows its part of `filters` and hands a complete new set to `onChange`. Limits
 * that contradict each other bring up a hint but are passed on all the same.
 */
import { Button } from '../../../ui/controls/Button'
import { Select } from '../../../ui/controls/Select'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { DateField } from '../../../ui/form/DateField'
import { NumberField } from '../../../ui/form/NumberField'
import { Sheet } from '../../../ui/layers/Sheet'
import { type Supplier, supplierOptions } from '../form/billValues'
import { type Filters, NO_FILTERS } from './billList'

/**
 * The values are the keys by which `arrangeBills` picks its comparison, so a new order is needed
 * in both places.
 */
const ORDERS = [
  { value: 'newest', label: 'Newest first' },
  { value: 'oldest', label: 'Oldest first' },
  { value: 'amountHigh', label: 'Amount: high to low' },
  { value: 'amountLow', label: 'Amount: low to high' },
] as const

interface BillFiltersProps {
  filters: Filters
  suppliers: readonly Supplier[]
  /**
   * Gets the whole set, not just the part that changed.
   */
  onChange: (filters: Filters) => void
  onClose: () => void
}

/** Every change acts on the list at once. */
export function BillFilters({ filters, suppliers, onChange, onClose }: BillFiltersProps) {
  const { least, most, from, to } = filters
  // Ties value and handler to one name, so that `field('least')` takes a number or null and
  // `field('from')` a text. The two toggles use only its `onChange`, as they show their state
  // through `checked`.
  const field = <Name extends keyof Filters>(name: Name) => ({
    value: filters[name],
    onChange: (value: Filters[Name]) => onChange({ ...filters, [name]: value }),
  })
  // Resetting leaves the sheet open. "Done" has nothing to save and just closes it.
  const footer = (
    <>
      <Button variant="ghost" onClick={() => onChange(NO_FILTERS)}>
        Reset filters
      </Button>
      <Button onClick={onClose}>Done</Button>
    </>
  )
  // The amounts are compared with null, so that a limit of 0 counts too: least 5 and most 0 brings
  // the hint. The dates are compared as text, and `to` is tested first because any date is greater
  // than an empty string.
  return (
    <Sheet title="Supplier bill filters" closeName="Close filters" footer={footer} onClose={onClose}>
      <Select
        label="Supplier"
        options={[{ value: '', label: 'All suppliers' }, ...supplierOptions(suppliers)]}
        {...field('supplier')}
      />
      <div className="grid grid-cols-2 items-start gap-3.5">
        <NumberField label="Minimum amount" placeholder="Any" {...field('least')} />
        <NumberField label="Maximum amount" placeholder="Any" {...field('most')} />
        {least !== null && most !== null && least > most && (
          <Hint>Minimum amount exceeds maximum amount.</Hint>
        )}
        <DateField label="From date" {...field('from')} />
        <DateField label="To date" {...field('to')} />
        {to && from > to && <Hint>From date is after To date.</Hint>}
      </div>
      <Select label="Sort by" options={ORDERS} {...field('order')} />
      <div>
        <ToggleRow label="Has photos" checked={filters.hasPhotos} onChange={field('hasPhotos').onChange} />
        <ToggleRow label="Has note" checked={filters.hasNote} onChange={field('hasNote').onChange} />
      </div>
    </Sheet>
  )
}

function Hint({ children }: { children: string }) {
  return (
    <p role="status" className="col-span-full -mt-2 text-sm text-warn">
      {children}
    </p>
  )
}
