import type { ReactNode } from 'react'
import { classes } from '../../../ui/classes'

interface MetricCardProps {
  title: string
  /** Beside the title. */
  aside?: ReactNode
  onOpen?: () => void
  /** Its press opens no other view, so it has no arrow. */
  staysHere?: boolean
  children: ReactNode
}

/** A press anywhere opens it, but for its cells that lead somewhere else. */
export function MetricCard({ title, aside, onOpen, staysHere, children }: MetricCardProps) {
  return (
    <section
      aria-label={title}
      className={classes('ui-card relative min-w-0', onOpen && 'hover:ring-1 hover:ring-line')}
    >
      <div className="mb-1 flex items-center gap-3 text-sm text-muted">
        <h2 className="flex-1 font-semibold">
          {onOpen ? (
            <button type="button" className="rounded-small after:absolute after:inset-0" onClick={onOpen}>
              {title}
            </button>
          ) : (
            title
          )}
        </h2>
        {aside}
        {onOpen && !staysHere && <span aria-hidden="true">›</span>}
      </div>
      {children}
    </section>
  )
}

export const Cells = ({ children }: { children: ReactNode }) => (
  // On a phone a long sum takes the room that it needs, so that no figure breaks in two.
  <div className="-mx-2 -mb-2 flex flex-wrap items-start sm:grid sm:grid-cols-3">{children}</div>
)

interface CellProps {
  label: string
  note?: ReactNode
  /** For screen readers, where its words do not say enough. */
  name?: string
  onOpen?: () => void
  children: ReactNode
}

export function Cell({ label, note, name, onOpen, children }: CellProps) {
  const look =
    'grid max-w-full flex-1 basis-28 rounded-control p-2 text-left wrap-break-word sm:min-w-0 sm:wrap-anywhere'
  const content = (
    <>
      <span className="text-sm text-muted">{label}</span>{' '}
      <span className="font-semibold tabular-nums">{children}</span>{' '}
      {note && <span className="text-sm text-muted">{note}</span>}
    </>
  )
  if (!onOpen) return <div className={look}>{content}</div>
  return (
    <button type="button" aria-label={name} className={`${look} relative hover:bg-raised`} onClick={onOpen}>
      {content}
    </button>
  )
}
