/*
 * Holds what a person can start from the sync panels: each action with its texts, its question and
 * its work. `runSyncAction` leads all of them the same way, from the question through the run to a
 * toast. An action reports success by the text it returns and failure by throwing. The integrity
 * check goes its own way: asking and running are two functions, so that the caller can open its
 * panel in between.
 */
import type { SessionUser } from '../../auth/types'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { showToast } from '../../foundation/events'
import { isServerAlive } from '../../foundation/isServerAlive'
import { listOutbox, readOwnership, resetOutboxForRetry } from '../../storage/outbox/outbox'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { runIntegrityCheck } from '../integrity/integrityCheck'
import { pullClient } from '../pull/pullClient'
import { cancelChanges } from '../push/trueRecords'
import { syncService } from '../service/syncService'
import { syncV3Client } from '../stream/client'
import type { SyncFacts } from './useSyncStatus'

type Counts = Pick<SyncFacts, 'pending' | 'failed'>

/**
 * `question` gets the counts so it can name how many entries are meant. `text` and `danger` may be
 * missing.
 */
export interface SyncAction {
  label: string
  busyLabel: string
  question: (counts: Counts) => string
  text?: string
  danger?: true
  /** Gives what to say at the end. */
  run: (user: SessionUser) => Promise<string>
  /** Stands before the reason when it fails. */
  failure: string
}

const UNREACHABLE = 'The server cannot be reached.'

/**
 * Refused entries that pass the ownership test. Retry and clear both start from this list, so
 * neither touches the entries of other people on a shared device.
 */
const listFailed = async () =>
  (await listOutbox('error')).filter(await readOwnership()).map(entry => entry.id)

export const SYNC_ACTIONS = {
  initial: {
    label: 'Run Initial Sync',
    busyLabel: 'Starting…',
    question: () => 'Run full Initial Sync?',
    text: 'This re-downloads business data from the server.',
    async run(user) {
      // The device would forget how far it is and have to load everything before a register of others can be closed.
      if (!(await isServerAlive())) throw new Error(UNREACHABLE)
      await syncService.forceResync(user)
      return 'Initial sync started'
    },
    failure: 'Initial sync failed',
  },
  changes: {
    label: 'Sync Changes',
    busyLabel: 'Syncing…',
    question: () => 'Run Sync Changes now?',
    text: 'Pushes outbox and pulls latest server changes.',
    async run() {
      // What was made here is pushed before the server is probed and the changes of others are
      // fetched. If the push throws, the rest is skipped and the failure is told.
      await syncService.pushOutboxNow()
      if (!(await isServerAlive())) throw new Error(UNREACHABLE)
      // Also tries at once what could not be stored. After that the changes of the others come by themselves.
      const hasStream =
        !pullClient.isPulling() &&
        (await syncV3Client.ensureRunning()) &&
        (await syncV3Client.ensureConnected())
      // The chain above stops at its first false: a device that is pulling does not start the
      // stream at all. Without a connected stream this one pull brings the changes.
      if (!hasStream) await pullClient.catchUp()
      return 'Sync changes started'
    },
    failure: 'Sync changes failed',
  },
  retry: {
    label: 'Retry Failed',
    busyLabel: 'Retrying…',
    // `failed` is the count shown when the person was asked. The entries are listed again after
    // the yes, so the number in the closing toast can differ.
    question: ({ failed }) => `Retry ${failed} failed outbox item(s) now?`,
    async run() {
      const ids = await listFailed()
      // With nothing to retry no push is started, and the toast says 0.
      if (ids.length > 0) {
        // Has to be finished before the push, which would otherwise run while the entries still
        // count as refused.
        await resetOutboxForRetry(ids)
        await syncService.pushOutboxNow()
      }
      return `Retried ${ids.length} failed item(s)`
    },
    failure: 'Retry failed',
  },
  clear: {
    label: 'Clear Failed',
    busyLabel: 'Clearing…',
    question: ({ failed }) => `Clear ${failed} failed outbox item(s)?`,
    text: 'They will not be sent to the server. This device goes back to what the server has; bills are kept.',
    danger: true,
    async run() {
      const ids = await listFailed()
      // Goes through `cancelChanges` and not a plain removal from the outbox, because the records
      // on the device have to go back to the server's state too.
      await cancelChanges(ids)
      return `Cleared ${ids.length} failed item(s)`
    },
    failure: 'Clear failed',
  },
} satisfies Record<string, SyncAction>

/**
 * `satisfies` checks the shape of the actions without widening their keys, so this is the union of
 * the real names and a misspelt one does not compile.
 */
export type SyncActionName = keyof typeof SYNC_ACTIONS

/** With what waits, because most of these actions touch it. */
function ask(title: string, text: string | undefined, { pending, failed }: Counts, danger?: boolean) {
  // With 2 pending and 1 failed it adds "Outbox now: 2 pending, 1 failed."; with an empty outbox
  // it adds nothing.
  const outbox = pending + failed > 0 ? `Outbox now: ${pending} pending, ${failed} failed.` : ''
  return confirmDialog({ title, text: [text, outbox].filter(Boolean).join(' '), confirm: 'Yes', danger })
}

export async function runSyncAction(
  name: SyncActionName,
  user: SessionUser,
  counts: Counts,
  onStart: () => void,
) {
  // The wider type lets the optional `text` and `danger` be read from an action that does not have
  // them.
  const action: SyncAction = SYNC_ACTIONS[name]
  // After a no nothing has happened: `onStart` is not called and no toast appears.
  if (!(await ask(action.question(counts), action.text, counts, action.danger))) return
  onStart()
  try {
    showToast(await action.run(user), { type: 'success' })
  } catch (error) {
    // A failed action ends here and is not thrown on to the caller. An unreachable server gives
    // "Initial sync failed: The server cannot be reached."
    const reason = errorMessage(error)
    showToast(`${action.failure}: ${reason}`, { type: 'error' })
  }
}

export const confirmIntegrityCheck = (counts: Counts) =>
  ask('Run Integrity Check now?', 'Compares local data with server and repairs mismatches.', counts)

/**
 * Why a check did not start. These are no failures, so they are shown as warnings.
 */
const REASONS = {
  busy: 'Integrity check is running already.',
  sync_changes_busy: 'Changes are still arriving. Please run the integrity check again in a moment.',
  no_user: 'Integrity check needs a signed-in user of a business.',
}

/** Runs while the person goes on with something else, and then says what came of it. */
export async function checkIntegrity(): Promise<void> {
  const { checked, reason, mismatched, repaired, errors } = await runIntegrityCheck()
  if (checked) {
    // A check can reach its end and still have met errors on the way; it then counts as done, but
    // with a warning.
    const type = errors.length > 0 ? 'warning' : 'success'
    showToast(`Integrity done · mismatch ${mismatched.length} · repaired ${repaired}`, { type })
  } else if (!reason || reason === 'error') {
    showToast(`Integrity failed: ${errors.at(-1)?.error}`, { type: 'error' })
  } else {
    showToast(REASONS[reason], { type: 'warning' })
  }
}
