/*
 * Lets the user save this device's database to a file and restore it from one. Both actions go
 * through run, which allows one at a time and writes progress, result and fault to a store outside
 * the component. The section only draws that store, so it can be unmounted and come back in the
 * middle of the work. A stop goes the other way: end aborts the shared controller, and the work
 * itself must notice its signal and reject before run can finish.
 */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { requireRightToLoseWork } from '../../auth/requireRightToLoseWork'
import { keepWindowDuring } from '../../foundation/askBeforeUnload'
import { pickFiles } from '../../foundation/pickFiles'
import { replaceLocalData } from '../../sync/service/replaceLocalData'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { askToRestore } from './askToRestore'
import { type BackupSteps, readOfflineBackup } from './backupFile'
import { downloadOfflineBackup } from './createBackup'
import { changesLostBy, restoreOfflineBackup } from './offlineBackup'
import { useBackupReminder } from './useBackupReminder'

/** Long enough to read that it has worked. */
const RELOAD_AFTER_MS = 900

type Action = 'Backup' | 'Restore'
interface Said {
  text: string
  isFault?: boolean
}

interface State {
  running: Action | null
  share: number
  /** What was written is being taken back, which may take a while. */
  isEnding: boolean
  /**
   * Kept for each action, so the outcome of a backup still stands while a restore runs.
   */
  said: Partial<Record<Action, Said>>
}

/** The work goes on while another page is open, and can still be ended by whoever comes back. */
const state = createStore<State>(() => ({ running: null, share: 0, isEnding: false, said: {} }))
/**
 * Replaced for each run, because a controller that was aborted once stays aborted.
 */
let ending = new AbortController()

/**
 * A second press while something runs is dropped. Nothing is awaited between this check and
 * setting `running`, so two presses cannot both get through. Faults become messages here, and the
 * promise does not reject because of `work`.
 */
async function run(action: Action, work: (steps: Required<BackupSteps>) => Promise<string>): Promise<void> {
  if (state.getState().running) return
  const say = (words?: Said) => state.setState(({ said }) => ({ said: { ...said, [action]: words } }))
  ending = new AbortController()
  const { signal } = ending
  state.setState({ running: action, share: 0, isEnding: false })
  // Clears what this action said last time, but not the words of the other.
  say()
  try {
    say({ text: await work({ signal, onProgress: share => state.setState({ share }) }) })
  } catch (error) {
    const reason = (error instanceof Error && error.message) || 'Unknown error'
    // The signal is asked, not the error, so whatever the work throws after a stop counts as
    // stopped and not as a fault.
    say(
      signal.aborted
        ? { text: `${action} stopped. Nothing was changed.` }
        : { text: `${action} failed: ${reason}`, isFault: true },
    )
  }
  state.setState({ running: null })
}

/**
 * `running` stays set, as the work may still be undoing its writes; run clears it when that is
 * over.
 */
function end(): void {
  state.setState({ isEnding: true })
  ending.abort()
}

const startBackup = () =>
  run('Backup', async steps => {
    const { counts, pending, failed } = await downloadOfflineBackup(steps)
    return `Backup created. Outbox included: ${counts.outbox} row(s) (${pending} pending, ${failed} failed).`
  })

/** Reading the file takes about this share of the time. */
const READING = 0.1

/** The file is read before the question, which names what this very file would cost. Empty after a "no". */
async function restore(chosen: File, { signal, onProgress }: Required<BackupSteps>): Promise<string> {
  // Both steps share one bar: half of the reading shows as 0.05, half of the restoring as 0.1 +
  // 0.5 x 0.9 = 0.55.
  const file = await readOfflineBackup(chosen, { signal, onProgress: share => onProgress(share * READING) })
  const lost = await changesLostBy(file)
  // The right is asked for only where something would be lost, and before the question is put.
  if (lost.length > 0) await requireRightToLoseWork()
  if (!(await askToRestore(lost))) return ''
  const steps = { signal, onProgress: (share: number) => onProgress(READING + share * (1 - READING)) }
  // `lost` goes along because changes may be made while the question is open: the restore refuses
  // if it would lose one that was not named.
  const counts = await replaceLocalData(() => keepWindowDuring(restoreOfflineBackup(file, lost, steps)))
  // Not awaited, so the message below is returned and shown before the page goes.
  setTimeout(() => location.reload(), RELOAD_AFTER_MS)
  const total = Object.values(counts).reduce((sum, count) => sum + count, 0)
  return `Restore complete. Restored ${total} row(s), including ${counts.outbox ?? 0} outbox row(s). Reloading...`
}

async function pickAndRestore() {
  const [chosen] = await pickFiles({ accept: '.json,application/json' })
  // Where no file was picked, `chosen` is undefined and an earlier message stays.
  if (chosen) await run('Restore', steps => restore(chosen, steps))
}

/** The safety net for what the server does not have yet: this device's whole database as a file, and back. */
export function BackupSection() {
  const { running, share, isEnding, said } = useStore(state)
  const reminder = useBackupReminder(startBackup)
  // Rounded down, so 100 % is not shown before the work is whole: 0.999 gives 99 %.
  const percent = `${Math.floor(share * 100)} %`
  const stop = running && (
    <Button variant="ghost" busy={isEnding} onClick={end}>
      {isEnding ? 'Stopping…' : 'Stop'}
    </Button>
  )

  return (
    <div className="grid grid-cols-1 gap-3">
      <p className="text-sm text-muted">
        Save a local backup file of all offline data, including outbox pending/failed rows. Use restore if
        data is deleted or lost.
      </p>
      <div className="flex flex-wrap gap-2">
        <Button variant="primary" disabled={running !== null} onClick={startBackup}>
          {running === 'Backup' ? `Creating backup... ${percent}` : 'Create backup file'}
        </Button>
        {running === 'Backup' && stop}
        <Button variant="quiet" disabled={running !== null} onClick={pickAndRestore}>
          {running === 'Restore' ? `Restoring... ${percent}` : 'Restore from backup file'}
        </Button>
        {running === 'Restore' && stop}
      </div>
      {reminder && <p className="text-sm text-muted">{reminder}</p>}
      <Message isFault={said.Backup?.isFault}>{said.Backup?.text}</Message>
      <Message comesIntoSight isFault={said.Restore?.isFault}>
        {said.Restore?.text}
      </Message>
    </div>
  )
}
