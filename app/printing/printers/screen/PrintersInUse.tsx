/*
 * Shows for each job the printer it would use now, with a dot, a note and a hint on hover. The
 * judging is left to printerInUse; the card lays out its answer and keeps no state.
 */
import { Card } from '../../../ui/controls/Card'
import { Dot } from '../../../ui/controls/State'
import { printerInUse, ROLE_NAMES, type Surroundings } from './printerOptions'

export function PrintersInUse({ jobs }: { jobs: Surroundings[] }) {
  // The polite live region lets a screen reader speak a changed printer when it is next idle.
  return (
    <Card title="Now in use">
      <dl className="grid gap-4 sm:grid-cols-2" aria-live="polite">
        {jobs.map(job => {
          const { name, tone, note, hint } = printerInUse(job)
          return (
            <div key={job.role} title={hint} className="min-w-0">
              <dt className="flex items-center gap-2 text-sm text-muted">
                <Dot tone={tone} />
                {ROLE_NAMES[job.role]}
              </dt>
              <dd className="mt-1 text-lg font-semibold [overflow-wrap:anywhere]">{name}</dd>
              <dd className="text-sm text-muted">{note}</dd>
            </div>
          )
        })}
      </dl>
    </Card>
  )
}
