/*
 * Lists the candidates of a scan with a checkbox each and leads from there to the review dialog,
 * the JSON export and the push. The ticks live in the shared recovery state as a set of pks, while
 * the open review is local to this component. Viewing a row doesn't touch the ticks, so a single
 * row can be recovered from its details without being selected. Confirming in the dialog calls
 * recovery.recover with the reviewed rows.
 */
import { useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { List } from '../../../ui/lists/List'
import { dotted } from '../../console/format'
import { formatViewerValue } from '../browse/viewerCells'
import { CandidateDialog, type Review } from './CandidateDialog'
import type { RecoverCandidate } from './candidates'
import type { Recovery } from './useRecovery'

export function CandidateList({
  candidates,
  recovery,
}: {
  candidates: RecoverCandidate[]
  recovery: Recovery
}) {
  const { ticked, setTicked, selected, work } = recovery
  // Null means that no dialog is open. The review holds its own array of candidates, so it doesn't
  // follow later changes of the ticks.
  const [review, setReview] = useState<Review | null>(null)
  // Any running work, whether a scan, a pull or a push, locks the ticks, the views and the push
  // button. Exporting stays possible, as it asks only for a selection.
  const disabled = !!work

  function renderRow(candidate: RecoverCandidate) {
    // Several of these may be null. They go to dotted as falsy parts, and the checkbox label falls
    // back to the pk when there is no sale number.
    const { pk, label, sale_number, name, total_amount, reason_label, diffs, created_at, server_id } =
      candidate
    const view = () => setReview({ mode: 'view', candidates: [candidate] })
    // Makes a new Set each time instead of changing the old one, because React compares state by
    // identity. With a and b ticked, unticking a leaves a new set of b.
    const tick = (isOn: boolean) =>
      setTicked(new Set(isOn ? [...ticked, pk] : [...ticked].filter(other => other !== pk)))
    return (
      <div className="ui-row">
        <input
          type="checkbox"
          className="ui-check"
          aria-label={`Select ${label} ${sale_number ?? pk}`}
          checked={ticked.has(pk)}
          disabled={disabled}
          onChange={event => tick(event.target.checked)}
        />
        <button type="button" className="min-w-0 flex-1 text-left" disabled={disabled} onClick={view}>
          <span className="ui-row__title">
            {dotted(label, sale_number && `#${sale_number}`, name, total_amount)}
          </span>
          <span className="block text-xs text-muted">
            {dotted(
              reason_label,
              diffs.length > 0 && `${diffs.length} field diff(s)`,
              created_at && formatViewerValue(created_at, 'created_at'),
              server_id && `local server_id ${server_id}`,
              'tap to compare',
            )}
          </span>
        </button>
        <Button variant="quiet" size="sm" disabled={disabled} onClick={view}>
          View
        </Button>
      </div>
    )
  }

  // "Select all" is on when as many are selected as are listed. That would also hold for 0 of 0,
  // but RecoverView renders this list only when there are candidates.
  return (
    <section aria-label="Recover candidates" className="overflow-clip rounded-card bg-surface">
      <div className="flex flex-wrap items-center gap-2 border-b border-line/55 px-4 py-3">
        <div className="grow">
          <ToggleRow
            label={`Select all (${selected.length}/${candidates.length})`}
            checked={selected.length === candidates.length}
            disabled={disabled}
            onChange={isOn => setTicked(new Set(isOn ? candidates.map(({ pk }) => pk) : []))}
          />
        </div>
        <Button variant="quiet" disabled={selected.length === 0} onClick={recovery.exportSelected}>
          Export selected JSON
        </Button>
        <Button
          disabled={disabled || selected.length === 0}
          onClick={() => setReview({ mode: 'confirm', candidates: selected })}
        >
          {work === 'pushing' ? 'Pushing…' : `Review & recover (${selected.length})`}
        </Button>
      </div>
      <List items={candidates} getKey={({ pk }) => pk} renderItem={renderRow} empty={{ title: '' }} />
      {review && <CandidateDialog review={review} onChange={setReview} onConfirm={recovery.recover} />}
    </section>
  )
}
