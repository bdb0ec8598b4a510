/*
 * Shows recover candidates in a dialog, either to look at one (view) or to confirm a push
 * (confirm). The parent owns the review state: each button asks it through onChange for the next
 * step, and null takes the dialog away. A review in view mode can move on to confirm mode, and
 * only the main button there hands the rows to onConfirm. Both modes render the same card for each
 * candidate, but the raw JSON is offered in view mode alone.
 */
import { Button } from '../../../ui/controls/Button'
import { Dialog } from '../../../ui/layers/Dialog'
import { Facts } from '../../../ui/lists/Facts'
import { List } from '../../../ui/lists/List'
import { Table } from '../../../ui/lists/Table'
import { dotted } from '../../console/format'
import { formatViewerValue } from '../browse/viewerCells'
import { toJson } from '../saveJson'
import { type RecoverCandidate, recoverDetailFields } from './candidates'

export interface Review {
  /**
   * A review may start in either mode: CandidateList opens a tapped row as 'view', but the ticked
   * rows go straight to 'confirm'.
   */
  mode: 'view' | 'confirm'
  candidates: RecoverCandidate[]
}

interface CandidateDialogProps {
  review: Review
  /**
   * Null ends the review. Cancel, closing the dialog and confirming all send it.
   */
  onChange: (review: Review | null) => void
  onConfirm: (candidates: RecoverCandidate[]) => void
}

export function CandidateDialog({ review: { mode, candidates }, onChange, onConfirm }: CandidateDialogProps) {
  const isConfirming = mode === 'confirm'
  const confirmation = `Confirm recover (${candidates.length})`
  function next() {
    // Going from view to confirm passes on the same array, so the rows that get confirmed are the
    // ones that were shown.
    onChange(isConfirming ? null : { mode: 'confirm', candidates })
    // The review has been cleared by now and the result isn't awaited, so the dialog goes away
    // without waiting for the push.
    if (isConfirming) onConfirm(candidates)
  }
  return (
    <Dialog
      // Another dialog, so that a double tap on "Recover this…" confirms nothing.
      key={mode}
      size="lg"
      focusesClose
      title={isConfirming ? confirmation : 'Record details'}
      onClose={() => onChange(null)}
      footer={
        <>
          <Button variant="quiet" onClick={() => onChange(null)}>
            Cancel
          </Button>
          <Button onClick={next}>{isConfirming ? confirmation : 'Recover this…'}</Button>
        </>
      }
    >
      {isConfirming && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: from here the keyboard scrolls the list
        <p tabIndex={0} className="text-sm text-muted">
          Review device vs server below, then confirm to push. Wrong server IDs are cleared and the device row
          is re-created on the server.
        </p>
      )}
      <List
        items={candidates}
        getKey={({ pk }) => pk}
        renderItem={candidate => <Details candidate={candidate} hasJson={!isConfirming} />}
        empty={{ title: '' }}
      />
    </Dialog>
  )
}

/**
 * Picks its parts by the outcome of the comparison. A 'wrong_server_id' candidate gets no
 * explaining sentence, and its table is missing too when the two rows differ in local_id alone,
 * because diffs is then empty.
 */
function Details({ candidate, hasJson }: { candidate: RecoverCandidate; hasJson: boolean }) {
  // Both row and server_row are the redacted copies that toCandidate made, which is what the facts
  // and the JSON below are built from.
  const { label, sale_number, reason, reason_label, created_at, server_id, diffs, row, server_row } =
    candidate
  return (
    <article className="grid grid-cols-1 gap-2 py-3 text-sm">
      <h3 className="text-base font-semibold">
        {label}
        {sale_number && ` #${sale_number}`}
      </h3>
      <p className="text-muted">
        {dotted(
          reason_label,
          created_at && formatViewerValue(created_at, 'created_at'),
          server_id && `claimed server_id ${server_id}`,
        )}
      </p>
      {diffs.length > 0 && (
        <>
          <h4 className="font-semibold">Device vs server (mismatched fields)</h4>
          <Table
            label="Mismatched fields"
            rows={diffs}
            getKey={({ field }) => field}
            empty={{ title: '' }}
            columns={[
              { title: 'Field', cell: ({ field }) => field },
              { title: 'On device', cell: ({ field, local }) => formatViewerValue(local, field) },
              {
                title: `On server (id ${server_id})`,
                // These are the values as stored. The comparison that found them different looked
                // at trimmed, lower-cased and rounded forms.
                cell: ({ field, server }) => formatViewerValue(server, field),
              },
            ]}
          />
        </>
      )}
      {reason === 'data_mismatch' && (
        <p>
          The server has this record. Recovering it writes the device's values of these fields over the
          server's; "Pull missing from server" keeps the server's.
        </p>
      )}
      {reason === 'missing_on_server' && (
        <p>
          This device has server_id {server_id}, but that ID was not found on the server for this
          business/branch.
        </p>
      )}
      <Facts
        facts={recoverDetailFields(row).map(field => [
          field,
          <span key={field} title={formatViewerValue(row[field])}>
            {formatViewerValue(row[field], field)}
          </span>,
        ])}
      />
      {hasJson && <Json title="Full device JSON" value={row} />}
      {hasJson && server_row && <Json title={`Server row JSON (id ${server_id})`} value={server_row} />}
    </article>
  )
}

/**
 * The text is built on every render, also while the element is folded. Wrapping is allowed
 * anywhere because a long value without spaces would otherwise run out of the dialog.
 */
function Json({ title, value }: { title: string; value: unknown }) {
  return (
    <details>
      <summary className="cursor-pointer py-1">{title}</summary>
      <pre className="whitespace-pre-wrap text-xs [overflow-wrap:anywhere]">{toJson(value)}</pre>
    </details>
  )
}
