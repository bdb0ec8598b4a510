/*
 * Puts the whole cheque screen together: source, bank, preview, form, print buttons and batch. The
 * desk holds the shared state, and useBatch gives the view of the batch that the form's folding,
 * the buttons and the list go by. Here it is decided which cheque the preview shows, and a form
 * dated today is moved on when the day changes. The print buttons hand over to printCheques, which
 * reads the desk itself, so no cheque is passed to it.
 */
import { type ReactNode, useEffect, useRef } from 'react'
import { createPdf } from '../../../documents/createPdf'
import { useBusinessDay } from '../../../foundation/useBusinessDay'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Choice } from '../../../ui/controls/Choice'
import { Icon } from '../../../ui/controls/Icon'
import { download, print } from '../../../ui/controls/icons'
import { ignoreHeldEnter } from '../../../ui/controls/ignoreHeldEnter'
import { useTask } from '../../../ui/form/useTask'
import { BankBar } from '../banks/BankBar'
import { BankPicker } from '../banks/BankPicker'
import { loadLayouts } from '../banks/layouts'
import { BatchCard } from '../batch/BatchCard'
import type { BatchView } from '../batch/batchView'
import { setSource, useBatch } from '../batch/changeBatch'
import { useDesk } from '../desk'
import { ChequeLayoutEditor } from '../editor/ChequeLayoutEditor'
import { ZoomSlider } from '../editor/controls'
import { printCheques } from '../pdf/printCheques'
import { ChequeForm } from './ChequeForm'
import { ChequePreview } from './ChequePreview'

/**
 * The values are booleans since they are compared with batch.isFromLedger and go straight to
 * setSource.
 */
const SOURCES = [
  { value: false, label: 'Manual' },
  { value: true, label: 'Transactions' },
]

/** The same for staff and guests. `children` stand above the cheque. */
export function ChequeScreen({ children }: { children?: ReactNode }) {
  const { desk, isPickingBank, isEditingLayout, isFormOpen, form, printAmount } = useDesk()
  const batch = useBatch()
  useEffect(() => {
    void loadLayouts(desk)
    // A phone shares a file only right after a press, so the writer must be here by then.
    createPdf().catch(() => {})
  }, [desk])

  // The screen may stay open for days: a cheque of today must not get yesterday's date.
  const today = useBusinessDay()
  // The day at the last run of the effect below, needed to tell a form that was dated "today" from
  // one with a date of its own.
  const lastDay = useRef(today)
  // When the day goes from 2026-03-05 to 2026-03-06, a form dated the 5th moves to the 6th, while
  // one dated the 20th stays. A row under edit keeps its date, which belongs to the batch. The
  // form is read from the desk inside the effect, so typing does not run it again.
  useEffect(() => {
    const { form, editedRow } = desk.get()
    if (lastDay.current !== today && form.date === lastDay.current && editedRow === null)
      desk.set({ form: { ...form, date: today } })
    // This must come after the comparison, or no change of day would ever be seen. At the first
    // run both days are equal and nothing is set.
    lastDay.current = today
  }, [desk, today])

  // The ledger's cheques are shown, never copied into the form, from where they could be printed once more.
  const corrected = batch.rows.find(({ id }) => id === printAmount?.row)
  // The order decides. A row whose amount is being typed comes first, with the typed value, or an
  // empty amount while there is none. Next, with the ledger as source and the form folded, comes
  // the first row to print. In all other cases, also when no row is chosen, the form is shown.
  const shown = corrected
    ? { ...corrected, amount: String(printAmount?.value ?? '') }
    : (batch.isFromLedger && !isFormOpen && batch.toPrint[0]) || form

  return (
    <div className="flex flex-col gap-4">
      <div className="flex flex-wrap items-center justify-between gap-3">
        <p className="text-muted text-sm">
          Choose a bank, prepare the cheque, then print one or a selected batch.
        </p>
        {desk.account && (
          <Choice
            label="Cheque source"
            hideLabel
            as="segments"
            className="max-sm:w-full"
            options={SOURCES}
            value={batch.isFromLedger}
            onChange={isOn => setSource(desk, isOn)}
          />
        )}
      </div>
      {children}
      {isPickingBank ? (
        <BankPicker />
      ) : (
        <div
          className={classes(
            'grid grid-cols-1 items-start gap-4',
            isEditingLayout ? 'wide:grid-cols-[3fr_2fr]' : 'wide:grid-cols-2',
          )}
        >
          <div className="flex min-w-0 flex-col gap-4 wide:sticky wide:top-20">
            <Card title="Cheque preview">
              <div className="flex flex-col gap-3">
                <ChequePreview cheque={shown} />
                {isEditingLayout && <ZoomSlider label="Cheque preview zoom" />}
              </div>
            </Card>
            <BankBar />
          </div>
          <div className="flex flex-col gap-4">
            {isEditingLayout && <ChequeLayoutEditor />}
            <ChequeForm canFold={batch.isFromLedger} />
            <PrintButtons batch={batch} />
            <BatchCard batch={batch} />
          </div>
        </div>
      )}
    </div>
  )
}

/**
 * Both buttons run the same print and differ in the flag that says whether the PDF is meant for
 * the printer.
 */
function PrintButtons({ batch: { rows, toPrint } }: { batch: BatchView }) {
  const { desk, isEditingLayout } = useDesk()
  // One task serves both buttons, so a download and a print go through the same run.
  const printing = useTask()
  const count = toPrint.length
  // With five rows, all chosen gives "Print Batch" and two chosen "Print (2)". An empty list
  // leaves the bare verb; if rows are listed but none is chosen, "(0)" says so before the press.
  const what = rows.length === 0 ? '' : count === rows.length ? ' Batch' : ` (${count})`
  // The Print button loses its emphasis while the layout is edited, but it still works then. A
  // press by keyboard has a detail of 0 and passes the check for double clicks.
  const button = (verb: string, icon: string, isForPrinter: boolean) => (
    <Button
      size="lg"
      variant={isForPrinter && !isEditingLayout ? 'primary' : 'quiet'}
      title={count ? `${verb} ${count} selected cheque(s)` : undefined}
      // A held key, or the second half of a double click, would spoil further leaves.
      onKeyDown={ignoreHeldEnter}
      onClick={event => event.detail < 2 && printing.run(() => printCheques(desk, isForPrinter))}
    >
      <Icon of={icon} />
      {verb + what}
    </Button>
  )
  return (
    <div className="grid grid-cols-2 gap-3">
      {button('Download', download, false)}
      {button('Print', print, true)}
    </div>
  )
}
