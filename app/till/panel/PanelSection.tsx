/*
 * Holds the frame that the panel's sections share: a heading with count and actions, an optional
 * search field, and a strip of cards. A section calls useSectionSearch and hands the result to
 * PanelSection, which opens, fills and closes the field. Filtering by the query is left to the
 * section, which then gives Strip either cards or a sentence.
 */
import { type ComponentProps, type MouseEvent, type ReactNode, useState } from 'react'
import { normalizePaymentMethodKey } from '../../../common/sale/paymentParts'
import { useRecordsComing } from '../../storage/live/useRecordsComing'
import { Icon } from '../../ui/controls/Icon'
import { IconButton } from '../../ui/controls/IconButton'
import * as icons from '../../ui/controls/icons'
import { SearchField } from '../../ui/form/SearchField'

/** The text that a section is searched for. Closing the field forgets it. */
export function useSectionSearch() {
  // Null is a closed field, an empty string an open one with nothing typed yet.
  const [text, setText] = useState<string | null>(null)
  // text keeps the spaces as typed, so the field does not fight the typist, while query is
  // trimmed: “ tea ” searches for “tea”.
  return { text, setText, isOpen: text !== null, query: text?.trim() ?? '' }
}

interface PanelSectionProps {
  icon: string
  title: string
  /** For screen readers, where it says more than the title. */
  name?: string
  count: ReactNode
  /**
   * Without it the section has neither the button nor the field.
   */
  search?: ReturnType<typeof useSectionSearch> & { name: string; hint: string; placeholder: string }
  actions: ReactNode
  children: ReactNode
}

export function PanelSection({
  icon,
  title,
  name = title,
  count,
  search,
  actions,
  children,
}: PanelSectionProps) {
  return (
    <section className="panel-section" aria-label={name}>
      <header>
        <h2>
          <Icon of={icon} size={16} />
          {title}
          <span className="font-normal text-muted">{count}</span>
        </h2>
        {search && (
          <span title={search.hint}>
            <IconButton
              name={search.name}
              icon={icons.search}
              iconSize={16}
              variant={search.isOpen ? 'accent-soft' : 'ghost'}
              aria-pressed={search.isOpen}
              onClick={() => search.setText(search.isOpen ? null : '')}
            />
          </span>
        )}
        <div className="till-acts p-0!">{actions}</div>
      </header>
      {search?.isOpen && (
        <SearchField
          autoFocus
          label={search.name}
          clearName="Clear search"
          placeholder={search.placeholder}
          value={search.text ?? ''}
          onChange={search.setText}
          // The keys are the till's again.
          onKeyDown={event => event.key === 'Escape' && search.setText(null)}
        />
      )}
      {children}
    </section>
  )
}

/** Cards side by side, or the sentence that says why there are none. */
export function Strip({ instead, children }: { instead: string | false; children: ReactNode }) {
  // Compared with false and not just tested, because an empty string also replaces the cards: it
  // leaves a blank paragraph while the first read runs. The hook stands before the return since
  // hooks must run on every render.
  const areComing = useRecordsComing(instead !== false, 'books')
  if (instead !== false)
    return <p className="panel-none">{areComing ? 'Still on their way to this device.' : instead}</p>
  return <div className="panel-strip">{children}</div>
}

interface PanelCardProps extends Omit<ComponentProps<'button'>, 'onClick'> {
  /** At the top, left and right. */
  when: string
  mark?: ReactNode
  amount: ReactNode
  /** It is being looked at. */
  isOpen: boolean
  onOpen: () => void
}

/**
 * The remaining button props are spread after the default title, so a caller can replace it, but
 * before the class, the open mark and the click handler, which stay as set here.
 */
export function PanelCard({ when, mark, amount, isOpen, onOpen, children, ...rest }: PanelCardProps) {
  function open({ detail }: MouseEvent) {
    // The second half of a double tap on a dialog's button falls through to whatever card lay behind it.
    if (detail > 1) return
    // Not every browser can vibrate, hence the optional call. A click made by keyboard has a
    // detail of 0 and gets this far too.
    navigator.vibrate?.(10)
    onOpen()
  }
  return (
    <button
      type="button"
      title="Tap to view"
      {...rest}
      className="panel-card"
      data-open={isOpen}
      onClick={open}
    >
      <span className="panel-card__row text-muted">
        {when} {mark}
      </span>
      {children}
      <b className="panel-card__row mt-auto">{amount}</b>
    </button>
  )
}

/**
 * Looked up by the normalized key. A method that is not listed gets the wallet.
 */
const PAYMENT_ICONS = new Map([
  ['cash', icons.cash],
  ['card', icons.card],
  ['credit', icons.receipt],
  ['cheque', icons.cheque],
  ['bank', icons.bank],
  ['mobile', icons.device],
  ['qr', icons.device],
  ['online', icons.globe],
  ['voucher', icons.gift],
  ['gift_voucher', icons.gift],
])

export function PaymentIcon({ method }: { method: string }) {
  return <Icon of={PAYMENT_ICONS.get(normalizePaymentMethodKey(method)) ?? icons.wallet} size={16} />
}
