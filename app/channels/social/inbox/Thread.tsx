import { type SubmitEvent, useEffect, useRef } from 'react'
import { META_PATH, type WhatsAppMessage } from '../../../../common/social/answers'
import { useServer } from '../../../foundation/reading/useServer'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { Message } from '../../../ui/form/Message'
import { TextField } from '../../../ui/form/TextField'
import { useTask } from '../../../ui/form/useTask'
import { askServer, metaPath } from '../metaService'

export const POLL_MS = 8000

export const timeOfDay = (time: string) =>
  Date.parse(time) ? new Date(time).toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' }) : ''

interface ThreadProps {
  businessId: number
  waId: string
  draft: string
  onDraft: (text: string) => void
  /** Reading a chat takes its messages off the count. */
  onRead: () => void
}

export function Thread({ businessId: business_id, waId: wa_id, draft, onDraft, onRead }: ThreadProps) {
  const thread = useServer<{ messages: WhatsAppMessage[] }>(
    metaPath('whatsapp/thread', { business_id, wa_id }),
    {
      everyMs: POLL_MS,
    },
  )
  const messages = thread.data?.messages ?? []
  const sending = useTask()
  const log = useRef<HTMLDivElement>(null)

  // Not at every answer: whoever reads further up would be thrown to the end.
  useEffect(() => {
    if (messages.length === 0) return
    log.current?.scrollTo({ top: log.current.scrollHeight })
    onRead()
  }, [messages.length, messages.at(-1)?.id])

  function send(event: SubmitEvent) {
    event.preventDefault()
    const text = draft.trim()
    if (!text) return
    void sending.run(async () => {
      await askServer(`${META_PATH}/whatsapp/reply`, { body: { business_id, wa_id, text } })
      onDraft('')
      thread.reload()
    }, 'The reply was not sent')
  }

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
        <Message isFault>{sending.fault || (!thread.data && thread.error)}</Message>
        <div className="flex gap-2">
          <TextField
            label="Reply"
            hideLabel
            autoFocus
            autoComplete="off"
            placeholder="Reply to the customer"
            className="min-w-0 flex-1"
            readOnly={sending.isBusy}
            value={draft}
            onChange={onDraft}
          />
          <Button type="submit" disabled={sending.isBusy || !draft.trim()}>
            {sending.isBusy ? '…' : 'Send'}
          </Button>
        </div>
      </form>
    </>
  )
}
