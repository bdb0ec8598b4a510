/*
 * Brings together the sync status, handed in by the caller, and the waiting work, read live from
 * the local database, and offers the actions on them. A press goes through `runSyncAction`, which
 * is given the user and the counts, and marks the panel busy through a callback. While an action
 * runs or a check is on, the buttons for both are disabled, so two cannot be started at once from
 * here.
 */
import { useState } from 'react'
import type { SessionUser } from '../../auth/types'
import { PENDING_SALES } from '../../storage/database/schema'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { Sheet } from '../../ui/layers/Sheet'
import { List, ListRow } from '../../ui/lists/List'
import { confirmIntegrityCheck, runSyncAction, SYNC_ACTIONS, type SyncActionName } from './syncActions'
import { formatSyncClockTime } from './syncTime'
import type { SyncStatus } from './useSyncStatus'
import { WaitingChange } from './WaitingChange'
import { listWaitingWork, NO_WORK } from './waitingWork'

/**
 * Limits what is read for the list; the figures at the top do not come from its length.
 */
const MOST_ROWS = 40

interface SyncPanelProps {
  user: SessionUser
  status: SyncStatus
  onCheckIntegrity: () => void
  onClose: () => void
}

/** What waits to be sent, what was refused and why, and what a person can do about it. */
export function SyncPanel({ user, status, onCheckIntegrity, onClose }: SyncPanelProps) {
  const { link, pending, lastDataAt, firstDownloadAt, isChecking } = status
  // The name of the running action, so that only its own button changes its label while the others
  // are just disabled.
  const [busy, setBusy] = useState<SyncActionName | null>(null)
  // Until the first reading is there, `NO_WORK` stands in, so the sheet opens with zero failures
  // and without the retry and clear buttons.
  const { data = NO_WORK, forms } = useLive(['outbox', PENDING_SALES], () => listWaitingWork(MOST_ROWS))
  // `failed` comes from this reading and `pending` from the status, so for a moment the two may be
  // of different age.
  const { changes, others, failed } = data

  // The action is marked as busy by the callback, not by the click, so `runSyncAction` decides
  // when that begins. `finally` takes the mark away however the action ends, or the panel would
  // stay locked after a failure.
  const button = (name: SyncActionName, variant: 'primary' | 'quiet' | 'danger') => {
    const { label, busyLabel } = SYNC_ACTIONS[name]
    // Three refused changes add " (3)" to the retry label; the other actions get no number.
    const count = name === 'retry' ? ` (${failed})` : ''
    return (
      <Button
        variant={variant}
        className={name === 'changes' ? 'col-span-2' : undefined}
        busy={busy === name}
        disabled={busy !== null || isChecking}
        onClick={() =>
          runSyncAction(name, user, { pending, failed }, () => setBusy(name)).finally(() => setBusy(null))
        }
      >
        {busy === name ? busyLabel : label + count}
      </Button>
    )
  }

  // With failures, retry is the primary button and fetching changes turns quiet, so one button
  // stands out in either case. In the list, outbox entries have their id as key and other work its
  // title, so those titles must differ from each other.
  return (
    <Sheet title="Outbox &amp; Sync" busy={busy !== null} onClose={onClose}>
      <div className="grid gap-5">
        {link === 'stuck' && (
          <Message isFault>
            The latest changes from the server cannot be stored on this device, so prices, stock and the bills
            of other tills may be old here. What you do here is still sent. It is tried again by itself. If
            this stays, tap “{SYNC_ACTIONS.initial.label}”.
          </Message>
        )}
        <dl className="grid grid-cols-2 gap-x-4 gap-y-2">
          <Figure name="Pending">{pending}</Figure>
          <Figure name="Failed" isBad={failed > 0}>
            {failed}
          </Figure>
          <Time name="Last data sync">{formatSyncClockTime(lastDataAt) ?? 'Not yet synced'}</Time>
          <Time name="Initial sync">{formatSyncClockTime(firstDownloadAt) ?? 'Not yet completed'}</Time>
        </dl>

        <div className="grid grid-cols-2 gap-2">
          {failed > 0 && button('retry', 'primary')}
          {failed > 0 && button('clear', 'danger')}
          {button('changes', failed > 0 ? 'quiet' : 'primary')}
          <Button
            variant="quiet"
            disabled={busy !== null || isChecking}
            onClick={async () => {
              // The check starts after a yes only. `busy` is not set for it: the label and the
              // locking follow `isChecking` from the status.
              if (await confirmIntegrityCheck(status)) onCheckIntegrity()
            }}
          >
            {isChecking ? 'Checking…' : 'Integrity Check'}
          </Button>
          {button('initial', 'quiet')}
        </div>

        <List
          {...forms}
          items={[...others, ...changes]}
          empty={{ title: 'Outbox is empty' }}
          getKey={work => ('entry' in work ? work.entry.id : work.title)}
          renderItem={work => ('entry' in work ? <WaitingChange {...work} /> : <ListRow {...work} />)}
        />
      </div>
    </Sheet>
  )
}

function Figure({ name, isBad, children }: { name: string; isBad?: boolean; children: number }) {
  return (
    <div>
      <dt className="text-sm text-muted">{name}</dt>
      <dd className={`text-xl font-semibold tabular-nums ${isBad ? 'text-bad' : ''}`}>{children}</dd>
    </div>
  )
}

/**
 * Takes words, not a time: the caller puts a sentence such as "Not yet synced" where there is no
 * time to format.
 */
function Time({ name, children }: { name: string; children: string }) {
  return (
    <div className="col-span-2 flex flex-wrap justify-between gap-x-4">
      <dt className="text-muted">{name}</dt>
      <dd className="tabular-nums">{children}</dd>
    </div>
  )
}
