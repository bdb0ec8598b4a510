/*
 * Draws one employee's clock card in one of three sizes and reports a press, without clocking
 * anybody itself. Whether a timecard is passed decides the state: without one the whole card is a
 * button, with one it is a plain frame holding a button to clock out. The same face of picture,
 * name, marks and place is built once and put into either frame.
 */
import { isCashierAdminEmployee, isYes } from '../../../../common/staff/employees'
import { employeeName } from '../../../data/employees/employees'
import type { OnClock } from '../../../data/timecards/timeClock'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { box, pin, star } from '../../../ui/controls/icons'
import { EmployeeAvatar } from '../../staff/EmployeeAvatar'
import { placeColor } from '../../staff/ownColors'
import { Elapsed } from './Ticking'

export type ClockVariant = 'page' | 'hub' | 'posCart'

/**
 * Typed by the variant, so a new variant cannot be added without giving it a picture size.
 */
const PICTURES: Record<ClockVariant, string> = {
  page: 'size-12 rounded-full',
  hub: 'size-16 rounded-control text-xl',
  posCart: 'size-10 rounded-full',
}

/**
 * Takes employee and card as they stand in the time clock's list, so the parent can spread an
 * entry straight into the card.
 */
interface ClockCardProps extends OnClock {
  variant: ClockVariant
  /**
   * One callback for both directions; the parent tells them apart by the card it passed.
   */
  onPress: () => void
}

/** Who is not in is one large button; who is in has a small one, so that no stray tap ends his day. */
export function ClockCard({ employee, card, variant, onPress }: ClockCardProps) {
  const name = employeeName(employee)
  const asksPlace = isYes(employee.enable_working_place)
  // The text of the place line, or a falsy value for no line. A clocked-in employee with the place
  // "Bar" gives "Bar"; without a place it is "No Location" if he is one who names a place, and
  // otherwise nothing. The hub never shows the line, nor does a card of somebody not clocked in.
  const place = card && variant !== 'hub' && (card.working_place || (asksPlace && 'No Location'))
  // The pin among the marks stands in for the place line: it appears for those who name a place
  // when no line is drawn, so the two are never shown together. Only a real place gets its own
  // colour; "No Location" keeps the muted one.
  const face = (
    <>
      <EmployeeAvatar employee={employee} className={PICTURES[variant]} />
      <span className="grid min-w-0 flex-1 gap-0.5">
        <b className="truncate font-semibold" title={name}>
          {name}
        </b>
        <span className="flex min-h-5 flex-wrap items-center gap-x-1.5 text-muted text-sm empty:hidden">
          {card ? (
            <span className="font-semibold text-good tabular-nums">
              <Elapsed since={card.clock_in} />
            </span>
          ) : (
            variant !== 'hub' && <span className="text-xs">AVAILABLE</span>
          )}
          {isCashierAdminEmployee(employee) && (
            <span className="flex items-center gap-0.5 text-accent-ink text-xs" title="Cashier Admin">
              <Icon of={star} size={14} />
              {variant !== 'hub' && 'Admin'}
            </span>
          )}
          {isYes(employee.pay_for_products) && (
            <span title="Paid for products">
              <Icon of={box} size={14} />
            </span>
          )}
          {asksPlace && !place && (
            <span title="Names a working place">
              <Icon of={pin} size={14} />
            </span>
          )}
        </span>
        {place && (
          <span className="flex min-w-0 items-center gap-1 text-muted text-sm" title={place}>
            <span style={{ color: card.working_place ? placeColor(place) : undefined }}>
              <Icon of={pin} size={14} />
            </span>
            <span className="truncate">{place}</span>
          </span>
        )}
      </span>
    </>
  )
  const frame =
    'relative flex size-full min-h-21 items-center gap-3 rounded-card border bg-surface px-3 py-2 text-left'
  // The hidden words come before the face, so a screen reader hears "Clock in" and then the name,
  // while the eye sees only the face.
  if (!card)
    return (
      <button type="button" className={`${frame} border-line hover:border-muted`} onClick={onPress}>
        <span className="sr-only">Clock in </span>
        {face}
      </button>
    )
  // A div and not a button, because HTML does not allow one button inside another. The label names
  // the employee, as "Out" alone would sound the same on each card.
  return (
    <div className={`${frame} border-good`}>
      {face}
      <Button variant="quiet" size="lg" aria-label={`Clock out ${name}`} onClick={onPress}>
        {variant === 'page' ? 'Clock Out' : 'Out'}
      </Button>
    </div>
  )
}
