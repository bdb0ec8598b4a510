import type { ReactNode } from 'react'
import { classes } from '../classes'

interface Figure {
  label: string
  /** Undefined while it is not known: its place is kept. */
  value: string | undefined
  /** How it is worked out. */
  note?: string
  /** The one that people come for. */
  isMain?: boolean
  /** Of a balance: below 0 it is shown as a warning, above as good. */
  sign?: number
  /** What a press on it does. */
  action?: { title: string; run: () => void }
}

interface FiguresProps {
  label: string
  /** Above the figures, where it is not plain what they sum up. */
  title?: string
  figures: readonly Figure[]
  /** Beside them: a button, say. */
  children?: ReactNode
}

/** The few sums above a list. */
export function Figures({ label, title, figures, children }: FiguresProps) {
  return (
    <section aria-label={label} className="ui-card">
      {title && <h2 className="mb-2 font-semibold">{title}</h2>}
      <div className="flex flex-wrap items-center justify-between gap-3">
        <dl className="flex flex-wrap gap-x-6 gap-y-3 sm:gap-x-10">
          {figures.map(({ label, value, note, isMain, sign = 0, action }) => (
            <div key={label}>
              <dt className="text-sm text-muted">{label}</dt>
              <dd
                className={classes(
                  'text-xl font-semibold tabular-nums',
                  isMain && 'text-accent-ink',
                  sign < 0 && 'text-bad',
                  sign > 0 && 'text-good',
                )}
              >
                {action ? (
                  <button
                    type="button"
                    title={action.title}
                    className="rounded-small hover:underline"
                    onClick={action.run}
                  >
                    {value ?? '—'}
                  </button>
                ) : (
                  (value ?? '—')
                )}
              </dd>
              {note && <dd className="text-xs text-muted">{note}</dd>}
            </div>
          ))}
        </dl>
        {children}
      </div>
    </section>
  )
}
