/*
 * Gives the sections of the panel one frame: a card, a fieldset that filters repeated presses of
 * buttons, and a line below for the outcome. The title is also the key under which `actions.at`
 * files that outcome, so sections that share one set of actions need different titles.
 */
import { type MouseEvent, type ReactNode, type SyntheticEvent, useEffect, useRef } from 'react'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { Card } from '../../../ui/controls/Card'
import { ignoreHeldEnter } from '../../../ui/controls/ignoreHeldEnter'
import { Message } from '../../../ui/form/Message'
import type { Act, PanelActions } from './usePanelActions'

/**
 * With `hour12: false` some locales write midnight as 24:05, which is turned into 00:05. An empty
 * time zone is passed as undefined, because `Intl` throws on an empty name.
 */
export const showTime = (time: string | Date | null, timeZone: string) =>
  time
    ? formatApiDateTime(time, { timeZone: timeZone || undefined, hour12: false }).replace(' 24:', ' 00:')
    : 'Not connected yet'

/**
 * `closest` also finds the button when the click lands on an icon or a span inside it.
 */
const isOnButton = ({ target }: SyntheticEvent) => target instanceof Element && !!target.closest('button')

/** The server may answer between two clicks, and the second would then send again, or resume what the first has paused. */
function ignoreSecondClick(event: MouseEvent): void {
  // `detail` counts clicks in quick succession and is 0 for a click made by keyboard, which
  // therefore passes. The handler sits on the capture phase, so the button's own `onClick` is not
  // reached.
  if (event.detail > 1 && isOnButton(event)) event.stopPropagation()
}

interface SectionProps {
  title: string
  /** For screen readers, where it says more than the title. */
  label?: string
  headerExtra?: ReactNode
  actions: PanelActions
  /**
   * A function, so that the content gets the `act` bound to this section's title.
   */
  children: (act: Act) => ReactNode
}

export function Section({ title, label = title, headerExtra, actions, children }: SectionProps) {
  const { act, fault, notice } = actions.at(title)
  const outcome = useRef<HTMLDivElement>(null)
  // `nearest` leaves the page where it is when the outcome is already in view.
  useEffect(() => {
    if (fault || notice) outcome.current?.scrollIntoView({ block: 'nearest' })
  }, [fault, notice])
  return (
    <Card title={title} headerExtra={headerExtra}>
      <fieldset
        aria-label={label}
        onClickCapture={ignoreSecondClick}
        onKeyDown={event => isOnButton(event) && ignoreHeldEnter(event)}
        className="grid min-w-0 grid-cols-1 gap-3 [overflow-wrap:anywhere]"
      >
        {children(act)}
        <div ref={outcome} className="empty:hidden">
          <Message isFault={!!fault}>{fault || notice}</Message>
        </div>
      </fieldset>
    </Card>
  )
}

export const Help = ({ children }: { children: ReactNode }) => (
  <p className="text-sm text-muted">{children}</p>
)

export const Buttons = ({ children }: { children: ReactNode }) => (
  <div className="col-span-full flex flex-wrap gap-2">{children}</div>
)
