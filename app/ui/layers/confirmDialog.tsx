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
  /** Another way to go on, beside the verb and giving up. */
  other?: string
  /** Something goes for good: Enter, also a scanner's, then means "no". */
  danger?: boolean
  /** Only the buttons answer: a press beside the question, Escape and Back are no "no". */
  needsAnswer?: boolean
}

type Answer = boolean | 'other'

const asked = new Set<string>()

/** Asks and waits: `if (await confirmDialog({ title: 'Delete this bill?', confirm: 'Delete', danger: true })) ...` */
export const confirmDialog = async (question: Omit<Question, 'other'>): Promise<boolean> =>
  (await chooseDialog(question)) === true

/** The same, with two ways to go on. */
export function chooseDialog(question: Question): Promise<Answer> {
  // Both halves of a double tap may come before the dialog is drawn. The second must not ask, and act, once more.
  const words = `${question.title} ${typeof question.text === 'string' ? question.text : ''}`
  if (asked.has(words)) return Promise.resolve(false)
  asked.add(words)
  const place = document.createElement('div')
  const root = createRoot(place)
  return new Promise<Answer>(resolve => {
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
  other,
  danger,
  needsAnswer,
  onAnswer,
}: Question & { onAnswer: (answer: Answer) => void }) {
  const [isAnswered, setAnswered] = useState(false)
  function answer(given: Answer) {
    if (isAnswered) return
    setAnswered(true)
    onAnswer(given)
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
          {other && (
            <Button variant="quiet" onClick={() => answer('other')}>
              {other}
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
