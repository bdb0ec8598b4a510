/*
 * Lays out the whole recover screen from one recovery object: the filter and the actions on top,
 * then the last push, the counts and the candidates. It keeps no state itself; every control calls
 * back into recovery, and the new values come down again as props. What appears below the first
 * card follows the steps of the work, since the counts and the list need a scan.
 */
import { counted } from '../../../../common/text/counted'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { DateField } from '../../../ui/form/DateField'
import { dotted } from '../../console/format'
import { CandidateList } from './CandidateList'
import { CountsCard } from './CountsCard'
import type { RecoverScan } from './scan'
import type { Recovery } from './useRecovery'

/**
 * Serves as both the filter value and the button's text. In this form, year, month and day,
 * isBeforeDay reads it as midnight on this device, so rows made on the day itself stay out.
 */
const RECOVER_DEFAULT_BEFORE_DATE = '2026-07-15'

/**
 * Sums up a scan in one line. Two sales and a product add "sales: 2" and "products: 1" after the
 * total and the date limit.
 */
function summaryOf({ candidates, before_date }: RecoverScan): string {
  // A Map keeps the order of insertion, so the kinds appear in the order in which the candidates
  // first mention them.
  const counts = new Map<string, number>()
  for (const { entityKey } of candidates) counts.set(entityKey, (counts.get(entityKey) ?? 0) + 1)
  return dotted(
    counted(candidates.length, 'recover candidate'),
    before_date ? `before ${before_date}` : 'any date',
    ...[...counts].map(([kind, count]) => `${kind}: ${count}`),
  )
}

export function RecoverView({ recovery }: { recovery: Recovery }) {
  const { filter, setFilter, work, progress, scan, lastPush } = recovery
  // The filter is locked during a scan or a push, but stays editable during a pull. The scan and
  // pull buttons below are stricter and wait for any work to end.
  const isFixed = work === 'scanning' || work === 'pushing'
  // Replaces the whole filter, so a tap also turns "Skip server compare" off. The date field and
  // the toggle, in contrast, spread the old filter and change one value. An empty string stands
  // for all dates.
  const dateButton = (beforeDate: string, label: string) => (
    <Button variant="quiet" disabled={isFixed} onClick={() => setFilter({ beforeDate, onlyUnsynced: false })}>
      {label}
    </Button>
  )
  // Once there is a last push, the counts are hidden while the candidates of the scan remain. The
  // scan button steps back to the quiet style as soon as a scan has found candidates, which leaves
  // the emphasis to the recover button in the list.
  return (
    <>
      <Card>
        <div className="grid grid-cols-1 gap-3">
          <p className="max-w-3xl text-sm text-muted">
            Compare offline vs server counts, then push rows that exist only on this device (products, stock
            movements, suppliers, sales, …). Leave “Created before” empty to include all dates. Review
            details, then confirm before pushing.
          </p>
          <div className="flex flex-wrap items-end gap-2">
            <DateField
              label="Created before (optional)"
              value={filter.beforeDate}
              disabled={isFixed}
              onChange={beforeDate => setFilter({ ...filter, beforeDate })}
            />
            {dateButton('', 'Clear date filter (all dates)')}
            {dateButton(RECOVER_DEFAULT_BEFORE_DATE, `Set before ${RECOVER_DEFAULT_BEFORE_DATE}`)}
          </div>
          <ToggleRow
            label="Skip server compare (only no-server-ID rows)"
            checked={filter.onlyUnsynced}
            disabled={isFixed}
            onChange={onlyUnsynced => setFilter({ ...filter, onlyUnsynced })}
          />
          <div className="flex flex-wrap gap-2">
            <Button
              variant={scan?.candidates.length ? 'quiet' : 'primary'}
              disabled={!!work}
              onClick={recovery.startScan}
            >
              {work === 'scanning' ? 'Scanning…' : 'Scan device vs server'}
            </Button>
            <Button
              variant="quiet"
              title="Download missing/changed rows from server into this device"
              disabled={!!work}
              onClick={recovery.pull}
            >
              {work === 'pulling' ? 'Pulling…' : 'Pull missing from server'}
            </Button>
          </div>
          <p role="status" className="text-sm [overflow-wrap:anywhere] empty:hidden">
            {progress}
          </p>
          {scan && <p className="text-sm font-semibold">{summaryOf(scan)}</p>}
        </div>
      </Card>
      {lastPush && (
        <Card title="Last push">
          <p>
            Queued: {lastPush.queued} · Failed: {lastPush.errors.length} · Server applied: {lastPush.applied}
          </p>
          <ul className="text-sm text-bad [overflow-wrap:anywhere]">
            {lastPush.errors.map(({ pk, error }) => (
              <li key={pk}>
                {pk}: {error}
              </li>
            ))}
          </ul>
        </Card>
      )}
      {scan && scan.table_counts.length > 0 && !lastPush && <CountsCard scan={scan} />}
      {scan && scan.candidates.length > 0 && (
        <CandidateList candidates={scan.candidates} recovery={recovery} />
      )}
    </>
  )
}
