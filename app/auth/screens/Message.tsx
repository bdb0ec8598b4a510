import type { ReactNode } from 'react'
import { classes } from '../../ui/classes'

/** What went wrong, or what has just happened, above the fields it concerns. */
export function Message({ isFault, children }: { isFault?: boolean; children: ReactNode }) {
  if (!children) return null
  return (
    <p
      role={isFault ? 'alert' : 'status'}
      className={classes(
        'rounded-control px-3 py-2.5 text-sm [overflow-wrap:anywhere]',
        isFault ? 'bg-bad-soft text-bad' : 'bg-good-soft text-good',
      )}
    >
      {children}
    </p>
  )
}
