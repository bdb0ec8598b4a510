/*
 * Shows a floating WhatsApp button with an unread count, which opens a panel holding the list of
 * chats or one chosen chat. The list is polled whether the panel is open or not, so the badge
 * stays current. Drafts and sends in progress live here through `useReplies`, above the `Thread`
 * that displays them, and so outlast leaving a chat or closing the panel. A failed reply is told
 * by the thread when its chat is in view, and by a toast otherwise.
 */
import { useEffect, useId, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { WhatsAppConversation } from '../../../../common/social/answers'
import { showToast } from '../../../foundation/events'
import { useServer } from '../../../foundation/reading/useServer'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { IconButton } from '../../../ui/controls/IconButton'
import { close } from '../../../ui/controls/icons'
import { useManagementDialog } from '../../../ui/layers/useManagementDialog'
import { List, ListRow } from '../../../ui/lists/List'
import { CHANNEL_ICONS } from '../channelIcons'
import { metaPath } from '../metaService'
import { POLL_MS, Thread, timeOfDay } from './Thread'
import { useReplies } from './useReplies'

const BADGE =
  'inline-block min-w-5 rounded-full bg-accent px-1.5 text-center text-xs leading-5 text-on-accent'

interface InboxProps {
  businessId: number
  phone: string
  isAtTill: boolean
}

export function Inbox({ businessId, phone, isAtTill }: InboxProps) {
  const inbox = useServer<{ conversations: WhatsAppConversation[]; unread: number }>(
    metaPath('whatsapp/inbox', { business_id: businessId }),
    { everyMs: POLL_MS },
  )
  // Before the first answer the list is empty and the count zero, so the button appears without a
  // badge.
  const { conversations = [], unread = 0 } = inbox.data ?? {}
  const [isOpen, setOpen] = useState(false)
  // Kept when the panel closes, so opening it again returns to the same chat. It is the row as it
  // was when clicked; later polls do not update it, and only its id and name are used.
  const [chosen, setChosen] = useState<WhatsAppConversation | null>(null)
  // A ref, because the fault handler may belong to an older render: a reply started in an open
  // chat can fail after the user has left it, and the state captured back then would still say it
  // is in view.
  const inSight = useRef<string>(undefined)
  // Without a dependency list it runs after each render, so the ref follows both `isOpen` and
  // `chosen`.
  useEffect(() => {
    inSight.current = isOpen ? chosen?.wa_id : undefined
  })
  const replyTo = useReplies(businessId, (waId, fault) => {
    const name = conversations.find(chat => chat.wa_id === waId)?.name || waId
    // With the chat open the fault is already shown above its reply field, so a toast would say it
    // twice.
    if (waId !== inSight.current) showToast(`Your reply to ${name} failed. ${fault}`, { type: 'error' })
  })
  const id = useId()
  // Shared by the backdrop, the Close button and the dialog hook. It closes the whole panel,
  // unlike the header's Back button, which only returns to the list.
  function onBack() {
    setOpen(false)
    return true
  }
  // The id is passed only while the panel is open, and matches `data-management-dialog` on the
  // panel.
  useManagementDialog(isOpen ? id : null, onBack, { onBack })

  // The backdrop closes only on a press that lands on itself; presses inside the dialog bubble up
  // with another target and are ignored. `Thread` is keyed by chat, so choosing another one starts
  // with fresh scrolling and reading, and its `onRead` reloads the inbox to bring the count down.
  const panel = (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape for it
    <div
      className="fixed inset-0 z-100"
      onMouseDown={event => event.target === event.currentTarget && onBack()}
    >
      <div
        role="dialog"
        aria-label="WhatsApp chats"
        aria-modal
        data-management-dialog={id}
        className="absolute inset-2 flex flex-col overflow-hidden rounded-card border border-line bg-surface text-ink shadow-xl sm:inset-auto sm:right-4 sm:bottom-20 sm:h-[min(34rem,100dvh-6rem)] sm:w-96"
      >
        <header className="flex items-center gap-2 border-b border-line p-2">
          <Button variant="ghost" hidden={!chosen} onClick={() => setChosen(null)}>
            Back
          </Button>
          {!chosen && <span className="pl-2 text-sm text-muted">WhatsApp</span>}
          <h2 className="min-w-0 flex-1 truncate font-semibold">
            {chosen ? chosen.name || chosen.wa_id : 'Customer chats'}
          </h2>
          <IconButton name="Close" icon={close} onClick={onBack} />
        </header>
        {chosen ? (
          <Thread
            key={chosen.wa_id}
            businessId={businessId}
            waId={chosen.wa_id}
            reply={replyTo(chosen.wa_id)}
            onRead={inbox.reload}
          />
        ) : (
          <div className="min-h-0 flex-1 overflow-y-auto">
            <List
              {...inbox.forms}
              items={conversations}
              getKey={chat => chat.wa_id}
              empty={{
                icon: CHANNEL_ICONS.whatsapp,
                title: 'Past chats stay in the WhatsApp Business app on the phone.',
                text: `New messages to ${phone} will show here, and you can reply.`,
              }}
              renderItem={chat => (
                <ListRow
                  title={chat.name || chat.wa_id}
                  note={<span className="line-clamp-1">{chat.last_body}</span>}
                  end={chat.unread > 0 ? <span className={BADGE}>{chat.unread}</span> : undefined}
                  endNote={chat.unread === 0 && timeOfDay(chat.last_at)}
                  onClick={() => setChosen(chat)}
                />
              )}
            />
          </div>
        )}
      </div>
    </div>
  )

  // The badge is hidden at zero and capped for width: 9 shows as `9`, 10 as `9+`. The panel goes
  // through a portal to the body, which keeps it free of the stacking and clipping of the page
  // around the button.
  return (
    <>
      <button
        type="button"
        title="WhatsApp chats"
        aria-expanded={isOpen}
        className={classes(
          'fixed z-20 grid size-11 place-items-center rounded-full border border-line bg-raised text-good shadow-lg',
          // The till's keys fill the lower right, and on a small screen it would cover one anywhere.
          isAtTill
            ? 'top-1/2 -left-2 max-wide:hidden'
            : 'right-4 bottom-[calc(var(--footer)+12px)] sm:bottom-5',
        )}
        onClick={() => setOpen(!isOpen)}
      >
        <Icon of={CHANNEL_ICONS.whatsapp} size={24} />
        <span className="sr-only">WhatsApp chats</span>
        {unread > 0 && (
          <span className={classes(BADGE, 'absolute -top-1.5 -right-1.5')}>{unread > 9 ? '9+' : unread}</span>
        )}
      </button>
      {isOpen && createPortal(panel, document.body)}
    </>
  )
}
