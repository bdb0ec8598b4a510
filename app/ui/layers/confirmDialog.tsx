import { type ReactNode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { Button } from '../controls/Button'
import { Dialog } from './Dialog'

interface Question {
  title: string
  /** What happens then, in plain words. */
  text?: ReactNode
  /** The verb on the button: "Delete", "Sign out". */
  confirm?: string
  /** Null when there is nothing to decide, only something to read. */
  cancel?: string | null
  /** Something goes for good: Enter, also a scanner's, then means "no". */
  danger?: boolean
  /** Only the buttons answer: a press beside the question, Escape and Back are no "no". */
  needsAnswer?: boolean
}

const asked = new Set<string>()

/** Asks and waits: `if (await confirmDialog({ title: 'Delete this bill?', confirm: 'Delete', danger: true })) ...` */
export function confirmDialog(question: Question): Promise<boolean> {
  // Both halves of a double tap may come before the dialog is drawn. The second must not ask, and act, once more.
  const words = `${question.title} ${typeof question.text === 'string' ? question.text : ''}`
  if (asked.has(words)) return Promise.resolve(false)
  asked.add(words)
  const place = document.createElement('div')
  const root = createRoot(place)
  return new Promise<boolean>(resolve => {
    root.render(
      <ConfirmDialog
        {...question}
        onAnswer={answer => {
          asked.delete(words)
          root.unmount()
          resolve(answer)
        }}
      />,
    )
  })
}

function ConfirmDialog({
  title,
  text,
  confirm = 'OK',
  cancel = 'Cancel',
  danger,
  needsAnswer,
  onAnswer,
}: Question & { onAnswer: (answer: boolean) => void }) {
  const [isAnswered, setAnswered] = useState(false)
  function answer(yes: boolean) {
    if (isAnswered) return
    setAnswered(true)
    onAnswer(yes)
  }
  return (
    <Dialog
      alert
      size="sm"
      title={title}
      busy={needsAnswer}
      onClose={() => answer(false)}
      footer={
        <>
          {cancel !== null && (
            <Button variant="quiet" autoFocus={danger} onClick={() => answer(false)}>
              {cancel}
            </Button>
          )}
          <Button variant={danger ? 'danger' : 'primary'} autoFocus={!danger} onClick={() => answer(true)}>
            {confirm}
          </Button>
        </>
      }
    >
      {text}
    </Dialog>
  )
}
