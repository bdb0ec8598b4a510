/*
 * Asks for confirmation before something is removed, as an alert within the page rather than a
 * dialog. Question holds no state: the owner shows it, hides it and sets busy while the work runs.
 * DeleteFileQuestion fills it with the wording for an uploaded file.
 */
import type { ReactNode } from 'react'
import { Button } from '../../../ui/controls/Button'

interface Answers {
  busy?: boolean
  onCancel: () => void
  onConfirm: () => void
}

/** Asked in place, beneath the thing that would go. */
export function Question(props: Answers & { title: string; confirm: string; children: ReactNode }) {
  // Cancel takes the focus on appearing, so pressing Enter at once keeps the thing. Both buttons
  // lock while busy, so an answer cannot be given twice.
  const { title, confirm, children, busy, onCancel, onConfirm } = props
  return (
    <div role="alert" className="grid grid-cols-1 gap-2 rounded-control border border-bad p-3 text-sm">
      <h3 className="font-semibold">{title}</h3>
      <p className="[overflow-wrap:anywhere]">{children}</p>
      <div className="flex flex-wrap justify-end gap-2">
        <Button variant="quiet" autoFocus disabled={busy} onClick={onCancel}>
          Cancel
        </Button>
        <Button variant="danger" disabled={busy} onClick={onConfirm}>
          {confirm}
        </Button>
      </div>
    </div>
  )
}

/**
 * The answers go on to Question unchanged; busy is also read here to reword the button.
 */
export function DeleteFileQuestion({ name, ...answers }: Answers & { name: string }) {
  return (
    <fieldset aria-label="Confirm file deletion" className="min-w-0">
      <Question
        title="Delete this uploaded file?"
        confirm={answers.busy ? 'Deleting…' : 'Delete file'}
        {...answers}
      >
        <span className="mb-1 block">{name}</span>
        This deletes the shared Excel copy, its import history and its settings for everyone in this business.
        Saved products and stock stay unchanged.
      </Question>
    </fieldset>
  )
}
