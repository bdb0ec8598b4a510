/*
 * Provides the filter button and the two filter dialogs of the accounts page, one for the account
 * list and one for an account's transactions. Nothing is stored here: each dialog shows the value
 * it is given and reports each choice through onChange at once. Both are built on FilterDialog,
 * which supplies the Reset and Done buttons.
 */
import type { ReactNode } from 'react'
import { TRANSACTION_STATUSES, TRANSACTION_TYPES } from '../../../../common/ledger/vocabulary'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { filter, settings } from '../../../ui/controls/icons'
import { Select } from '../../../ui/controls/Select'
import { Dot } from '../../../ui/controls/State'
import { Dialog } from '../../../ui/layers/Dialog'
import { type HistoryView, NO_FILTERS } from '../history/rowFilters'
import { ACCOUNT_TYPE_OPTIONS } from './AccountFormDialog'

/**
 * Puts the 'all' choice first and makes each value the lowercased label: 'Incoming' becomes {
 * value: 'incoming', label: 'Incoming' }. Whoever filters by these values must compare in lower
 * case.
 */
const choices = (all: string, labels: string[]) => [
  { value: 'all', label: all },
  ...labels.map(label => ({ value: label.toLowerCase(), label })),
]
const labelOf = ({ label }: { label: string }) => label

const DIRECTIONS = choices('All directions', ['Incoming', 'Outgoing', 'Neutral'])
/**
 * Only the labels of the vocabulary are used, so rewording a label there changes the filter value
 * too.
 */
const STATUSES = choices('All statuses', TRANSACTION_STATUSES.map(labelOf))
const TYPES = choices('All types', TRANSACTION_TYPES.map(labelOf))
/**
 * The const assertion keeps the values as the literals 'week', 'month' and 'none' instead of plain
 * strings, which ties them to the type of groupBy.
 */
const GROUPINGS = [
  { value: 'week', label: 'Week' },
  { value: 'month', label: 'Month' },
  { value: 'none', label: 'No grouping' },
] as const

interface FilterButtonProps {
  name: string
  /**
   * The visible text, hidden on small screens. The name stays available there as the title and in
   * the spoken label. With the label 'Asset' and the name 'Account filters', the button is
   * announced as 'Asset: Account filters'.
   */
  label: string
  isApplied: boolean
  onClick: () => void
}

export function FilterButton({ name, label, isApplied, onClick }: FilterButtonProps) {
  // Whoever speaks to his device says the word that he sees.
  const spoken = label === 'Filters' ? name : `${label}: ${name}`
  return (
    <Button variant="quiet" aria-label={spoken} title={name} onClick={onClick}>
      <Icon of={filter} />
      <span className="max-sm:hidden">{label}</span>
      {isApplied && (
        <span role="img" aria-label="Filters applied" className="flex">
          <Dot tone="info" />
        </span>
      )}
    </Button>
  )
}

interface FiltersProps<Value> {
  value: Value
  onChange: (value: Value) => void
  onClose: () => void
}

/**
 * The rest object type holds value and onChange, which are spread into the Select. The account
 * types are appended as they are instead of going through choices, because the account list
 * compares them exactly: 'asset' would not match 'Asset'.
 */
export function AccountFilters({ onClose, ...type }: FiltersProps<string>) {
  return (
    <FilterDialog title="Account filters" onReset={() => type.onChange('all')} onClose={onClose}>
      <Select
        label="Account type"
        options={[...choices('All types', []), ...ACCOUNT_TYPE_OPTIONS]}
        {...type}
      />
    </FilterDialog>
  )
}

export function TransactionFilters(props: FiltersProps<HistoryView> & { onLimits: () => void }) {
  const { value: view, onChange, onClose, onLimits } = props
  // Ties a Select to one property of the view. The generic Name makes value and onChange agree on
  // that property's type.
  const field = <Name extends keyof HistoryView>(name: Name) => ({
    value: view[name],
    // Hands over the whole view with one property replaced. It is built from the view of this
    // render, so the parent has to pass the new view back before the next choice, or that choice
    // would undo this one.
    onChange: (value: HistoryView[Name]) => onChange({ ...view, [name]: value }),
  })
  // The order of the spreads matters: NO_FILTERS overrides the view, and groupBy is set last.
  // Properties named by neither keep their present value.
  const reset = () => onChange({ ...view, ...NO_FILTERS, groupBy: 'week' })
  return (
    <FilterDialog title="Transaction filters" onReset={reset} onClose={onClose}>
      <Select label="Direction" options={DIRECTIONS} {...field('direction')} />
      <Select label="Status" options={STATUSES} {...field('status')} />
      <Select label="Type" options={TYPES} {...field('type')} />
      <Select label="Group by" options={GROUPINGS} {...field('groupBy')} />
      <Button variant="quiet" onClick={onLimits}>
        <Icon of={settings} />
        Payment limits
      </Button>
    </FilterDialog>
  )
}

interface FilterDialogProps {
  title: string
  onReset: () => void
  onClose: () => void
  children: ReactNode
}

/** Every choice applies at once. */
function FilterDialog({ onReset, children, ...dialog }: FilterDialogProps) {
  // Done merely closes, as there is nothing left to apply. onClose stays inside dialog so that the
  // Dialog below receives the same handler.
  const footer = (
    <>
      <Button variant="ghost" onClick={onReset}>
        Reset
      </Button>
      <Button onClick={dialog.onClose}>Done</Button>
    </>
  )
  return (
    <Dialog {...dialog} size="sm" closeName="Close filters" footer={footer}>
      <div className="grid grid-cols-1 gap-3.5">{children}</div>
    </Dialog>
  )
}
