/*
 * Runs the maintenance actions against real browser storage and answers their dialogs as a person
 * would. An action that waits for an answer is started without await, its dialog is clicked, and
 * its promise is awaited last; awaiting it at once would hang. The refusals matter doubly here, as
 * an action that went through would reload or empty the test page.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { markSaleInProgress } from '../../foundation/saleInProgress'
import { updateOutboxStatus } from '../../storage/outbox/outbox'
import { addOutboxChange } from '../../storage/outbox/testing'
import { getAll } from '../../storage/reads/queries'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { useUnsentWork } from '../useUnsentWork'
import { clearAllBrowserData, clearCachedFiles, clearOfflineData, signOut } from './maintenance'

beforeEach(withoutOfflineDB)

test.each([
  [
    'Clear Offline Data',
    clearOfflineData,
    'Clear',
    /Error clearing offline data: Pending changes must finish syncing/,
  ],
  [
    'Clear ALL Browser Data',
    clearAllBrowserData,
    'Delete everything',
    /Error: Pending changes must finish syncing/,
  ],
] as const)('%s refuses while a change is unsent, and says why', async (_name, clear, confirm, refusal) => {
  // One pending change is enough for both ways of clearing to refuse.
  await addOutboxChange({ entity: 'customer', action: 'create', data: {} })
  const done = clear()
  await page.getByRole('button', { name: confirm }).click()
  // The dialog is found by its accessible name, so this checks the reason as well as the refusal.
  await expect.element(page.getByRole('alertdialog', { name: refusal })).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).click()
  await done
  // The refusal must come before anything is deleted: the change is still in the outbox.
  expect(await getAll('outbox')).toHaveLength(1)
})

test.each([
  ['Clear', clearOfflineData],
  ['Delete everything', clearAllBrowserData],
])('"%s" needs a network, and waits for the end of a sale', async (confirm, clear) => {
  const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  onTestFinished(() => void vi.restoreAllMocks())
  localStorage.setItem('kept', 'yes')
  // The first round is offline and meets the network notice. At its end the network returns and a
  // sale is marked, so the second round gets past the first check and meets the sale.
  for (const reason of ['Connect to the internet first.', 'Finish the current sale']) {
    const done = clear()
    await page.getByRole('button', { name: confirm }).click()
    await page.getByRole('alertdialog', { name: reason }).getByRole('button', { name: 'OK' }).click()
    await done
    isOnline.mockReturnValue(true)
    // markSaleInProgress returns its own undoing, which is kept for the end of the test so that
    // the mark lasts through the next round.
    onTestFinished(markSaleInProgress())
  }
  // A value in localStorage shows that neither round got as far as deleting.
  expect(localStorage.getItem('kept')).toBe('yes')
})

test('a device that came by plain http is told that it has no cached files', async () => {
  vi.stubGlobal('caches', undefined)
  onTestFinished(() => void vi.unstubAllGlobals())
  // Can be awaited before the click, because this notice is not waited for by the action.
  await clearCachedFiles()
  await expect.element(page.getByRole('alertdialog', { name: 'Nothing to clear.' })).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).click()
})

test('whoever signs out is told of unsent work and that nobody can come back offline, and may stay', async () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  onTestFinished(() => void vi.restoreAllMocks())
  await addOutboxChange({ entity: 'customer', action: 'create', data: {} })
  const done = signOut()
  // One pattern covers both sentences and their order: unsent work first, then the offline
  // warning.
  await expect.element(page.getByText(/have not reached the server yet.*Nobody can sign in/)).toBeVisible()
  await page.getByRole('button', { name: 'Cancel' }).click()
  // Cancel ends signOut before signOutAndLeave, so the page is not reloaded.
  await done
})

test('work counts as unsent until the server has it', async () => {
  function Flag() {
    return <output>{String(useUnsentWork())}</output>
  }
  const id = await addOutboxChange({ entity: 'customer', action: 'create', data: {} })
  show(<Flag />)
  await expect.element(page.getByText('true')).toBeVisible()
  // The first change is settled and the second is left at 'syncing', so a 'true' now has to come
  // from a change that is on its way but not confirmed.
  await updateOutboxStatus([id], 'applied')
  await addOutboxChange({ entity: 'customer', action: 'create', data: {} }).then(other =>
    updateOutboxStatus([other], 'syncing'),
  )
  await expect.element(page.getByText('true')).toBeVisible()
})
