/*
 * Lets a user look into the offline database of this device and refresh, update, verify, recover,
 * re-sync or clear it. An overview is loaded at the start and feeds the browsing view, where
 * opening a source fills `shown`; recovery takes the place of that view while it runs. Most of the
 * work goes through `run`, which marks it as running and gathers its failure into the one fault
 * message. The tasks that change local data read the overview again when they end, so the list and
 * its counts follow.
 */
import { useEffect, useState } from 'react'
import type { SessionUser } from '../../auth/types'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { Menu } from '../../ui/layers/Menu'
import { Notice } from '../../ui/lists/ListNotice'
import { usePage } from '../../ui/page/usePage'
import { BrowseView } from './browse/BrowseView'
import {
  describeStorage,
  loadOfflineDbOverview,
  type Overview,
  type Selection,
  summaryText,
} from './browse/contents'
import { copySummary, exportRows } from './browse/handOut'
import { useRows } from './browse/useRows'
import { askForResync, clearAfterQuestions, resync, updateFromServer } from './maintenance'
import { RecoverView } from './recover/RecoverView'
import { useRecovery } from './recover/useRecovery'
import { VerificationPanel } from './verification/VerificationPanel'
import { isOfflineReady, type OfflineDbVerification, verifyOfflineDB } from './verification/verification'

// Runs when the module loads and makes both checks callable from the browser's console.
Object.assign(window, { verifyOfflineDB, isOfflineReady })

/**
 * The works that have a flag of their own in `running`; recovery keeps its state in its own hook.
 */
type Work = 'loading' | 'updating' | 'resyncing' | 'verifying'

/**
 * Builds the three titles and picks the one for the selection's type, so a new type needs an entry
 * here.
 */
const titleOf = ({ type, name }: Selection) =>
  ({ nosid: 'No server ID (unsynced)', store: `Store: ${name}`, table: `Table: ${name}` })[type]

/** What this device's database holds, and the tools that put it right. */
export function OfflineDbViewer({ user }: { user: SessionUser }) {
  const [overview, setOverview] = useState<Overview | null>(null)
  // One flag per work, not a single name, because verifying may overlap with a refresh or an
  // update, and the end of one must not clear the mark of the other.
  const [running, setRunning] = useState<Partial<Record<Work, boolean>>>({})
  // Shared by the rows, the recovery and every `run`; a new run wipes what the one before it left.
  const [fault, setFault] = useState('')
  const [verification, setVerification] = useState<OfflineDbVerification | null>(null)
  const [isRecovering, setRecovering] = useState(false)
  const { shown, open } = useRows(user, setFault)

  const showFault = (error: unknown) => setFault(errorMessage(error))
  // A failure goes to `showFault` as the second argument of `then`, so this promise does not
  // reject. That is why it can stand alone in the effect below and inside `finally` without hiding
  // the error of the work before it.
  const reload = () => loadOfflineDbOverview().then(setOverview, showFault)
  const recovery = useRecovery(setFault, reload)
  // `void` keeps the promise from being returned, as React would take a returned value for a
  // cleanup function.
  useEffect(() => void reload(), [])

  // The rejection is caught before the flag is cleared, so the buttons come back after a failure
  // as well.
  async function run(name: Work, work: () => Promise<unknown>) {
    setRunning(all => ({ ...all, [name]: true }))
    setFault('')
    await work().catch(showFault)
    setRunning(all => ({ ...all, [name]: false }))
  }

  async function resyncIfWanted() {
    // If the question itself fails, the fault is shown and `showFault` returns nothing, which
    // counts as a no. After a yes the overview is read again whether the re-sync succeeds or
    // fails, and a failure still travels on to `run`.
    if (await askForResync().catch(showFault)) await run('resyncing', () => resync(user).finally(reload))
  }

  // Closes the open rows and the verification result first, so that leaving recovery leads back to
  // the plain list.
  function startRecovering() {
    void open(null)
    setVerification(null)
    setRecovering(true)
  }

  // Serves both ways back, from an open source and from recovery, so it resets the two alike; for
  // the one that was not open this changes nothing.
  function backToList() {
    void open(null)
    recovery.setProgress('')
    setRecovering(false)
  }

  // Recovery goes before an open source. With neither there is no title, and the page gets null
  // instead of a heading with a way back.
  const title = isRecovering ? 'Verify & recover' : shown && titleOf(shown.selection)
  const { openPage } = usePage(title ? { title, back: { label: 'Back to list', go: backToList } } : null)
  // Before the first overview the tools are locked, but a fault unlocks them, so Refresh can be
  // tried again after a failed load. Verifying is left out on purpose of this flag and only locks
  // its own button.
  const isBusy =
    (!overview && !fault) || running.loading || running.updating || running.resyncing || !!recovery.work

  return (
    <div className="grid grid-cols-1 gap-space">
      <div className="flex flex-wrap items-center gap-2">
        <p className="grow text-sm text-muted [overflow-wrap:anywhere]">
          {user.username || user.email || 'User'} • id {user.id}
          {overview?.storage && (
            <span title="All storage for this site (IndexedDB, Cache API, etc.)">
              {` • ${describeStorage(overview.storage)}`}
            </span>
          )}
        </p>
        <div className="flex flex-wrap gap-2">
          <Button variant="quiet" disabled={isBusy} onClick={() => run('loading', clearAfterQuestions)}>
            Clear
          </Button>
          <Button
            variant="quiet"
            title="Reload table list and row counts from this device"
            disabled={isBusy}
            onClick={() => run('loading', reload)}
          >
            Refresh
          </Button>
          <Button
            variant="quiet"
            title="Push pending changes, pull from server, and refresh local data"
            disabled={isBusy}
            onClick={() => run('updating', () => updateFromServer().finally(reload))}
          >
            {running.updating ? 'Updating…' : 'Update'}
          </Button>
          <Button
            variant="quiet"
            title="Verify offline database status"
            disabled={running.verifying || running.resyncing || isRecovering}
            onClick={() => run('verifying', () => verifyOfflineDB().then(setVerification))}
          >
            {running.verifying ? 'Verifying...' : 'Verify'}
          </Button>
          <Button
            variant="quiet"
            title="Find device rows missing on the server and push them up"
            disabled={isBusy}
            onClick={startRecovering}
          >
            Recover
          </Button>
          <Menu
            label="More"
            trigger={<Button variant="quiet">More</Button>}
            items={[
              {
                label: 'Export table as JSON',
                disabled: !shown?.rows?.length,
                // The check repeats the `disabled` condition in part because `shown` may be null
                // as far as the types know.
                onSelect: () => shown && exportRows(shown).catch(showFault),
              },
              { label: 'DB Updates', onSelect: () => openPage('dbUpdates') },
              {
                label: 'Copy summary to clipboard',
                disabled: !overview,
                onSelect: () => overview && copySummary(summaryText(overview, user)),
              },
              {
                label: running.resyncing ? 'Re-syncing…' : 'Full re-sync from server…',
                disabled: running.resyncing || !!recovery.work,
                onSelect: resyncIfWanted,
              },
            ]}
          />
        </div>
      </div>
      <Message>{running.resyncing && 'Re-syncing…'}</Message>
      <Message isFault>{fault}</Message>
      {verification && <VerificationPanel result={verification} />}
      {isRecovering && <RecoverView recovery={recovery} />}
      {!isRecovering && overview && <BrowseView sources={overview.sources} shown={shown} open={open} />}
      {!isRecovering && !overview && !fault && <Notice title="Loading offline database…" />}
    </div>
  )
}
