/*
 * Shows one cheque of the review as a line with date, amount and a button that opens its bank and
 * number. The row's values come from the entry, and each change goes back as a changeCheque step
 * with the row's id. Which row is open is kept by the parent and changed through onOpen, but a
 * fault in the hidden fields opens the row by itself.
 */
import { useEffect } from 'react'
import { Button } from '../../../../ui/controls/Button'
import { Icon } from '../../../../ui/controls/Icon'
import { down, up } from '../../../../ui/controls/icons'
import { DateField } from '../../../../ui/form/DateField'
import { FieldGrid } from '../../../../ui/form/FormSection'
import { NumberField } from '../../../../ui/form/NumberField'
import { type ChequeReviewRow, nameOfBank } from '../entry/entry'
import type { EntryForm } from '../useEntry'
import { BankPicker, ChequeNumberField } from './BankPicker'

interface ChequeRowProps {
  form: EntryForm
  row: ChequeReviewRow
  /**
   * Counts from 1 and serves for display; steps and faults go by the row's id, which stays right
   * when another cheque is removed.
   */
  position: number
  namesPhoto: boolean
  isOpen: boolean
  /**
   * Null closes the open row. The function should stay the same between renders, as a state setter
   * does, because the effect below depends on it.
   */
  onOpen: (id: number | null) => void
}

/** One cheque of the review. */
export function ChequeRow({ form, row, position, namesPhoto, isOpen, onOpen }: ChequeRowProps) {
  const { id } = row
  const bankFault = form.faultAt(`cheque ${id} bank`)
  const numberFault = form.faultAt(`cheque ${id} number`)
  // Faults of the date and the amount are left out, since those fields are in view anyway.
  const hasFaultInside = Boolean(bankFault || numberFault)
  // It stays open while the fault is being mended.
  useEffect(() => {
    if (hasFaultInside) onOpen(id)
  }, [hasFaultInside, id, onOpen])
  // The parent remembers one id, so with faults in two rows this is what shows both. It also means
  // that the button cannot close a row before its fault is gone.
  const isShown = isOpen || hasFaultInside

  // Ties a field of the row to an input. The name decides the type of both the value and the
  // change, and just that field is sent, so the others keep what they hold.
  const control = <Name extends keyof ChequeReviewRow>(name: Name, fault: string | undefined) => ({
    value: row[name],
    fault,
    onChange: (value: ChequeReviewRow[Name]) =>
      form.act({ do: 'review', step: { do: 'changeCheque', id, changes: { [name]: value } } }),
  })

  // The bank fault goes to one place: to the list while no bank is chosen, otherwise to the typed
  // name, which BankPicker shows just for another bank. The button's text sums up both hidden
  // values, so that a missing bank or number can be seen while the row is closed. The photo's
  // index counts from 0 and is shown from 1.
  return (
    <fieldset className="grid min-w-0 grid-cols-1 gap-3">
      <legend className="mb-1 text-xs text-muted">
        Cheque {position} · Photo {row.photoIndex + 1}
      </legend>
      <div className="grid grid-cols-2 items-start gap-2 sm:grid-cols-[10rem_10rem_minmax(0,1fr)]">
        <DateField
          label={`Date for cheque ${position}`}
          hideLabel
          unreadFault={`Cheque ${position}: enter a valid date (DD.MM.YYYY).`}
          {...control('date', form.faultAt(`cheque ${id} date`))}
        />
        <NumberField
          label={`Amount for cheque ${position}`}
          hideLabel
          placeholder="Amount (Rs.)"
          {...control('amount', form.faultAt(`cheque ${id} amount`))}
        />
        <button
          type="button"
          className="ui-input max-sm:col-span-2"
          aria-expanded={isShown}
          onClick={() => onOpen(isShown ? null : id)}
        >
          <span className="truncate">{nameOfBank(row.bank, row.otherBank) || 'Select bank'}</span>
          <span className="max-w-1/2 shrink-0 grow truncate text-muted">
            · {row.number ? `#${row.number}` : 'Number needed'}
          </span>
          <Icon of={isShown ? up : down} size={16} className="ml-auto text-muted" />
        </button>
      </div>
      {isShown && (
        <FieldGrid>
          <BankPicker
            around={form.around}
            bank={control('bank', row.bank ? undefined : bankFault)}
            other={control('otherBank', bankFault)}
          />
          <ChequeNumberField {...control('number', numberFault)} />
          <div className="col-span-full flex items-center justify-between">
            <span className="text-xs text-muted">{namesPhoto && `Source photo ${row.photoIndex + 1}`}</span>
            <Button
              variant="danger"
              size="sm"
              aria-label={`Remove cheque ${position}`}
              onClick={() => form.act({ do: 'review', step: { do: 'removeCheque', id } })}
            >
              Remove cheque
            </Button>
          </div>
        </FieldGrid>
      )}
    </fieldset>
  )
}
