/*
 * Draws the card around the batch: a head with the total and the count, the actions, the filters
 * and the list of rows. It works out little itself: the BatchView comes in ready made, a press
 * changes the desk or the stored rows, and a new view flows down. The total and the marking go by
 * toPrint, so they follow what would be printed rather than what is merely ticked. While a row or
 * a print amount is open, a listener on the document watches for the press that ends the editing.
 */
import { useEffect } from 'react'
import { formatChequeAmount } from '../../../../common/cheques/amountInWords'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Icon } from '../../../ui/controls/Icon'
import { check, close } from '../../../ui/controls/icons'
import { useTask } from '../../../ui/form/useTask'
import { RenderWindow } from '../../../ui/lists/RenderWindow'
import { useDesk } from '../desk'
import { markSelectedChequesPrinted } from '../pdf/printCheques'
import { BatchFilters } from './BatchFilters'
import { BatchRow } from './BatchRow'
import { type BatchView, NO_BANK, totalOf } from './batchView'
import { clearBatch, finishRow, setTicks } from './changeBatch'
import { transactionKeysOf } from './rows'

/** The cheques that wait to be printed together. */
export function BatchCard({ batch }: { batch: BatchView }) {
  const { desk } = useDesk()
  const marking = useTask()
  useEditingEnds()
  const { rows, visible, ticked, toPrint, bank } = batch
  // An empty list counts as fully ticked here, but then the button that uses this is not drawn.
  const isAllTicked = visible.every(({ id }) => ticked.has(id))
  // Counted over the whole batch and not the narrowed list, so a cheque keeps its number: the
  // third row still reads 3 when a chosen bank leaves it alone on the screen.
  const places = new Map(rows.map(({ id }, index) => [id, index + 1]))
  // With five rows, three of them ticked and two of those under the chosen bank, this reads "2 of
  // 5 ticked". The button below says "3 ticked", because it clears the hidden ticks too.
  const count = ticked.size
    ? `${toPrint.length} of ${rows.length} ticked`
    : `${bank === null ? '' : `${visible.length} of `}${rows.length} item(s)`
  const small = { variant: 'quiet', size: 'sm' } as const

  return (
    <div data-batch-card>
      <Card
        title="Batch Printing"
        headerExtra={
          <p className="ml-auto text-right tabular-nums">
            {formatChequeAmount(totalOf(toPrint))}
            <span className="block font-normal text-muted text-xs">{count}</span>
          </p>
        }
      >
        <div className="flex flex-col gap-4">
          <div className="flex flex-wrap gap-2">
            <Button {...small} onClick={() => clearBatch(desk)}>
              Clear Batch
            </Button>
            {visible.length > 0 && (
              <Button
                {...small}
                title={isAllTicked ? 'Untick all visible rows' : 'Tick all visible rows'}
                onClick={() => setTicks(desk, visible, !isAllTicked)}
              >
                {isAllTicked ? 'Unselect all' : 'Select all'}
              </Button>
            )}
            {batch.isFromLedger && (
              <Button
                {...small}
                title="Mark the selected transaction cheques as printed. Amounts are not changed."
                busy={marking.isBusy}
                onClick={() => marking.run(() => markSelectedChequesPrinted(desk))}
              >
                <Icon of={check} size={14} />
                Marked as printed ({transactionKeysOf(toPrint).length})
              </Button>
            )}
            {ticked.size > 0 && (
              <Button {...small} title="Clear row selection" onClick={() => desk.set({ ticked: [] })}>
                <Icon of={close} size={14} />
                {ticked.size} ticked
              </Button>
            )}
            {bank !== null && (
              <Button {...small} title="Clear the selected bank" onClick={() => desk.set(NO_BANK)}>
                <Icon of={close} size={14} />
                Clear bank
              </Button>
            )}
          </div>
          <BatchFilters batch={batch} />
          {rows.length === 0 ? (
            <p className="text-muted text-sm">
              {batch.isFromLedger
                ? 'No cheque of the ledger is waiting to be printed.'
                : 'Add cheques here to print several in one go.'}
            </p>
          ) : (
            <div className="flex flex-col gap-1.5">
              <RenderWindow
                items={visible}
                initialCount={40}
                resetKey={bank ?? ''}
                renderItem={row => (
                  <BatchRow key={row.id} row={row} place={places.get(row.id)} isTicked={ticked.has(row.id)} />
                )}
              />
            </div>
          )}
        </div>
      </Card>
    </div>
  )
}

/** A press away from the rows and the form ends the editing of a row; one on the card itself also that of an amount. */
function useEditingEnds(): void {
  // At most one of the two is set, since editRow and editBatchRowPrintAmount each close the other.
  const { desk, editedRow, printAmount } = useDesk()
  const isEditing = editedRow !== null || printAmount !== null
  // It depends on a plain yes or no, so the listener is not taken off and added again for each
  // digit that goes into printAmount.
  useEffect(() => {
    if (!isEditing) return
    function onPress({ target }: MouseEvent) {
      // The calendar of the form opens in a layer of its own.
      if (!(target instanceof Element) || target.closest('[data-edits-row], [role=dialog]')) return
      // Asked of the desk at the time of the press: the effect does not run again when the editing
      // passes from an amount to a row, so a value from the render could be stale.
      if (desk.get().editedRow !== null) {
        // A typed date counts once its field is left, which would only follow this press.
        if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
        // Must follow the blur, as changeForm hands a change on to the row only while editedRow is
        // set.
        finishRow(desk)
      }
      if (target.closest('[data-batch-card]') && !target.closest('button, fieldset'))
        desk.set({ printAmount: null })
    }
    // A mousedown comes before the click, so the editing has ended by the time a pressed button
    // acts.
    document.addEventListener('mousedown', onPress)
    return () => document.removeEventListener('mousedown', onPress)
  }, [desk, isEditing])
}
