/*
 * Shows the three choices that narrow and order the customer list, with a reset and a close
 * button. It holds no state: the current filters come in as a prop, and a choice goes out through
 * onChange as a whole new Filters object. The caller must pass that object back in for the dialog
 * to show it.
 */
import { Button } from '../../../ui/controls/Button'
import { type Option, Select } from '../../../ui/controls/Select'
import { Dialog } from '../../../ui/layers/Dialog'
import { type Filters, NO_FILTERS } from './directory'

/**
 * The values are the keys of BALANCE_TESTS in directory.ts, where arrange looks up the chosen one:
 * 'due' keeps balances above 0, 'credit' those below.
 */
const BALANCES = [
  { value: 'all', label: 'All balances' },
  { value: 'due', label: 'Due' },
  { value: 'credit', label: 'Credit' },
  { value: 'zero', label: 'Zero' },
] as const

const ORDERS = [
  { value: 'due', label: 'Balance due' },
  { value: 'name', label: 'Name' },
] as const

interface FiltersDialogProps {
  types: readonly Option<string>[]
  filters: Filters
  onChange: (filters: Filters) => void
  onClose: () => void
}

/** Each choice acts at once. */
export function FiltersDialog({ types, filters, onChange, onClose }: FiltersDialogProps) {
  // Ties one select to one filter. With field('balance'), choosing 'due' sends { ...filters,
  // balance: 'due' }, so the type and the order stay as they were.
  const field = <Name extends keyof Filters>(name: Name) => ({
    value: filters[name],
    onChange: (value: Filters[Name]) => onChange({ ...filters, [name]: value }),
  })
  return (
    <Dialog
      title="Customer filters"
      closeName="Close filters"
      size="sm"
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={() => onChange(NO_FILTERS)}>
            Reset filters
          </Button>
          <Button onClick={onClose}>Done</Button>
        </>
      }
    >
      <div className="grid grid-cols-1 gap-3.5">
        <Select label="Customer type" placeholder="All types" options={types} {...field('type')} />
        <Select label="Balance" options={BALANCES} {...field('balance')} />
        <Select label="Sort by" options={ORDERS} {...field('order')} />
      </div>
    </Dialog>
  )
}
