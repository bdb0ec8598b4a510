/*
 * Lists the expenses of the open register session as cards, with their total and the keys to add
 * one or see all. Pressing a card remembers the key of its expense, and the details open for the
 * expense that has this key in the current list. From there it can be edited in the 'expense'
 * layer or deleted after a question.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { formatWholeRupees, readCents, sumOf, toRupees } from '../../../common/money'
import {
  EXPENSE_KINDS,
  type Expense,
  expenseCategoryLabel,
  expenseCreatedMs,
  expenseDisplayLabel,
  expenseNotes,
  expensePaymentMethod,
  listRegisterExpenses,
} from '../../data/expenses/expenses'
import { deleteExpense } from '../../data/expenses/expenseWrites'
import { keyOf } from '../../data/records/links'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { getRecentBillsLimit } from '../../foundation/performance'
import { Button } from '../../ui/controls/Button'
import { IconButton } from '../../ui/controls/IconButton'
import { edit, trash, wallet } from '../../ui/controls/icons'
import { State } from '../../ui/controls/State'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { Facts } from '../../ui/lists/Facts'
import { showTillFault } from '../screen/feedback'
import { openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { PanelCard, PanelSection, PaymentIcon, Strip } from './PanelSection'
import { PeekDialog } from './PeekDialog'
import { formatTimeAndDay } from './panelTexts'
import { usePanelData } from './usePanelData'

/** What was paid out of the open register. */
export function ExpensesSection({ till }: { till: Till }) {
  // Without a session the list is empty and the keys for adding and listing are not drawn.
  const session = useStore(till, state => state.register.session)
  // The register number is part of the name, so that the expenses of one session are kept apart
  // from those of the next.
  const { data, error } = usePanelData(
    till,
    `expenses ${session?.register_number}`,
    EXPENSE_KINDS,
    async () => (session ? listRegisterExpenses(session) : []),
  )
  // Holds the key and not the expense itself, so that open details follow the record when the list
  // is read again.
  const [peek, setPeek] = useState<string | null>(null)
  // Before the first reading this is empty too; the strip looks at data to tell that from a
  // register without expenses. The label is worked out once, for the card and the details alike.
  const all = (data ?? []).map(expense => ({ expense, label: expenseDisplayLabel(expense) }))
  // Adding in cents avoids the errors of decimal fractions: 0.1 + 0.2 would give
  // 0.30000000000000004, while 10 + 20 cents give 30. The total covers all expenses, though the
  // strip shows no more than the limit for recent bills.
  const total = toRupees(sumOf(all, ({ expense }) => readCents(expense.amount)))
  // Undefined when nothing is chosen, and also when the chosen expense has left the list; either
  // way no details are drawn.
  const peeked = all.find(({ expense }) => keyOf(expense) === peek)
  return (
    <PanelSection
      icon={wallet}
      title="Expenses"
      count={
        <span className="flex items-center gap-2">
          {data?.length}
          {total > 0 && (
            <span title="Total expenses for this register session">
              <State>−{formatWholeRupees(total)}</State>
            </span>
          )}
        </span>
      }
      actions={
        session && (
          <>
            {all.length > 0 && (
              <button type="button" onClick={() => openLayer(till, 'expenseList')}>
                All expenses
              </button>
            )}
            <button type="button" title="Add a new expense" onClick={() => openLayer(till, 'expense', {})}>
              + Add
            </button>
          </>
        )
      }
    >
      <Strip instead={all.length === 0 && (error ?? (data ? 'No expenses on this register yet.' : ''))}>
        {all.slice(0, getRecentBillsLimit()).map(({ expense, label }) => (
          <PanelCard
            key={keyOf(expense)}
            when={formatTimeAndDay(expenseCreatedMs(expense))}
            mark={<State>EXPENSE</State>}
            amount={
              <>
                −{formatWholeRupees(expense.amount)}
                <span className="text-muted" title={`Paid via ${expensePaymentMethod(expense)}`}>
                  <PaymentIcon method={expensePaymentMethod(expense)} />
                </span>
              </>
            }
            isOpen={expense === peeked?.expense}
            onOpen={() => setPeek(keyOf(expense))}
          >
            <span title={expenseNotes(expense) || label}>
              {[label, expenseNotes(expense)].filter(Boolean).join(' · ')}
            </span>
          </PanelCard>
        ))}
      </Strip>
      {peeked && <ExpensePeek till={till} {...peeked} onClose={() => setPeek(null)} />}
    </PanelSection>
  )
}

/**
 * The expense and its label come together from one entry of the list, spread into these props.
 */
interface ExpensePeekProps {
  till: Till
  expense: Expense
  label: string
  onClose: () => void
}

function ExpensePeek({ till, expense, label, onClose }: ExpensePeekProps) {
  const [method, notes] = [expensePaymentMethod(expense), expenseNotes(expense)]
  // The details close first, so that they do not stay open along with the editor.
  function change() {
    onClose()
    openLayer(till, 'expense', { expense })
  }
  async function remove() {
    const title = `Delete expense "${expenseCategoryLabel(expense)}"?`
    // Anything but a yes ends here, before a write has begun.
    if (!(await confirmDialog({ title, confirm: 'Delete', danger: true }))) return
    try {
      // Success needs no call of onClose: once the list comes without this expense, the section
      // finds nothing to show and the details go.
      await deleteExpense(expense)
    } catch (error) {
      // The failure is logged and told to the cashier. The details stay open, as the chosen key is
      // untouched, so the deletion can be tried again.
      logCaughtError('[POSPage] delete expense failed:', error, { level: 'error' })
      showTillFault(
        error instanceof Error ? `Failed to delete expense: ${error.message}` : 'Failed to delete expense',
      )
    }
  }
  return (
    <PeekDialog
      name="Expense details"
      title={
        <>
          {label} <State>EXPENSE</State>
        </>
      }
      about={`${formatTimeAndDay(expenseCreatedMs(expense))} · paid via ${method}`}
      onClose={onClose}
      footer={
        <>
          <span className="mr-auto flex gap-2">
            <IconButton name="Edit expense" icon={edit} variant="quiet" size="lg" onClick={change} />
            <IconButton name="Delete expense" icon={trash} variant="quiet" size="lg" onClick={remove} />
          </span>
          <Button variant="quiet" size="lg" onClick={onClose}>
            Close
          </Button>
        </>
      }
    >
      <b className="font-semibold text-lg">−{formatWholeRupees(expense.amount)}</b>
      <Facts facts={[['Category', label], ['Paid via', method], notes !== '' && ['Notes', notes]]} />
    </PeekDialog>
  )
}
