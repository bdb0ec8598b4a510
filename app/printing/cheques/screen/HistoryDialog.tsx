/*
 * Lists the cheques kept in the desk's history and puts a chosen one back to work. An entry of
 * type 'batch' is recalled with all its items; any other fills the single cheque form again with
 * its payee, amount and date. Showing and clearing both go through the same kept store, which
 * holds the entries as one array.
 */
import { formatChequeAmount } from '../../../../common/cheques/amountInWords'
import { formatApiDateNumeric } from '../../../../common/time/dateDisplay'
import { Button } from '../../../ui/controls/Button'
import { cheque } from '../../../ui/controls/icons'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { Dialog } from '../../../ui/layers/Dialog'
import { List } from '../../../ui/lists/List'
import { changeForm, recallHistoryBatch } from '../batch/changeBatch'
import { useDesk } from '../desk'
import { type ChequeHistoryEntry, datePreset } from '../kept'

export function HistoryDialog({ onClose }: { onClose: () => void }) {
  const { desk } = useDesk()
  const history = desk.kept.history.use()

  // Nothing is written unless the question is confirmed. The button that leads here is drawn only
  // while the history has entries.
  async function clear() {
    if (await confirmDialog({ title: 'Clear history?', confirm: 'Clear', danger: true }))
      desk.kept.history.write([])
  }

  function takeUp({ type, items, payee, amount, date }: ChequeHistoryEntry) {
    onClose()
    // A batch leaves here, so the preset and the form below stay as they were; `void` means nobody
    // waits for the recall.
    if (type === 'batch') return void recallHistoryBatch(desk, items)
    // The entry brings a date of its own, so the preset becomes 'custom' before that date reaches
    // the form.
    datePreset.write('custom')
    // With `editedRow` null the form is tied to no row, so the values taken up do not land in one
    // that was being edited.
    desk.set({ isFormOpen: true, editedRow: null })
    changeForm(desk, { payee, amount, date })
  }

  return (
    <Dialog
      title="Recent Cheques"
      closeName="Close recent cheques"
      focusesClose
      onClose={onClose}
      footer={
        history.length > 0 && (
          <Button variant="quiet" onClick={clear}>
            Clear
          </Button>
        )
      }
    >
      <List
        items={history}
        getKey={(_, index) => index}
        empty={{ icon: cheque, title: 'No cheques printed yet.' }}
        renderItem={entry => (
          <div className="flex flex-wrap items-center justify-end gap-x-3 gap-y-1 py-2.5">
            <p className="min-w-0 flex-1 basis-44 [overflow-wrap:anywhere]">
              <span className="block font-semibold">{entry.payee}</span>
              <span className="text-muted text-xs">
                {`${entry.bank} · ${formatApiDateNumeric(entry.date)}${entry.source === 'transaction' ? ' · Printed' : ''}`}
              </span>
            </p>
            <span className="tabular-nums">{formatChequeAmount(entry.amount)}</span>
            <Button variant="quiet" size="sm" onClick={() => takeUp(entry)}>
              {entry.type === 'batch' ? 'Recall Batch' : 'Reuse'}
            </Button>
          </div>
        )}
      />
    </Dialog>
  )
}
