/*
 * Draws the heading of a group: its label, its sum, the number of its rows and an arrow, with a
 * line about the limit when one is given. It keeps no state; the caller passes isOpen and handles
 * the click, and can hold a ref to the button to measure it. Sums arrive in cents and become
 * rupees only when formatted.
 */
import type { ComponentProps } from 'react'
import { formatWholeRupees, toRupees } from '../../../../common/money'
import { classes } from '../../../ui/classes'
import { Icon } from '../../../ui/controls/Icon'
import { down, up } from '../../../ui/controls/icons'
import type { TransactionGroup } from './rowGroups'

interface GroupHeadProps extends Pick<ComponentProps<'button'>, 'ref' | 'onClick'> {
  /**
   * Without a key in the type, a caller can also pass a heading that belongs to no period, as
   * PlannedPayments does for its own line.
   */
  group: Omit<TransactionGroup, 'key'>
  /** What its rows are called after their number. */
  counted: string
  isOpen: boolean
  /** Its rows stand above it. */
  opensUpwards?: boolean
  isPastDue?: boolean
  limitCents?: number
}

/** The button that opens and closes a group of rows, with their sum. */
export function GroupHead({
  group,
  counted,
  isOpen,
  opensUpwards = false,
  isPastDue,
  limitCents,
  ...button
}: GroupHeadProps) {
  const { label, totalCents, items } = group
  // The arrow points where the rows will go: a closed group shows down, or up if it opens upwards,
  // and opening it reverses the arrow.
  return (
    <button {...button} type="button" className="ui-row min-h-12" aria-expanded={isOpen}>
      <span className="min-w-0 flex-1">
        <span className={classes('block text-sm font-semibold tabular-nums', isPastDue && 'text-bad')}>
          {label}
        </span>
        {limitCents !== undefined && <LimitLine leftCents={limitCents - totalCents} />}
      </span>
      <span className="flex-none font-semibold tabular-nums">{formatWholeRupees(toRupees(totalCents))}</span>
      <span
        role="img"
        aria-label={`${items.length} ${counted}`}
        className="min-w-6 flex-none rounded-full bg-raised px-1.5 text-center text-xs leading-6 text-muted tabular-nums"
      >
        {items.length}
      </span>
      <Icon of={isOpen === opensUpwards ? down : up} size={16} />
    </button>
  )
}

/**
 * With a limit of 5,000 cents and a sum of 7,000, leftCents is -2,000 and the line reads 'Over
 * limit' with 20 rupees. Exactly 0 still counts as remaining.
 */
function LimitLine({ leftCents }: { leftCents: number }) {
  return (
    <span className={classes('block text-xs', leftCents < 0 ? 'text-bad' : 'text-muted')}>
      {leftCents < 0 ? 'Over limit' : 'Limit remaining'}: {formatWholeRupees(toRupees(Math.abs(leftCents)))}
    </span>
  )
}
