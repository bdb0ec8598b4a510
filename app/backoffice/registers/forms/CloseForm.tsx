/*
 * Closes a register: the user counts the cash, types the sum, sees how far it lies from the
 * expected balance and saves. The figures come from useRegisterSummary; while there are none, the
 * dialog still takes a count but shows neither the summary nor the difference. The typed values
 * live in the form, check judges them, and save passes the result of closeRegister on to the
 * parent. SessionSummary and Difference hold no state and draw what they are given.
 */
import { formatRupees, readCents, TOO_LARGE_RUPEES, toRupees } from '../../../../common/money'
import type { RegisterFigures } from '../../../../common/register/registerSummary'
import { type ClosedRegister, closeRegister } from '../../../data/registers/closeRegister'
import type { RegisterSession } from '../../../data/registers/session'
import { showToast } from '../../../foundation/events'
import { FormDialog } from '../../../ui/form/FormDialog'
import { NumberField } from '../../../ui/form/NumberField'
import { TextArea } from '../../../ui/form/TextArea'
import { type Form, useForm } from '../../../ui/form/useForm'
import { describeDrawer } from '../describeDrawer'
import { amountRow, FigureRows, FigureSection, gainRow, ifAny, lossRow } from '../FigureRows'
import { useRegisterSummary } from '../useRegisterSummary'
import { SavedBreakdown } from './SavedBreakdown'

type Values = { cash: number | null; notes: string }

interface CloseFormProps {
  register: RegisterSession
  isShown: boolean
  onClosed: (closed: ClosedRegister) => void
  onClose: () => void
}

export function CloseForm({ register, isShown, onClosed, onClose }: CloseFormProps) {
  // Hooks must run in the same order on every render, so this call stands above the early return
  // below. Passing null while the form is hidden asks for no register's figures.
  const summary = useRegisterSummary(isShown ? register : null)
  const form: Form<Values> = useForm<Values>({
    initial: { cash: null, notes: '' },
    // Null means that nothing was typed and is refused, while 0 is a valid count of an empty
    // drawer. A test such as !cash would refuse both. The limit itself is already too large.
    check: ({ cash }) => ({
      cash: (cash === null || cash >= TOO_LARGE_RUPEES) && 'Please count and enter the actual cash amount',
    }),
    async save({ cash, notes }) {
      // Everything below waits for this call. If it throws, the typed count is not reset, no
      // success is announced and neither callback runs.
      const closed = await closeRegister({ register, countedCash: Number(cash), notes })
      form.reset()
      showToast('Register closed successfully!', { type: 'success' })
      // The dialog is put away first, and then the parent gets the closed register, so whatever it
      // shows next does not meet this form still open.
      onClose()
      onClosed(closed)
    },
  })
  if (!isShown) return null
  const { cash } = form.values
  return (
    <FormDialog
      title="Close Register"
      about={describeDrawer(register)}
      saveLabel="Close Register"
      form={form}
      onBack={onClose}
      onClose={onClose}
    >
      {summary && <SessionSummary summary={summary} />}
      <SavedBreakdown register={register} />
      <NumberField
        label="Actual Cash Count"
        placeholder="Count and enter actual cash"
        autoFocus
        {...form.field('cash')}
      />
      {summary && cash !== null && (
        <Difference cents={readCents(cash) - readCents(summary.expectedBalance)} />
      )}
      <TextArea
        label="Closing Notes (Optional)"
        placeholder="Any notes about the closing..."
        rows={2}
        maxLength={1000}
        {...form.field('notes')}
      />
    </FormDialog>
  )
}

function SessionSummary({ summary }: { summary: RegisterFigures }) {
  return (
    <FigureSection title="Session Summary">
      <FigureRows
        rows={[
          amountRow('Opening Balance', summary.openingBalance),
          ifAny(amountRow, 'Recall cash adjustment', summary.recallAdjustment),
          gainRow('Cash from Sales', summary.cashFromSales),
          ifAny(gainRow, 'Customer payments (cash)', summary.customerCashPaymentsTotal),
          lossRow('Expenses', summary.totalExpenses),
          ifAny(lossRow, 'Salary', summary.salaryExpenses, { rank: 'part' }),
          ifAny(lossRow, 'Supplier payments', summary.supplierPaymentExpenses, { rank: 'part' }),
          ifAny(lossRow, 'Cash Refunds', summary.cashRefundAmount),
          amountRow('Cash in Hand', summary.cashInHand),
          gainRow('Cash In', summary.cashIn),
          lossRow('Cash Out', summary.cashOut),
          amountRow('Expected Balance', summary.expectedBalance, { rank: 'total' }),
        ]}
      />
      {/* They never were in the drawer, so they stand outside its sum. */}
      <p className="text-muted text-sm tabular-nums">
        Card Sales: {formatRupees(summary.totalCardSales)} · Credit Sales:{' '}
        {formatRupees(summary.totalCreditSales)}
        {summary.otherCustomerPayments.map(
          ({ method, amount }) => ` · Customer payments (${method}): ${formatRupees(amount)}`,
        )}
      </p>
    </FigureSection>
  )
}

/**
 * Takes counted minus expected, in cents, and turns it back into rupees for display. With cents at
 * -250 the verdict is "Short" in the bad tone; 0 gives "Exact" and 250 gives "Over", both in the
 * good tone.
 */
function Difference({ cents }: { cents: number }) {
  const verdict = cents === 0 ? 'Exact' : cents > 0 ? 'Over' : 'Short'
  return (
    <p className={`font-semibold tabular-nums ${cents < 0 ? 'text-bad' : 'text-good'}`}>
      Difference: {formatRupees(toRupees(cents))} ({verdict})
    </p>
  )
}
