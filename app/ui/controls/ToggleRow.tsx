/*
 * Draws a check box or switch with its label and an optional help text below. It holds no state of
 * its own: the caller passes `checked` and must answer `onChange` with a new one.
 */
import { type ChangeEvent, type ReactNode, useId } from 'react'
import { classes } from '../classes'

interface ToggleRowProps {
  checked: boolean
  onChange: (checked: boolean, event: ChangeEvent<HTMLInputElement>) => void
  label: ReactNode
  help?: ReactNode
  disabled?: boolean
  /** A check box is saved with its form; a switch acts at once. */
  as?: 'check' | 'switch'
}

export function ToggleRow({
  checked,
  onChange,
  label,
  help,
  disabled = false,
  as = 'check',
}: ToggleRowProps) {
  // Made even without help, since a hook may not be called conditionally; the input refers to it
  // only when the help is drawn.
  const helpId = useId()
  return (
    <div className={classes('ui-toggle', as === 'switch' && 'ui-toggle--switch')}>
      <label>
        <input
          type="checkbox"
          role={as === 'switch' ? 'switch' : undefined}
          className={`ui-${as}`}
          checked={checked}
          disabled={disabled}
          aria-describedby={help ? helpId : undefined}
          onChange={event => onChange(event.target.checked, event)}
        />
        <span>{label}</span>
      </label>
      {help && (
        <div id={helpId} className="ui-toggle__help">
          {help}
        </div>
      )}
    </div>
  )
}
