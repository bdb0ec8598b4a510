/*
 * Draws the bar of staff controls on the customer display: the way back, the connection state, the
 * pairing code, a change of till, the move to a second screen and fullscreen. The props decide
 * which of the optional parts appear, while the move button depends on isCustomerDisplayMode. The
 * one piece of state held here is the task of that move.
 */
import { isCustomerDisplayMode } from '../../foundation/displayMode'
import { Button } from '../../ui/controls/Button'
import { Icon } from '../../ui/controls/Icon'
import { IconButton } from '../../ui/controls/IconButton'
import { arrowLeft, exchange, fullscreen } from '../../ui/controls/icons'
import { State, type Tone } from '../../ui/controls/State'
import { useTask } from '../../ui/form/useTask'
import type { DisplaySocketStatus } from '../stream/displaySocket'
import { toggleFullscreen } from '../window/fullscreen'
import { moveDisplayToSecondScreen } from '../window/screens'

/**
 * Keyed by the whole status type, so a new status doesn't compile until it has a tone and words
 * here. An error reads the same as a lost connection.
 */
const STATES: Record<DisplaySocketStatus, [Tone, string]> = {
  offline: ['bad', 'Offline'],
  connected: ['good', 'Connected'],
  connecting: ['warn', 'Connecting…'],
  disconnected: ['warn', 'Reconnecting…'],
  error: ['warn', 'Reconnecting…'],
}

interface HeaderProps {
  onBack: () => void
  /** Both only while the display has a till. */
  onChangeTill?: () => void
  /**
   * Without it there is no state mark and data-floats is false, which lets the styles tell the two
   * kinds of header apart.
   */
  status?: DisplaySocketStatus
  code?: string
}

export function DisplayHeader({ onBack, onChangeTill, status, code }: HeaderProps) {
  // While the move runs, isBusy blocks a second press. The aria-label goes away for that time, as
  // it would hide the visible "Moving…" from a screen reader.
  const moving = useTask()
  return (
    <header className="display-header" data-floats={status !== undefined}>
      <Button variant="ghost" size="lg" onClick={onBack}>
        <Icon of={arrowLeft} />
        Back
      </Button>
      <h1 className="mr-auto font-semibold text-lg">Customer Display</h1>
      {status && <State tone={STATES[status][0]}>{STATES[status][1]}</State>}
      {code && <span className="tabular-nums">Code {code}</span>}
      {onChangeTill && (
        <Button variant="quiet" size="lg" title="Connect to a different POS" onClick={onChangeTill}>
          Change POS
        </Button>
      )}
      {isCustomerDisplayMode() && (
        <Button
          variant="quiet"
          size="lg"
          aria-label={moving.isBusy ? undefined : 'Move to second screen'}
          title="Move this customer screen to the other monitor"
          data-places-window
          disabled={moving.isBusy}
          onClick={() => moving.run(moveDisplayToSecondScreen)}
        >
          <Icon of={exchange} />
          {moving.isBusy ? 'Moving…' : 'Second screen'}
        </Button>
      )}
      <IconButton
        name="Fullscreen"
        title="Toggle fullscreen"
        icon={fullscreen}
        size="lg"
        data-places-window
        onClick={toggleFullscreen}
      />
    </header>
  )
}
