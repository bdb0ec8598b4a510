/*
 * Runs the reminder in a real browser against a real failed outbox entry: it is declined, stays
 * silent for the rest of that day and returns the next morning. The clock is moved by hand, and a
 * `visibilitychange` event makes the mounted section check again.
 */
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { saveRecords } from '../../data/records/saveRecords'
import { openShop } from '../../data/sales/testing'
import { getOutboxCounts, listOutbox, updateOutboxStatus } from '../../storage/outbox/outbox'
import { BackupSection } from './BackupSection'

test('a failed change brings the offer of a backup once a day, also after a "no"', async () => {
  // Only `Date` is faked, so real timers still drive the dialog and the waiting. Ten o'clock is
  // past the reminder's hour.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-05T10:00') })
  await openShop()
  await saveRecords(records => records.create('suppliers', { supplier_name: 'Siri' }))
  // The reminder counts entries with the status `error`, so the new supplier's entry is given it.
  await updateOutboxStatus(
    (await listOutbox()).map(({ id }) => id),
    'error',
  )
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => {
    root.unmount()
    vi.useRealTimers()
  })

  root.render(<BackupSection />)
  await expect.element(page.getByText('Outbox has 1 failed item(s).')).toBeVisible()
  await page.getByRole('button', { name: 'Not today' }).click()
  await expect.element(page.getByText(/detected \(1\)\. Backup was skipped\./)).toBeVisible()

  document.dispatchEvent(new Event('visibilitychange'))
  // Waits for a count of its own, which gives the check just started time to read the outbox
  // before the dialog's absence is tested.
  await getOutboxCounts()
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
  // Nine o'clock sharp already counts as due, and the date differs from the remembered one.
  vi.setSystemTime(new Date('2026-03-06T09:00'))
  document.dispatchEvent(new Event('visibilitychange'))
  await page.getByRole('button', { name: 'Not today' }).click()
})
