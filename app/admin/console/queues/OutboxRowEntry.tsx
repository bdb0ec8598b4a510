/*
 * Draws one outbox row of a device with what the server answered to it, and offers to copy it or
 * to have the device retry or drop it. The actions do not touch the outbox from here: they are
 * posted to the server, which passes them to the device or queues them until it reconnects. The
 * outcome goes to the parent as a note, while the running action and the copied mark are state of
 * this row alone.
 */
import { useEffect, useState } from 'react'
import type { OutboxDeviceSnapshot, OutboxPreviewItem } from '../../../../common/console/people'
import { callServer } from '../../../foundation/api'
import { Button } from '../../../ui/controls/Button'
import { copyText } from '../../../ui/controls/copyText'
import { State } from '../../../ui/controls/State'
import { confirmDialog } from '../../../ui/layers/confirmDialog'
import { dotted } from '../format'
import { Code, Note } from '../parts'
import { describeHttpFailure } from '../requests'
import { hasFailed, labelOf, nameOf, outboxRowDetailText, statusOf } from './queues'

export interface ActionNote {
  text: string
  /**
   * Set when the action failed. The card colours the note by it and skips its delayed refresh.
   */
  isFault?: boolean
}

type Action = 'retry' | 'cancel'

interface Props {
  device: OutboxDeviceSnapshot
  row: OutboxPreviewItem
  onNote: (note: ActionNote | null) => void
}

export function OutboxRowEntry({ device, row, onNote }: Props) {
  // Names the action under way, so that its own button can change its label while both are
  // disabled.
  const [running, setRunning] = useState<Action | null>(null)
  const [isCopied, setCopied] = useState(false)
  // The server's error is preferred to the row's message. Text of nothing but spaces is trimmed
  // away and counts as no answer.
  const answer = (row.server_error || row.msg).trim()

  // Takes the "Copied" label back after two seconds; the cleanup stops the timer if the row
  // disappears first.
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(false), 2000)
    return () => clearTimeout(timer)
  }, [isCopied])

  async function act(action: Action) {
    // The question comes before any state changes, so backing out leaves the earlier note, and the
    // refresh waiting on it, untouched. A retry is not asked about because it loses nothing.
    if (action === 'cancel' && !(await askBeforeCancel(device, row))) return
    setRunning(action)
    // Clears the previous outcome first, so an old message is not taken for the result of this
    // action.
    onNote(null)
    onNote(await requestOutboxAction(device, row, action))
    setRunning(null)
  }

  return (
    <div className="grid grid-cols-1 gap-2 border-t border-line pt-3">
      <p className="text-sm [overflow-wrap:anywhere]">
        <State tone={hasFailed(row) ? 'bad' : 'warn'}>{statusOf(row)}</State> {labelOf(row)}
      </p>
      <Note>{dotted('Server response', row.error_status && `HTTP ${row.error_status}`)}</Note>
      {answer ? <Code>{answer}</Code> : <Note>No server response stored on this row yet</Note>}
      {row.detail_json && row.detail_json !== row.msg && (
        <details open={hasFailed(row)}>
          <summary className="cursor-pointer py-1 text-sm text-muted">Full outbox JSON</summary>
          <Code>{row.detail_json}</Code>
        </details>
      )}
      <div className="flex flex-wrap gap-2">
        <Button
          variant="quiet"
          size="sm"
          onClick={async () => setCopied(await copyText(outboxRowDetailText(row)))}
        >
          {isCopied ? 'Copied' : 'Copy full'}
        </Button>
        <Button variant="accent-soft" size="sm" disabled={!!running} onClick={() => act('retry')}>
          {running === 'retry' ? 'Retrying…' : 'Retry remotely'}
        </Button>
        <Button variant="danger" size="sm" disabled={!!running} onClick={() => act('cancel')}>
          {running === 'cancel' ? 'Cancelling…' : 'Cancel remotely'}
        </Button>
      </div>
    </div>
  )
}

/**
 * Names the change, the person and the device, since a dropped change cannot be fetched back from
 * the server it never reached.
 */
const askBeforeCancel = (device: OutboxDeviceSnapshot, row: OutboxPreviewItem) =>
  confirmDialog({
    title: 'Drop this change for good?',
    text: `"${labelOf(row)}" of ${nameOf(device)} on ${device.device || 'Unknown device'} will never reach the server.`,
    confirm: 'Drop the change',
    cancel: 'Keep it',
    danger: true,
  })

/**
 * Turns a refused or failed answer into a fault note instead of throwing, so `act` can hand over
 * whatever comes back.
 */
async function requestOutboxAction(
  { user_id, session_id }: OutboxDeviceSnapshot,
  row: OutboxPreviewItem,
  action: Action,
): Promise<ActionNote> {
  // The session picks out one device of the user, and the row is described by every identifier it
  // has. `Number` turns "12" into 12, while an empty or non-numeric id becomes 0 or NaN and so
  // `undefined`, as do the other empty fields.
  const answer = await callServer<{ queued: boolean }>('/api/v1/sync/superadmin/outbox-action', {
    body: {
      user_id,
      session_id,
      action,
      outbox_id: Number(row.outbox_id) || undefined,
      local_id: row.local_id || undefined,
      entity: row.entity || undefined,
      entity_id: row.entity_id || undefined,
    },
  })
  if (!answer.ok) return { isFault: true, text: describeHttpFailure(answer, `Outbox ${action} failed`) }
  // `queued` means the device was not reached now, so the sentence promises the action only for
  // its return.
  const outcome = answer.data.queued ? 'queued — will run when the device reconnects.' : 'sent to the device.'
  return { text: `${action === 'retry' ? 'Retry' : 'Cancel'} ${outcome}` }
}
