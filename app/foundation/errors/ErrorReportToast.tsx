import { useEffect, useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { IconButton } from '../../ui/controls/IconButton'
import { close } from '../../ui/controls/icons'
import { TextArea } from '../../ui/form/TextArea'
import {
  type CapturedError,
  getLastCapturedError,
  reportClientError,
  subscribeLastCapturedError,
} from './report'

const SHOWN_MS = 12_000
const THANKS_MS = 2_500
const MOST_NOTE = 280

/** Offers to send the last error to the administrator, with a word on what happened. Never in the way. */
export function ErrorReportToast() {
  const [error, setError] = useState<CapturedError | null>(getLastCapturedError)
  const [note, setNote] = useState('')
  const [isSent, setSent] = useState(false)
  /** On a phone it is one line until somebody wants to report: it lies over the till. */
  const [isOpen, setOpen] = useState(false)

  useEffect(
    () =>
      subscribeLastCapturedError(next => {
        // The report that the user sends is an error of its own; it must not open the toast anew.
        if (next.extra?.source === 'manual-user-report') return
        setError(next)
        setNote('')
        setSent(false)
        setOpen(false)
      }),
    [],
  )

  useEffect(() => {
    // A note that somebody is writing must not vanish under the fingers.
    if (!error || ((note || isOpen) && !isSent)) return
    const timer = setTimeout(() => setError(null), isSent ? THANKS_MS : SHOWN_MS)
    return () => clearTimeout(timer)
  }, [error, isOpen, isSent, note])

  if (!error) return null

  function send({ message, stack, endpoint, timestamp }: CapturedError) {
    const original = new Error(message)
    original.stack = stack ?? undefined
    reportClientError(message, original, {
      endpoint: endpoint || 'user-report',
      severity: 'CRITICAL',
      extra: { userNote: note.trim() || null, originalTimestamp: timestamp, source: 'manual-user-report' },
      always: true,
    })
    setSent(true)
  }

  return (
    <div
      role="status"
      // Never over the keys of the till: they are on the right, and on a phone at the lower edge.
      className="fixed inset-x-3 top-[max(12px,var(--top-inset,0px))] z-200 grid gap-3 rounded-card border border-line bg-surface px-4 py-2 text-ink shadow-xl sm:inset-x-auto sm:top-auto sm:bottom-4 sm:left-4 sm:w-90 sm:py-4"
    >
      <div className="flex items-center gap-2">
        <span className="size-2 rounded-full bg-bad" />
        <h2 className="flex-1 font-semibold">{isSent ? 'Sent to admin' : 'A problem was detected'}</h2>
        {!isOpen && !isSent && (
          <Button variant="ghost" className="sm:hidden" onClick={() => setOpen(true)}>
            Report
          </Button>
        )}
        <IconButton name="Dismiss" icon={close} size="sm" onClick={() => setError(null)} />
      </div>
      {isSent ? (
        <p className="text-muted">Admin has been notified. Thanks for reporting.</p>
      ) : (
        <div className={`gap-3 sm:grid ${isOpen ? 'grid' : 'hidden'}`}>
          <p className="line-clamp-3 wrap-anywhere text-muted text-sm">
            {error.message.slice(0, 140) || 'An unexpected error occurred'}
          </p>
          <TextArea
            label="What were you doing? (optional)"
            hideLabel
            placeholder="What were you doing? (optional)"
            rows={2}
            value={note}
            onChange={text => setNote(text.slice(0, MOST_NOTE))}
          />
          <div className="flex justify-end gap-2">
            <Button variant="ghost" onClick={() => setError(null)}>
              Dismiss
            </Button>
            <Button variant="quiet" onClick={() => send(error)}>
              Send to admin
            </Button>
          </div>
        </div>
      )}
    </div>
  )
}
