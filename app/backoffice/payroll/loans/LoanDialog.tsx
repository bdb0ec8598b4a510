/*
 * Shows one loan with its balance and its installments, and lets an active loan be cancelled. The
 * loan comes in as a prop and no copy of it is kept here, so the figures change when the caller
 * passes a newer record. Cancelling has a task of its own in the dialog, while each installment
 * runs its own for changing the amount and for paying. A typed amount lives in its row until it is
 * saved by leaving the field, sent along with a payment, or saved as the row goes away.
 */
import { useState } from 'react'
import { formatDisplayDate, formatLoanAmount } from '../../../../common/payroll/display'
import { isCancelled, isPaid } from '../../../../common/payroll/loans'
import type { Repayment } from '../../../../common/records/fields/payroll'
import {
  cancelLoan,
  changeInstallmentAmount,
  type Loan,
  payLoanInstallment,
} from '../../../data/payroll/loans'
import { showToast } from '../../../foundation/events'
import { Button } from '../../../ui/controls/Button'
import { State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { NumberField } from '../../../ui/form/NumberField'
import { useOnLeave } from '../../../ui/form/useOnLeave'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { Dialog } from '../../../ui/layers/Dialog'
import { Status } from '../Status'

/** A loan's schedule, where installments are lowered and marked paid. */
export function LoanDialog({ loan, name, onClose }: { loan: Loan; name: string; onClose: () => void }) {
  const task = useTask()

  // Each step goes on only if the one before succeeded. When the question is declined or the
  // cancelling fails, the dialog stays open, and in the second case it shows the fault above the
  // payments.
  async function askAndCancel() {
    const text = 'Its unpaid installments can no longer be paid.'
    const question = {
      title: 'Cancel this loan?',
      text,
      confirm: 'Cancel loan',
      cancel: 'Keep',
      danger: true,
    }
    if (!(await confirmDialog(question))) return
    if (!(await task.run(() => cancelLoan(loan), 'Failed to cancel loan'))) return
    showToast('Loan cancelled', { type: 'success' })
    onClose()
  }

  const footer = (
    <>
      {loan.status === 'active' && (
        <Button variant="ghost" className="mr-auto" disabled={task.isBusy} onClick={askAndCancel}>
          Cancel loan
        </Button>
      )}
      <Button variant="quiet" onClick={onClose}>
        Close
      </Button>
    </>
  )
  return (
    <Dialog title={name} focusesClose busy={task.isBusy} footer={footer} onClose={onClose}>
      <div className="grid grid-cols-1 gap-3">
        <p className="flex flex-wrap items-center gap-x-4 gap-y-1 tabular-nums">
          <Status of={loan.status} />
          <span className="font-semibold">Balance {formatLoanAmount(loan.outstanding_amount)}</span>
          <span className="text-muted">Paid {formatLoanAmount(loan.paid_amount)}</span>
        </p>
        <Message isFault>{task.fault}</Message>
        <h3 className="text-sm font-semibold text-muted">Payments</h3>
        {/* Once no field is left in it, the list itself takes the focus, so that the keys can scroll it. */}
        <ul className="divide-y divide-line/55" tabIndex={loan.status === 'active' ? undefined : 0}>
          {loan.repayments.map(row => (
            <Installment key={row.id} loan={loan} row={row} />
          ))}
        </ul>
      </div>
    </Dialog>
  )
}

const LOWERED = 'Amount updated — balance split into later installments'

/**
 * One row of the schedule. A paid installment is plain text; an unpaid one has a field and a
 * button, both disabled once the loan is cancelled. Saving and paying go through the same `run`,
 * so they share one busy state and one place for the fault.
 */
function Installment({ loan, row }: { loan: Loan; row: Repayment }) {
  /** Undefined while nothing is typed: the field then follows the record. */
  const [typed, setTyped] = useState<number | null>()
  const task = useTask()
  // The amount still to be saved, or undefined if there is none. With 500 on record, typing 450
  // gives 450, typing 500 gives undefined, and an emptied field (null) gives 0. So undefined and 0
  // differ: code that tests for undefined lets 0 through, code that tests for truth does not.
  const wanted = typed === undefined || typed === row.amount ? undefined : (typed ?? 0)

  // After the work, done or failed, the field goes back to the record, so a refused amount does
  // not linger as if it were saved. Only a wanted 0 leaves the field as typed. `wanted` is the
  // value from the render in which the work began, not one typed later.
  async function run(work: () => Promise<void>, done: string, failure: string) {
    if (await task.run(work, failure)) showToast(done, { type: 'success' })
    if (wanted !== 0) setTyped(undefined)
  }
  // A new entry clears the fault, which was about the previous one.
  function type(amount: number | null) {
    setTyped(amount)
    task.setFault('')
  }
  // Runs whenever the field loses focus, also if nothing changed. Then it only forgets what was
  // typed, so that a 500 typed over 500 does not hold the field at 500 when the record changes
  // later.
  async function lower() {
    if (wanted === undefined) return setTyped(undefined)
    await run(() => changeInstallmentAmount(loan, row.id, wanted), LOWERED, 'Failed to update amount')
  }
  // Saves an amount that was typed but not yet sent. It does nothing for undefined or 0, nor while
  // the task is busy, when a save or payment from this row is already under way. The outcome goes
  // to toasts, since the row that would show `task.fault` may be gone.
  useOnLeave(() => {
    if (!wanted || task.isBusy) return
    changeInstallmentAmount(loan, row.id, wanted).then(
      () => showToast(LOWERED, { type: 'success' }),
      error => showToast(error.message, { type: 'error' }),
    )
  }, wanted)
  // Sends the typed amount along, so that changing and paying are one step. An untouched field
  // passes undefined.
  const pay = () =>
    run(
      () => payLoanInstallment(loan, row.id, wanted),
      'Marked paid — advance payment created',
      'Failed to mark paid',
    )

  return (
    <li className="grid grid-cols-1 gap-1.5 py-1.5 tabular-nums">
      <div className="flex min-h-10 items-center gap-2">
        <p className="flex flex-1 flex-wrap items-center gap-x-3">
          <span className="min-w-7 font-semibold">#{row.seq}</span>
          <span className="text-sm text-muted">
            {formatDisplayDate(isPaid(row) ? (row.payment_date ?? row.paid_at) : row.due_date)}
          </span>
        </p>
        {isPaid(row) ? (
          <>
            <span className="px-3">{formatLoanAmount(row.amount)}</span>
            <span className="w-16 text-center">
              <State tone="good">Paid</State>
            </span>
          </>
        ) : (
          <fieldset disabled={isCancelled(loan)} className="flex items-center gap-2">
            <NumberField
              label={`Amount for payment ${row.seq}`}
              hideLabel
              className="w-36"
              readOnly={task.isBusy}
              value={typed === undefined ? row.amount : typed}
              onChange={type}
              onBlur={lower}
              onKeyDown={event => event.key === 'Enter' && event.currentTarget.blur()}
            />
            <Button
              variant="quiet"
              className="w-16"
              busy={task.isBusy}
              // Leaving the field would save by itself first, and swallow this press.
              onMouseDown={event => wanted !== undefined && event.preventDefault()}
              onClick={pay}
            >
              {task.isBusy ? '…' : 'Paid'}
            </Button>
          </fieldset>
        )}
      </div>
      {/* The second half of a double tap is refused, which is no news beside "Paid". */}
      <Message isFault>{!isPaid(row) && task.fault}</Message>
    </li>
  )
}
