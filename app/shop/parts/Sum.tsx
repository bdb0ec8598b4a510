import type { ReactNode } from 'react'
import { classes } from '../../ui/classes'

/** A line of a summary: what it is, and how much. */
export function Sum({ label, isTotal, children }: { label: string; isTotal?: boolean; children: ReactNode }) {
  return (
    <p
      className={classes(
        'flex justify-between gap-4',
        isTotal && 'border-t border-line pt-3 text-lg font-semibold',
      )}
    >
      <span className={isTotal ? undefined : 'text-muted'}>{label}</span>
      <span className="shrink-0 tabular-nums">{children}</span>
    </p>
  )
}
