import type { ReactNode } from 'react'
import { classes } from '../../ui/classes'
import { useLongPress } from '../../ui/controls/useLongPress'

interface FullViewSwitchProps {
  onSwitch: () => void
  className: string
  children: ReactNode
}

/** A total that, held or right-clicked, shows or hides what was taken out of the drawer. */
export function FullViewSwitch({ onSwitch, className, children }: FullViewSwitchProps) {
  return (
    <button
      type="button"
      title="Hold for 3 seconds to see full sales and cash outs"
      className={classes('select-none text-left', className)}
      {...useLongPress({ onHold: onSwitch, holdMs: 3_000 })}
    >
      {children}
    </button>
  )
}
