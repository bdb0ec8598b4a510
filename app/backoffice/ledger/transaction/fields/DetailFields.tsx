/*
 * Shows the first section of the transaction form: type, date, amount, payment method and the
 * switches for dividing a payment. It reads the entry and sends each choice back as an action,
 * keeping nothing itself. Where a type has to be picked, the other fields wait until that is done.
 * The same date and amount fields serve a single payment and a divided one, with labels that say
 * which is meant.
 */
import {
  CHEQUE_AMOUNT_THRESHOLD,
  PAYMENT_METHODS,
  TRANSACTION_TYPES,
} from '../../../../../common/ledger/vocabulary'
import { formatRupeesCompact } from '../../../../../common/money'
import { ChipSelect } from '../../../../ui/controls/ChipSelect'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { DateField } from '../../../../ui/form/DateField'
import { FormSection } from '../../../../ui/form/FormSection'
import { NumberField } from '../../../../ui/form/NumberField'
import { type DivisionChoices, isDivided, mayDivide } from '../entry/entry'
import type { EntryForm } from '../useEntry'
import { optionsWithIcons } from './optionsWithIcons'

/**
 * The second date in the example fits the pattern but does not exist, as June has 30 days.
 */
export const NO_SUCH_DAY =
  'Invalid date — use DD.MM.YYYY (check day matches month, e.g. 30.06.2026 not 31.06.2026)'

/**
 * The amount is formatted from the shared threshold, so the text follows when that value changes.
 */
const CHEQUE_HINT = `Amount ${formatRupeesCompact(CHEQUE_AMOUNT_THRESHOLD)} or more switches to Cheque and Pending (unless you choose another method).`

/** What kind of transaction it is, when, how much and how it is paid. */
export function DetailFields({ form }: { form: EntryForm }) {
  const { entry, act } = form
  const { mode, values, division, isTypePicked } = entry
  // Sends just the choices that changed, so switching one toggle says nothing about the other.
  const choose = (choices: Partial<DivisionChoices>) => act({ do: 'divide', step: { do: 'choose', choices } })
  const isInParts = isDivided(entry)
  // An amount equal to the threshold counts as large, and an empty one counts as 0. The hint is
  // left out for scanned cheques and for a transaction being edited.
  const isLarge = (values.amount ?? 0) >= CHEQUE_AMOUNT_THRESHOLD && !entry.scan && !form.around.edited
  // A divided entry has one date, and anchorEnd says which end of the schedule it marks.
  const scheduleLabel = division.anchorEnd ? 'End date *' : 'Starting date *'

  // The type chips appear in the general and edit modes alone. Leaving the amount field is
  // reported as a step of its own, apart from the changes made while typing, so that a half-typed
  // amount is not taken for the finished one. Whether dividing is offered and whether it is in
  // effect are separate questions: the first shows the main switch, the second the one for the end
  // date.
  return (
    <FormSection title="Transaction details">
      {(mode === 'general' || mode === 'edit') && (
        <ChipSelect
          label="Type *"
          className="col-span-full"
          options={optionsWithIcons(TRANSACTION_TYPES)}
          value={isTypePicked ? values.type : undefined}
          help={isTypePicked ? undefined : 'Enter the date and amount to continue with payment details.'}
          fault={form.faultAt('type')}
          onChange={type => act({ do: 'chooseType', type })}
        />
      )}
      {isTypePicked && (
        <>
          <DateField
            label={isInParts ? scheduleLabel : 'Date *'}
            unreadFault={NO_SUCH_DAY}
            {...form.field('date')}
          />
          <NumberField
            label={isInParts ? 'Total amount *' : 'Amount *'}
            placeholder="0.00"
            autoFocus={mode === 'supplier' || (mode === 'customer' && !entry.scan)}
            {...form.field('amount')}
            onBlur={() => form.dispatch({ do: 'leaveAmount' })}
          />
          <ChipSelect
            label="Payment method *"
            className="col-span-full"
            options={optionsWithIcons(PAYMENT_METHODS)}
            value={values.payment_method}
            help={isLarge ? CHEQUE_HINT : undefined}
            onChange={method => act({ do: 'chooseMethod', method })}
          />
        </>
      )}
      {isTypePicked && mayDivide(entry) && (
        <div className="col-span-full flex flex-wrap gap-x-6">
          <ToggleRow label="Multiple payments" checked={division.isOn} onChange={isOn => choose({ isOn })} />
          {isInParts && (
            <ToggleRow
              label="Set as end date"
              checked={division.anchorEnd}
              onChange={anchorEnd => choose({ anchorEnd })}
            />
          )}
        </div>
      )}
    </FormSection>
  )
}
