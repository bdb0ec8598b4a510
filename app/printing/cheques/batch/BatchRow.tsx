/*
 * Draws one cheque of the batch with its tick box and its ways to be changed. A cheque of the
 * ledger offers just a print amount, typed into a small form under the row, while a typed cheque
 * is loaded into the main form or deleted. The amount being typed lives on the desk as
 * printAmount, and the stored row stays as it was until savePrintAmount runs. Loading a row goes
 * through leavePage first, since editRow overwrites what the main form holds.
 */
import { formatChequeAmount } from '../../../../common/cheques/amountInWords'
import { USUAL_PAYEE } from '../../../../common/cheques/cheque'
import { formatApiDateNumeric } from '../../../../common/time/dateDisplay'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { IconButton } from '../../../ui/controls/IconButton'
import { edit, trash } from '../../../ui/controls/icons'
import { NumberField } from '../../../ui/form/NumberField'
import { leavePage } from '../../../ui/layers/unsavedWork'
import { useDesk } from '../desk'
import { deleteRow, editBatchRowPrintAmount, editRow, savePrintAmount, setTicks } from './changeBatch'
import type { ChequeBatchRow } from './rows'

export function BatchRow({
  row,
  place,
  isTicked,
}: {
  row: ChequeBatchRow
  /**
   * The place in the whole batch, counted from one. It is optional because the caller looks it up
   * in a Map.
   */
  place?: number
  /**
   * Says what is ticked, not what prints: a typed batch without ticks prints its visible rows
   * although their boxes are empty.
   */
  isTicked: boolean
}) {
  const { desk, editedRow, printAmount } = useDesk()
  // The desk holds a single printAmount, so the form opens under the one row that it names, and
  // opening another row closes this one.
  const typed = printAmount?.row === row.id ? printAmount : null
  // Compared as numbers, since the texts may differ for the same sum: "100.00" saved over "100"
  // shows no note, while "90.00" does.
  const differs = row.printAmountEdited && Number(row.amount) !== Number(row.sourceAmount)
  // The data-edits-row mark tells useEditingEnds in BatchCard that a press in here does not end
  // the editing. Without it, a press into the amount field could close the form around it.
  return (
    <div
      data-edits-row
      className={classes(
        'rounded-control border px-3',
        typed || editedRow === row.id ? 'border-accent' : 'border-line',
        isTicked && 'bg-raised',
      )}
    >
      <div className="flex items-center gap-1">
        <label className="flex min-w-0 flex-1 cursor-pointer items-center gap-3 py-2.5 pr-1">
          <input
            type="checkbox"
            className="ui-check shrink-0"
            title={isTicked ? 'Untick — exclude from print' : 'Tick — include only this in print'}
            checked={isTicked}
            onChange={() => setTicks(desk, [row], !isTicked)}
          />
          <span className="flex min-w-0 flex-1 flex-col gap-x-3 [overflow-wrap:anywhere] sm:flex-row sm:items-center">
            <span className="min-w-0 flex-1">
              <span className="block font-semibold">{`${place}. ${row.payee || USUAL_PAYEE}`}</span>
              {row.supplierName && <span className="block text-sm">{row.supplierName}</span>}
              {row.notes && <span className="line-clamp-2 text-muted text-xs">{row.notes}</span>}
              <span className="block text-muted text-xs">{`${row.bankName} · ${formatApiDateNumeric(row.date)}`}</span>
            </span>
            <span className="font-semibold tabular-nums sm:text-right">
              {formatChequeAmount(row.amount)}
              {differs && <span className="block font-normal text-warn text-xs">Print only</span>}
            </span>
          </span>
        </label>
        {row.fromTransaction ? (
          <IconButton
            name="Edit print amount"
            icon={edit}
            onClick={() => editBatchRowPrintAmount(desk, row)}
          />
        ) : (
          <>
            <IconButton
              name="Edit row"
              title="Edit row in form"
              icon={edit}
              onClick={() => leavePage(() => editRow(desk, row))}
            />
            <IconButton name="Delete row" icon={trash} onClick={() => deleteRow(desk, row)} />
          </>
        )}
      </div>
      {typed && (
        <form
          className="flex flex-col gap-2 pb-3"
          onSubmit={event => {
            // Otherwise the browser would submit the form itself and load the page anew.
            event.preventDefault()
            // The result can be ignored: a refused amount leaves printAmount set, so the form
            // stays open with what was typed, and a saved one clears it.
            savePrintAmount(desk)
          }}
        >
          <NumberField
            label="Print amount"
            autoFocus
            help={`Saved for printing only.${row.sourceAmount ? ` Transaction amount stays ${formatChequeAmount(row.sourceAmount)}.` : ' The transaction record is not changed.'}`}
            value={typed.value}
            onChange={value => desk.set({ printAmount: { ...typed, value } })}
          />
          <div className="flex justify-end gap-2">
            <Button variant="ghost" onClick={() => desk.set({ printAmount: null })}>
              Cancel
            </Button>
            <Button variant="quiet" type="submit">
              Save
            </Button>
          </div>
        </form>
      )}
    </div>
  )
}
