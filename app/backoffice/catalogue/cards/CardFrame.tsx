import type { ComponentProps, MouseEvent, ReactNode } from 'react'
import { classes } from '../../../ui/classes'
import { useLongPress } from '../../../ui/controls/useLongPress'
import { FitText } from './FitText'

const NAME_HOLD_MS = 550

interface CardFrameProps extends ComponentProps<'fieldset'> {
  label: string
  /** A press on whatever is no control. The keyboard does the same through `CardName`. */
  onPress?: () => void
  isOpen?: boolean
  isSelected?: boolean
  /** It stands within another card and needs no surface of its own. */
  isBare?: boolean
}

export function CardFrame({
  label,
  onPress,
  isOpen,
  isSelected,
  isBare,
  className,
  ...rest
}: CardFrameProps) {
  function press({ target, currentTarget }: MouseEvent) {
    if (!(target instanceof Element) || target.closest('button, [data-card]') !== currentTarget) return
    // Whoever marks a barcode to copy it does not mean the card.
    const marked = getSelection()
    if (!marked?.toString() || !currentTarget.contains(marked.anchorNode)) onPress?.()
  }
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the name in it is a button that does the same
    <fieldset
      {...rest}
      aria-label={label}
      data-card
      onClick={press}
      className={classes(
        // Contained, it is painted by itself and kept: else every typed letter paints all cards again.
        'flex min-w-0 flex-col gap-2 contain-layout',
        onPress && 'cursor-pointer',
        !isBare && 'rounded-card p-3 ring-inset',
        !isBare && (isSelected ? 'bg-accent-light' : 'bg-surface'),
        !isBare && (isOpen || isSelected) && 'ring-1 ring-accent',
        className,
      )}
    />
  )
}

interface CardNameProps {
  name: string
  /** Before and after the name, never cut. */
  start?: ReactNode
  end?: ReactNode
  isOpen?: boolean
  /** The id of what it opens. */
  controls?: string
  onPress?: () => void
  onRename?: () => void
}

export function CardName({ name, start, end, isOpen, controls, onPress, onRename }: CardNameProps) {
  const hold = useLongPress({ onTap: onPress, onHold: () => onRename?.(), holdMs: NAME_HOLD_MS })
  const text = <FitText text={name} lines={2} className="leading-[1.35] font-semibold" />
  return (
    <div className="flex min-h-5.5 flex-wrap items-center gap-x-2 gap-y-0.5 text-md">
      {onPress || onRename ? (
        <button
          type="button"
          aria-expanded={isOpen}
          aria-controls={isOpen ? controls : undefined}
          title={onRename ? 'Hold to rename all items in this group' : name}
          className="flex max-w-full items-center gap-2 rounded-small text-left select-none"
          {...(onRename ? hold : { onClick: onPress })}
        >
          {start}
          {text}
        </button>
      ) : (
        text
      )}
      {end}
    </div>
  )
}

export function VariantBadge({ children }: { children: ReactNode }) {
  return (
    <span className="rounded-small bg-raised px-1.5 py-0.5 text-xs font-semibold wrap-anywhere">
      {children}
    </span>
  )
}
