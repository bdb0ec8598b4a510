/**
 * Decides from the device's local clock whether the daily reminder is due and how long to wait for
 * the next check; it keeps no state, so the caller passes in the time and the last shown date.
 */
const OUTBOX_BACKUP_REMINDER_HOUR = 9

/** The device's own day: the reminder is for whoever sits at it. */
export const reminderDateKey = (time: Date) =>
  [time.getFullYear(), time.getMonth() + 1, time.getDate()]
    .map(part => String(part).padStart(2, '0'))
    .join('-')

export function shouldShowOutboxBackupReminder(
  failedOutbox: number,
  now: Date,
  lastShownDate: string | null,
): boolean {
  return (
    failedOutbox > 0 &&
    now.getHours() >= OUTBOX_BACKUP_REMINDER_HOUR &&
    lastShownDate !== reminderDateKey(now)
  )
}

export function msUntilNextReminderCheck(now: Date): number {
  const next = new Date(now)
  next.setHours(OUTBOX_BACKUP_REMINDER_HOUR, 0, 0, 0)
  // At 08:00 the wait is one hour; at exactly 09:00 it runs to tomorrow, or the check would repeat
  // at once.
  if (next <= now) next.setDate(next.getDate() + 1)
  return Math.max(1_000, next.getTime() - now.getTime())
}
