/*
 * Draws a titled box whose body can be folded away, and a look-alike button that holds no state.
 * Whether a collapsible card is open is decided by the caller or by the card's own state, and a
 * press on its heading goes through one handler for both. Folding takes the body out of the page
 * unless the caller asks to keep it, so state held by the children is lost by default.
 */
import { type ReactNode, useId, useState } from 'react'
import { classes } from '../classes'

interface CardProps {
  title?: ReactNode
  icon?: ReactNode
  /** Shown after the title. */
  headerExtra?: ReactNode
  className?: string
  children?: ReactNode
  collapsible?: boolean
  /** One quiet line in place of the body, while it is folded. */
  folded?: ReactNode
  /** Folded, the body is only hidden: what was typed stays, and what runs goes on. */
  keepsBody?: boolean
  defaultOpen?: boolean
  /** When given, the card follows it and only reports presses. */
  open?: boolean
  onOpenChange?: (open: boolean) => void
}

export function Card({
  title,
  icon,
  headerExtra,
  className,
  children,
  collapsible = false,
  folded,
  keepsBody,
  ...toggling
}: CardProps) {
  const { defaultOpen = true, open: given, onOpenChange } = toggling
  const [own, setOwn] = useState(defaultOpen)
  const bodyId = useId()
  // A card that is not collapsible is open whatever `open` says. `??` lets a given false win: with
  // `open={false}` and the own state true the card is folded, where `||` would open it.
  const open = !collapsible || (given ?? own)

  function toggle() {
    // While the caller holds the state, the own copy stays untouched, so a caller that ignores the
    // report keeps the card as it was.
    if (given === undefined) setOwn(!open)
    onOpenChange?.(!open)
  }

  // Null or undefined means no heading. A card that cannot fold then drops `headerExtra` too,
  // while a collapsible one keeps its button.
  const heading = title != null && (
    <>
      {icon && <span className="ui-card__icon">{icon}</span>}
      <span className="ui-card__title-text">{title}</span>
    </>
  )
  return (
    <section
      className={classes(
        'ui-card',
        collapsible && 'ui-card--collapsible',
        collapsible && (open ? 'ui-card--open' : 'ui-card--collapsed'),
        className,
      )}
    >
      {collapsible ? (
        <h2>
          <button
            type="button"
            className="ui-card__title"
            aria-expanded={open}
            aria-controls={bodyId}
            onClick={toggle}
          >
            {heading}
            {headerExtra}
            <span className="ui-card__chevron" aria-hidden="true">
              {open ? '▾' : '▸'}
            </span>
          </button>
        </h2>
      ) : (
        heading && (
          <div className="ui-card__title">
            <h2 className="contents">{heading}</h2>
            {headerExtra}
          </div>
        )
      )}
      {!open && folded && <p className="mt-3 text-sm text-muted">{folded}</p>}
      {(open || keepsBody) && (
        <div id={bodyId} hidden={!open} className="ui-card__body">
          {children}
        </div>
      )}
    </section>
  )
}

/** Looks like a folded card, and leads somewhere. */
export function CardLink({
  title,
  icon,
  onClick,
}: Pick<CardProps, 'title' | 'icon'> & { onClick: () => void }) {
  return (
    <div className="ui-card ui-card--collapsible">
      <button type="button" className="ui-card__title" onClick={onClick}>
        <span className="ui-card__icon">{icon}</span>
        <span className="ui-card__title-text">{title}</span>
        <span className="ui-card__chevron" aria-hidden="true">
          ▸
        </span>
      </button>
    </div>
  )
}
