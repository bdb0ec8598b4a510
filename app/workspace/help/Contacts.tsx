/*
 * Shows the ways to reach support, as a prominent phone card and as a closing card of the help
 * page. The addresses come from the support settings, and each link disappears when its address is
 * empty, so a shop without any of them still gets a sensible page.
 */
import type { ComponentProps } from 'react'
import { ButtonLink } from '../../ui/controls/Button'
import { Card } from '../../ui/controls/Card'
import { Icon } from '../../ui/controls/Icon'
import { chat, mail, phone } from '../../ui/controls/icons'
import { CALL_ADDRESS, CHAT_ADDRESS, MAIL_ADDRESS, SUPPORT_EMAIL, SUPPORT_PHONE_DISPLAY } from './support'

/** A way to support; nothing where that way is not set up. */
function Way({ icon, children, ...link }: { icon: string } & ComponentProps<typeof ButtonLink>) {
  // The check sits here once, so the callers can pass an address without testing it.
  if (!link.href) return null
  return (
    <ButtonLink variant="quiet" {...link}>
      <Icon of={icon} size={16} />
      {children}
    </ButtonLink>
  )
}

/**
 * Opens in a new tab, so the work in the app stays where it is.
 */
const WhatsApp = ({ size }: { size?: 'lg' }) => (
  <Way icon={chat} size={size} href={CHAT_ADDRESS} target="_blank" rel="noopener noreferrer">
    WhatsApp
  </Way>
)

export function SupportPhone() {
  // Without a number the whole card goes, and its WhatsApp button with it; StillNeedHelp offers
  // that link by itself.
  if (!CALL_ADDRESS) return null
  return (
    <section
      aria-label="Support phone"
      className="ui-card grid items-center gap-3 sm:grid-cols-[minmax(0,1fr)_auto]"
    >
      <div>
        <p className="text-muted text-sm">Call support anytime</p>
        <a href={CALL_ADDRESS} className="font-semibold text-2xl tabular-nums">
          {SUPPORT_PHONE_DISPLAY}
        </a>
        <p className="text-muted text-sm">Tap Call to dial, or WhatsApp for chat support.</p>
      </div>
      <div className="grid gap-2">
        <Way icon={phone} variant="primary" size="lg" href={CALL_ADDRESS}>
          Call {SUPPORT_PHONE_DISPLAY}
        </Way>
        <WhatsApp size="lg" />
      </div>
    </section>
  )
}

/**
 * Always drawn, unlike the phone card. Without a phone number the sentence names another person to
 * ask, and if no link is left either, empty:hidden removes the row along with its margin.
 */
export function StillNeedHelp() {
  return (
    <Card title="Still need help?" icon={<Icon of={chat} size={20} />}>
      <p className="text-muted text-sm">
        {CALL_ADDRESS ? (
          <>
            Call or WhatsApp <b className="font-semibold text-ink">{SUPPORT_PHONE_DISPLAY}</b>
          </>
        ) : (
          'Ask whoever set Tavro up for your shop'
        )}
        . Please share your business name, branch, and what you were doing when the issue happened.
      </p>
      <div className="mt-3 flex flex-wrap gap-2 empty:hidden">
        <Way icon={phone} href={CALL_ADDRESS}>
          Call now
        </Way>
        <WhatsApp />
        <Way icon={mail} href={MAIL_ADDRESS}>
          Email {SUPPORT_EMAIL}
        </Way>
      </div>
    </Card>
  )
}
