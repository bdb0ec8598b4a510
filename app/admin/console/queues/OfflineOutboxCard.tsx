/*
 * Shows which changes are still waiting or have failed on the devices of each branch, and lets an
 * administrator act on them. The summary hook supplies the rows and totals; the card splits them
 * into live and offline groups, then draws branches, their devices and the single outbox rows. An
 * action started in a row reports upwards through `onNote`, which passes down every level to the
 * card's one note. A note of success also starts a delayed refresh, so the list catches up with
 * what the device did.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { OutboxBranchRow, OutboxDeviceSnapshot } from '../../../../common/console/people'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { dotted, formatAgo } from '../format'
import { useOutboxSummary } from '../outboxSummary'
import { Head, Note, RefreshButton } from '../parts'
import { type ActionNote, OutboxRowEntry } from './OutboxRowEntry'
import { branchesWith, isLiveDevice, keyOfRow, nameOf, splitOutboxPreview } from './queues'

/**
 * The order here is the order of the sections on the card. `isLive` is the value handed to
 * `branchesWith` to pick the devices of a group.
 */
const GROUPS = [
  {
    isLive: true,
    title: 'Live now',
    hint: 'Connected devices — counts refresh with WebSocket heartbeats (~30s).',
  },
  {
    isLive: false,
    title: 'Offline / last known',
    hint: 'Last snapshot from when the device disconnected. Cleared automatically when that user reconnects with an empty outbox.',
  },
]
/** By then the device has acted and reported again. */
const REFRESH_AFTER_MS = 2000

/**
 * Shared by `Branch` and `Device`, which only pass the callback on to the row entries.
 */
type OnNote = { onNote: (note: ActionNote | null) => void }

export function OfflineOutboxCard() {
  // The totals come from the hook and cover both groups together, unlike the sums beside each
  // branch.
  const { rows, isLoading, error, updatedAt, totalPending, totalError, refresh } = useOutboxSummary()
  const [note, setNote] = useState<ActionNote | null>(null)
  const devices = rows.flatMap(row => row.devices)
  const live = devices.filter(isLiveDevice).length
  // An empty list counts as clear only once loading is over without an error; otherwise a failed
  // request would be announced as good news.
  const isClear = rows.length === 0 && !isLoading && !error

  // Lets the timer call the newest `refresh` without listing it as a dependency. As a dependency,
  // a new function identity on a redraw would start the wait again.
  const refreshLater = useEffectEvent(refresh)
  useEffect(() => {
    // A failed action changed nothing that is worth asking for again, so only a note of success
    // starts the timer.
    if (!note || note.isFault) return
    const timer = setTimeout(() => refreshLater(), REFRESH_AFTER_MS)
    // Every change of the note drops the timer before it. A row entry sets the note to null when
    // it begins an action, so a second action within the two seconds cancels the first refresh,
    // and its own success starts a new one.
    return () => clearTimeout(timer)
  }, [note])

  return (
    <div className="ui-card">
      <div className="grid grid-cols-1 gap-4">
        <Head title="Offline Outbox (by Branch)" end={<RefreshButton onClick={refresh} />}>
          {totalPending + totalError > 0 && <State tone="warn">{totalPending} pending</State>}
          {totalError > 0 && <State tone="bad">{totalError} failed</State>}
          {live > 0 && <State tone="good">{live} live</State>}
          {devices.length > live && <State>{devices.length - live} offline</State>}
          {isClear && <State tone="good">All clear</State>}
        </Head>
        <Message isFault>{error}</Message>
        {note && (
          <div className="sticky top-20 z-10 rounded-control bg-surface">
            <Message isFault={note.isFault}>{note.text}</Message>
          </div>
        )}
        <Note>{isLoading && 'Loading…'}</Note>
        <Note>
          {isClear &&
            'No pending or failed outbox rows. Live devices refresh with heartbeats (~30s). Failed rows stay visible after a device goes offline; they disappear automatically when that user comes back and the outbox is clear.'}
        </Note>
        {GROUPS.map(({ isLive, title, hint }) => {
          // A group without devices yields an empty list and is left out together with its heading
          // and hint.
          const branches = branchesWith(rows, isLive)
          return (
            branches.length > 0 && (
              <section key={title} aria-label={title} className="grid grid-cols-1 gap-3">
                <div>
                  <h4 className="font-semibold">{title}</h4>
                  <Note>{hint}</Note>
                </div>
                {branches.map(branch => (
                  <Branch key={branch.branch_id} branch={branch} onNote={setNote} />
                ))}
              </section>
            )
          )
        })}
        <Note>{rows.length > 0 && `updated ${formatAgo(updatedAt)}`}</Note>
      </div>
    </div>
  )
}

/**
 * The counts are those `branchesWith` summed for this group. A branch with 2 pending rows on a
 * live device and 3 on an offline one therefore reads 2 in one section and 3 in the other. A
 * branch without a name falls back to its id, and without an id to a dash.
 */
function Branch({ branch, onNote }: { branch: OutboxBranchRow } & OnNote) {
  return (
    <div className="grid grid-cols-1 gap-3 rounded-control border border-line p-3">
      <p className="flex flex-wrap justify-between gap-x-3">
        <strong className="font-semibold [overflow-wrap:anywhere]">
          {branch.branch_name || `Branch ${branch.branch_id ?? '—'}`}
        </strong>
        <span className="text-sm tabular-nums">
          <span title="Queued for sync">{branch.pending_rows} pend</span>
          {branch.error_rows > 0 && (
            <span title="Needs retry" className="text-bad">{` · ${branch.error_rows} failed`}</span>
          )}
        </span>
      </p>
      {branch.devices.map(device => (
        <Device key={device.session_id} device={device} onNote={onNote} />
      ))}
    </div>
  )
}

/**
 * Draws the device's line and then its preview in up to two blocks, pending before failed, as
 * `splitOutboxPreview` orders its keys. The block counts are of distinct preview rows, while the
 * line above shows the counters the device reported, so the two can differ. The time last seen is
 * given only for a device that is not live.
 */
function Device({ device, onNote }: { device: OutboxDeviceSnapshot } & OnNote) {
  const isLive = isLiveDevice(device)
  return (
    <div className="grid grid-cols-1 gap-2">
      <p className="[overflow-wrap:anywhere]">
        {nameOf(device)}{' '}
        <State tone={isLive ? 'good' : undefined}>{isLive ? 'Live' : 'Offline snapshot'}</State>
      </p>
      <Note>
        {dotted(
          device.device || 'Unknown device',
          !isLive && `last seen ${formatApiDateTime(device.last_seen_at)}`,
          device.outbox_pending > 0 && `${device.outbox_pending} pending`,
          device.outbox_error > 0 && `${device.outbox_error} failed`,
        )}
      </Note>
      {Object.entries(splitOutboxPreview(device.outbox_preview)).map(
        ([title, rows]) =>
          rows.length > 0 && (
            <div key={title} className="grid grid-cols-1 gap-2">
              <p className="text-sm font-semibold">{`${title} (${rows.length})`}</p>
              {rows.map(row => (
                <OutboxRowEntry key={keyOfRow(row)} device={device} row={row} onNote={onNote} />
              ))}
            </div>
          ),
      )}
    </div>
  )
}
