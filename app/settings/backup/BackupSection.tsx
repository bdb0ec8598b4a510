import { useRef, useState } from 'react'
import { pickFiles } from '../../foundation/pickFiles'
import { replaceLocalData } from '../../sync/service/replaceLocalData'
import { Button } from '../../ui/controls/Button'
import { Message } from '../../ui/form/Message'
import { askToRestore } from './askToRestore'
import { readOfflineBackup } from './backupFile'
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

async function backUp(options: Parameters<typeof downloadOfflineBackup>[0]): Promise<string> {
  const { counts, pending, failed } = await downloadOfflineBackup(options)
  return `Backup created. Outbox included: ${counts.outbox} row(s) (${pending} pending, ${failed} failed).`
}

/** The file is read before the question, which names what this very file would cost. Empty after a "no". */
async function restore(chosen: File): Promise<string> {
  const file = await readOfflineBackup(chosen)
  const lost = await changesLostBy(file)
  if (!(await askToRestore(lost))) return ''
  const counts = await replaceLocalData(() => restoreOfflineBackup(file, lost))
  setTimeout(() => location.reload(), RELOAD_AFTER_MS)
  const total = Object.values(counts).reduce((sum, count) => sum + count, 0)
  return `Restore complete. Restored ${total} row(s), including ${counts.outbox ?? 0} outbox row(s). Reloading...`
}

/** The safety net for what the server does not have yet: this device's whole database as a file, and back. */
export function BackupSection() {
  const [running, setRunning] = useState<Action | null>(null)
  const [said, setSaid] = useState<Partial<Record<Action, Said>>>({})
  const isRunning = useRef(false)
  const [share, setShare] = useState(0)
  const ending = useRef<AbortController>(null)
  const reminder = useBackupReminder(startBackup)

  function startBackup() {
    const controller = new AbortController()
    const { signal } = controller
    ending.current = controller
    setShare(0)
    return run('Backup', () =>
      backUp({ signal, onProgress: setShare }).catch(error => {
        if (signal.aborted) return ''
        throw error
      }),
    )
  }

  async function run(action: Action, work: () => Promise<string>) {
    if (isRunning.current) return
    const say = (words?: Said) => setSaid(former => ({ ...former, [action]: words }))
    isRunning.current = true
    setRunning(action)
    say()
    try {
      say({ text: await work() })
    } catch (error) {
      say({
        text: `${action} failed: ${(error instanceof Error && error.message) || 'Unknown error'}`,
        isFault: true,
      })
    }
    isRunning.current = false
    setRunning(null)
  }

  async function pickAndRestore() {
    const [chosen] = await pickFiles({ accept: '.json,application/json' })
    if (chosen) await run('Restore', () => restore(chosen))
  }

  return (
    <div className="grid grid-cols-1 gap-3">
      <p className="text-sm text-muted">
        Save a local backup file of all offline data, including outbox pending/failed rows. Use restore if
        data is deleted or lost.
      </p>
      <div className="flex flex-wrap gap-2">
        <Button variant="primary" disabled={running !== null} onClick={startBackup}>
          {running === 'Backup' ? `Creating backup... ${Math.floor(share * 100)} %` : 'Create backup file'}
        </Button>
        {running === 'Backup' && (
          <Button variant="ghost" onClick={() => ending.current?.abort()}>
            Stop
          </Button>
        )}
        <Button variant="quiet" disabled={running !== null} onClick={pickAndRestore}>
          {running === 'Restore' ? 'Restoring...' : 'Restore from backup file'}
        </Button>
      </div>
      {reminder && <p className="text-sm text-muted">{reminder}</p>}
      <Message isFault={said.Backup?.isFault}>{said.Backup?.text}</Message>
      <Message isFault={said.Restore?.isFault}>{said.Restore?.text}</Message>
    </div>
  )
}
