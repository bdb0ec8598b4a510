/*
 * A section that folds open to show display price, dates, description and notes. The field
 * settings decide which of them appear, and the values go to the form store as they are typed.
 * Whether it is open is also in that store, so other code can unfold it, as `fillOf` does when a
 * reading brings a date or a description.
 */
import { LONGEST_TEXT } from '../../../../common/products/longestText'
import { DateField } from '../../../ui/form/DateField'
import { TextArea } from '../../../ui/form/TextArea'
import { FigureField } from '../prices/FigureField'
import { useProductForm, useProductFormStore } from '../state/store'
import { Pair } from './Pair'

/**
 * Names of settings, not of values: `displayProfit` governs the value `displayProfitPercent`. A
 * field drawn below must be listed here too, or the section would vanish when that field is the
 * only one shown.
 */
const FIELDS = [
  'displayPrice',
  'displayProfit',
  'manufactureDate',
  'expiryDate',
  'description',
  'notes',
] as const

export function AdvancedDetails() {
  const form = useProductFormStore()
  const state = useProductForm(
    'fieldSettings',
    'showAdvancedDetails',
    'manufactureDate',
    'expiryDate',
    'description',
    'notes',
  )
  const { fieldSettings: shown, showAdvancedDetails: isOpen } = state
  // With all of these fields hidden, the heading goes as well.
  if (!FIELDS.some(name => shown[name])) return null
  // Ties one text value to the store; the name serves both to read and to write it.
  const field = (name: 'manufactureDate' | 'expiryDate' | 'description' | 'notes') => ({
    value: state[name],
    onChange: (text: string) => form.setState({ [name]: text }),
  })
  // Adds the length limit and a `data-entry` mark, which matches the name used in the Enter order.
  // The dates have no place in that order and use `field` alone.
  const text = (name: 'description' | 'notes') => ({
    maxLength: LONGEST_TEXT,
    'data-entry': name,
    ...field(name),
  })
  return (
    <section className="grid gap-3 border-t border-line pt-2">
      <button
        type="button"
        className="flex min-h-control items-center justify-between rounded-small font-semibold"
        aria-expanded={isOpen}
        aria-keyshortcuts="Alt+A"
        onClick={() => form.setState({ showAdvancedDetails: !isOpen })}
      >
        Advanced Details
        <span aria-hidden="true" className="text-muted">
          {isOpen ? '▾' : '▸'}
        </span>
      </button>
      {isOpen && (
        <Pair>
          {shown.displayPrice && <FigureField name="displayPrice" label="Display Price (MRP)" />}
          {shown.displayProfit && (
            <FigureField name="displayProfitPercent" label="Display Profit %" placeholder="0.00" />
          )}
          {shown.manufactureDate && <DateField label="Mfg Date" {...field('manufactureDate')} />}
          {shown.expiryDate && <DateField label="Exp Date" {...field('expiryDate')} />}
          {shown.description && <TextArea label="Item Description" {...text('description')} />}
          {shown.notes && <TextArea label="Notes" rows={2} {...text('notes')} />}
        </Pair>
      )}
    </section>
  )
}
