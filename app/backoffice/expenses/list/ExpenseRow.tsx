/*
 * Shows one expense as a row, with its receipts and the buttons to edit and delete it. Editing is
 * left to the caller, while deletion runs here: the user is asked first, then the task keeps the
 * buttons busy and holds the fault that the row shows. The photos have a part of their own, which
 * opens the viewer.
 */
import { useState } from 'react'
import { formatRupees } from '../../../../common/money'
import { Refusal } from '../../../../common/refusal'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { type Expense, expenseCategoryLabel, expensePhotos } from '../../../data/expenses/expenses'
import { deleteExpense } from '../../../data/expenses/expenseWrites'
import { firstSumText } from '../../../data/records/firstSum'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { pictureAddress } from '../../../foundation/pictures/pictureAddress'
import { IconButton } from '../../../ui/controls/IconButton'
import { edit, trash } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { useTask } from '../../../ui/form/useTask'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { ImageViewerModal } from '../../../ui/pictures/ImageViewerModal'
import { Thumbnail } from '../../../ui/pictures/Thumbnails'
import { timeOf, timeTextOf } from './expenseFilters'

interface ExpenseRowProps {
  expense: Expense
  /** In the list of one register at the till: without the register, and with keys for a finger. */
  isAtTill?: boolean
  onEdit: () => void
}

/**
 * Leaves out missing parts along with their dots: 'Fuel' and null give "Fuel". If nothing is left
 * the result is empty, and an outer call drops it in turn.
 */
const joined = (...parts: (string | false | null | undefined)[]) => parts.filter(Boolean).join(' · ')

/**
 * A time that cannot be read as a date is shown as it was stored, and a missing one as a dash.
 * Both are caught before the formatter sees them.
 */
const whenOf = (expense: Expense) =>
  Number.isNaN(timeOf(expense))
    ? timeTextOf(expense) || '—'
    : formatApiDateTime(timeTextOf(expense), { hour: '2-digit', minute: '2-digit', hour12: true })

export function ExpenseRow({ expense, isAtTill, onEdit }: ExpenseRowProps) {
  const deletion = useTask()
  const { expense_number, register_number, payment_method } = expense
  // Undefined leaves the buttons at their default size.
  const size = isAtTill ? 'lg' : undefined

  // The question names the expense by its number, or else by its category, so the user can tell
  // which row was hit.
  async function askAndDelete() {
    const label = expense_number || expense.category || 'this expense'
    const title = isAtTill
      ? `Are you sure you want to delete expense "${label}"?`
      : `Delete expense "${label}"?`
    // Asked before the task starts, so the buttons are not busy while the question is open.
    if (!(await confirmDialog({ title, confirm: 'Delete', danger: true }))) return
    await deletion.run(() =>
      deleteExpense(expense).catch(error => {
        // Rethrown with words for the user; the task's fault is shown under the notes of this row.
        throw new Refusal(`Failed to delete expense: ${errorMessage(error) || 'Unknown error'}`)
      }),
    )
  }

  return (
    <div className="ui-row flex-wrap gap-y-1">
      <div className="min-w-0 flex-1 basis-64 break-words">
        <span className="ui-row__title">
          {joined(expenseCategoryLabel(expense), expense.employee_name || expense.vendor_name)}
        </span>
        <p className="line-clamp-3 text-sm">{joined(expense.description, expense.notes)}</p>
        <span className="ui-row__note">
          {joined(
            whenOf(expense),
            expense_number,
            !isAtTill && joined(register_number && `Reg #${register_number}`, payment_method),
          )}
        </span>
        <span className="ui-row__note">{firstSumText(expense)}</span>
        <Message isFault>{deletion.fault}</Message>
      </div>
      <Receipts photos={expensePhotos(expense)} />
      <div className="ml-auto flex items-center gap-1">
        <span className="mr-2 min-w-28 text-right font-semibold tabular-nums">
          −{formatRupees(expense.amount)}
        </span>
        <IconButton name="Edit expense" icon={edit} size={size} disabled={deletion.isBusy} onClick={onEdit} />
        <IconButton
          name="Delete expense"
          icon={trash}
          size={size}
          busy={deletion.isBusy}
          onClick={askAndDelete}
        />
      </div>
    </div>
  )
}

/**
 * Shows the first photo as a thumbnail, with the number of the others beside it: three photos give
 * "+2".
 */
function Receipts({ photos }: { photos: string[] }) {
  // The index of the photo in the viewer, or null while it is closed. 0 is an open viewer, so it
  // must be compared with null and not tested for truth.
  const [shown, setShown] = useState<number | null>(null)
  const images = photos.map(photo => pictureAddress('expense', photo))
  const [first] = images
  // Stands after useState, because React needs the same hooks on each render, even when a row
  // gains its first photo.
  if (!first) return null
  // The list may get shorter while the viewer is open. With the third photo shown (index 2) and
  // two left, the index becomes 1, the last one.
  const currentIndex = Math.min(shown ?? 0, images.length - 1)
  return (
    <>
      <button
        type="button"
        className="relative flex items-center gap-1.5 rounded-control text-sm text-muted"
        title={`Click to view photos (${images.length})`}
        onClick={() => setShown(0)}
      >
        <span className="sr-only">{images.length === 1 ? '1 photo' : `${images.length} photos`}</span>
        <span
          aria-hidden="true"
          className="grid size-11 place-items-center overflow-hidden rounded-control border border-line bg-raised"
        >
          <Thumbnail address={first} name="Receipt" className="size-11" />
        </span>
        {images.length > 1 && <span aria-hidden="true">+{images.length - 1}</span>}
      </button>
      {shown !== null && (
        <ImageViewerModal
          opensWindow
          label="Expense photos"
          name="Receipt"
          closeName="Close photos"
          footer={`Receipt ${currentIndex + 1} / ${images.length}`}
          imageModal={{ images, currentIndex }}
          setImageModal={next => setShown(next?.currentIndex ?? null)}
        />
      )}
    </>
  )
}
