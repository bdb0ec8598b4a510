/*
 * Watches the outbox for failed changes and asks once a day whether to create a backup. A check
 * runs on mount, at the next reminder hour and whenever the page becomes visible; each one sets
 * the timer for its successor. The day of the last answer is kept in local storage, so a reload
 * does not ask again.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { readSetting } from '../../foundation/settingsStore'
import { lsUnderscore } from '../../foundation/slot'
import { getOutboxCounts } from '../../storage/outbox/outbox'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { msUntilNextReminderCheck, reminderDateKey, shouldShowOutboxBackupReminder } from './reminder'

const SHOWN_KEY = lsUnderscore('outbox_backup_reminder_last_shown_date')

/** Once a day, while changes have failed, offers a backup. Gives the note that says what came of it. */
export function useBackupReminder(createBackup: () => void): string {
  const [note, setNote] = useState('')
  // The effect runs once per mount, yet calls the `createBackup` of the latest render.
  const create = useEffectEvent(createBackup)

  useEffect(() => {
    const closed = new AbortController()
    let timer: ReturnType<typeof setTimeout> | undefined
    let isAsking = false

    async function checkOutboxBackupReminder(): Promise<void> {
      const { error: failed } = await getOutboxCounts()
      const isDue = shouldShowOutboxBackupReminder(failed, new Date(), readSetting(SHOWN_KEY))
      // Tested after the count has arrived, because two checks can wait for it together. Nothing
      // is awaited between this test and setting `isAsking`, so only one of them opens the dialog.
      if (!isDue || isAsking || closed.signal.aborted) return
      isAsking = true
      const isWanted = await ask(failed)
      isAsking = false
      // Either answer uses up the day. The date is taken now, so a dialog answered after midnight
      // counts for the new day.
      rememberToday()
      const outcome = isWanted ? 'Backup file download started.' : 'Backup was skipped.'
      setNote(`Daily reminder: outbox failed items detected (${failed}). ${outcome}`)
      if (isWanted) create()
    }
    function check(): void {
      clearTimeout(timer)
      // Set before the outbox is read, so a failed read costs one check and not the ones after it.
      timer = setTimeout(check, msUntilNextReminderCheck(new Date()))
      checkOutboxBackupReminder().catch(() => {})
    }

    check()
    document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && check(), {
      signal: closed.signal,
    })
    return () => {
      // Removes the listener and also stops a check that is still waiting for its count.
      closed.abort()
      clearTimeout(timer)
    }
  }, [])
  return note
}

const ask = (failed: number) =>
  confirmDialog({
    title: `Outbox has ${failed} failed item(s).`,
    text: (
      <div className="grid gap-2">
        <p>Create external backup now?</p>
        <p className="text-sm text-muted">
          This reminder appears daily after 9:00 AM until failed outbox is cleared.
        </p>
      </div>
    ),
    confirm: 'Create backup file',
    cancel: 'Not today',
  })

function rememberToday(): void {
  try {
    localStorage.setItem(SHOWN_KEY, reminderDateKey(new Date()))
  } catch {
    // It is shown once more, then.
  }
}
