/*
 * Displays one WhatsApp chat and its reply form. Messages are polled, and also reloaded right
 * after a reply has gone out. The draft, busy state and fault come from the parent through
 * `reply`, so this component can unmount without losing them.
 */
import { type SubmitEvent, useEffect, useRef } from 'react'
import type { WhatsAppMessage } from '../../../../common/social/answers'
import { useServer } from '../../../foundation/reading/useServer'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { Message } from '../../../ui/form/Message'
import { TextField } from '../../../ui/form/TextField'
import { metaPath } from '../metaService'
import type { Reply } from './useReplies'

/**
 * Eight seconds, used for the open chat here and for the chat list in the inbox.
 */
export const POLL_MS = 8000

/**
 * `Date.parse` gives NaN for an unreadable time, which is falsy, so the result is an empty string
 * rather than `Invalid Date`.
 */
export const timeOfDay = (time: string) =>
  Date.parse(time) ? new Date(time).toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' }) : ''

interface ThreadProps {
  businessId: number
  waId: string
  reply: Reply
  /** Reading a chat takes its messages off the count. */
  onRead: () => void
}

export function Thread({ businessId: business_id, waId: wa_id, reply, onRead }: ThreadProps) {
  const thread = useServer<{ messages: WhatsAppMessage[] }>(
    metaPath('whatsapp/thread', { business_id, wa_id }),
    { everyMs: POLL_MS, fallback: 'WhatsApp request failed' },
  )
  const messages = thread.data?.messages ?? []
  const log = useRef<HTMLDivElement>(null)

  // Not at every answer: whoever reads further up would be thrown to the end.
  useEffect(() => {
    // Runs when the count or the last id changes. The id matters when the list keeps its length:
    // if the oldest message drops out as a new one arrives, the count alone would miss it.
    if (messages.length === 0) return
    log.current?.scrollTo({ top: log.current.scrollHeight })
    onRead()
  }, [messages.length, messages.at(-1)?.id])

  useEffect(() => {
    // Brings the sent message into view without waiting for the next poll. At zero nothing has
    // been sent, so the first mount doesn't ask a second time.
    if (reply.sentCount > 0) thread.reload()
  }, [reply.sentCount])

  function send(event: SubmitEvent) {
    // Keeps the browser from submitting the form itself and reloading the page.
    event.preventDefault()
    // The promise can be dropped: `reply.send` catches a failed request and puts it in
    // `reply.fault`, and it ignores blank text or a second submit while one is under way.
    void reply.send()
  }

  // A reply fault takes precedence, and a reading error shows only while there are no messages
  // data, so one failed poll doesn't disturb a chat already on screen.
  return (
    <>
      <div
        ref={log}
        role="log"
        aria-label="Messages"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls
        tabIndex={0}
        className="flex min-h-0 flex-1 flex-col gap-2 overflow-y-auto p-3 -outline-offset-2"
      >
        {messages.map(({ id, direction, body, created_at }) => (
          <p
            key={id}
            className={classes(
              'max-w-5/6 rounded-control px-3 py-2 whitespace-pre-wrap wrap-anywhere',
              direction === 'out' ? 'self-end bg-good-soft' : 'self-start bg-raised',
            )}
          >
            {body}
            <span className="block text-right text-xs text-muted">{timeOfDay(created_at)}</span>
          </p>
        ))}
      </div>
      <form className="grid gap-2 border-t border-line p-2" onSubmit={send}>
        <Message isFault>{reply.fault || (!thread.data && thread.error)}</Message>
        <div className="flex gap-2">
          <TextField
            label="Reply"
            hideLabel
            autoFocus
            autoComplete="off"
            placeholder="Reply to the customer"
            className="min-w-0 flex-1"
            readOnly={reply.isSending}
            value={reply.draft}
            onChange={reply.type}
          />
          <Button type="submit" disabled={reply.isSending || !reply.draft.trim()}>
            {reply.isSending ? '…' : 'Send'}
          </Button>
        </div>
      </form>
    </>
  )
}
