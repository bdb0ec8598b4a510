import { classes } from '../classes'

interface Figure {
  label: string
  /** Undefined while it is not known: its place is kept. */
  value: string | undefined
  /** How it is worked out. */
  note?: string
  /** The one that people come for. */
  isMain?: boolean
}

/** The few sums above a list. */
export function Figures({ label, figures }: { label: string; figures: readonly Figure[] }) {
  return (
    <section aria-label={label} className="ui-card">
      <dl className="flex flex-wrap gap-x-6 gap-y-3 sm:gap-x-10">
        {figures.map(({ label, value, note, isMain }) => (
          <div key={label}>
            <dt className="text-sm text-muted">{label}</dt>
            <dd className={classes('text-xl font-semibold tabular-nums', isMain && 'text-accent-ink')}>
              {value ?? '—'}
            </dd>
            {note && <dd className="text-xs text-muted">{note}</dd>}
          </div>
        ))}
      </dl>
    </section>
  )
}
