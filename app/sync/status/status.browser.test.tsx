/*
 * Renders the real components in a browser over records and outbox entries that each test puts
 * into the local storage, and then checks what a person reads there. The first test walks through
 * refusal, clearing and the long press; the second covers work that belongs to another branch or
 * shop; the third covers the notice about bills still to come. The steps within a test build on
 * each other, so their order has to stay.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { fill, row } from '../../storage/commits/testing'
import { setScopeSource } from '../../storage/database/scope'
import { setComingSource } from '../../storage/live/useRecordsComing'
import { listOutbox, updateOutboxStatus } from '../../storage/outbox/outbox'
import { addOutboxChange } from '../../storage/outbox/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { areRecordsComing } from '../service/arrival'
import { endProgress, showProgress } from '../stream/progress'
import { EarlierRecordsNotice } from './EarlierRecordsNotice'
import { SyncStatusControl } from './SyncStatusControl'

const user = {
  id: 1,
  username: 'nimal',
  email: 'nimal@example.lk',
  business_id: 1,
  branch_id: 2,
  role: 'owner',
  is_owner: true,
}

test('what was refused is counted, explained and cleared only after a yes; a long press asks for a check', async () => {
  await withoutOfflineDB()
  // Customer 1 is stored but customer 2 is not. The changes below carry no name, so "Perera" in
  // the title can come only from this record.
  await fill({ tables: [row('customers', 1, { customer_name: 'Perera' })] })
  const data = { business_id: 1, branch_id: 2, created_by: 1 }
  const change = (entity_id: number) => ({ entity: 'customer', action: 'update' as const, entity_id, data })
  for (const id of [1, 2]) await addOutboxChange(change(id))
  const sale = { ...data, sale_number: 'K7', total_amount: 3008 }
  await addOutboxChange({ entity: 'sales', action: 'create', local_id: 's', data: sale })
  // One of the three changes is refused, which leaves two pending and one failed. The first in the
  // list has to be the change to customer 1, as the title expected below says.
  const [refused] = await listOutbox('pending')
  await updateOutboxStatus([refused?.id ?? 0], 'error', { error: 'Phone is taken' })
  show(<SyncStatusControl user={user} />)

  const chip = page.getByRole('button', { name: /Outbox: 2 pending, 1 failed/ })
  await chip.click()
  const panel = page.getByRole('dialog', { name: 'Outbox & Sync' })
  await expect.element(panel.getByText(/^Changed customer: Perera.*Phone is taken/).first()).toBeVisible()
  await expect.element(panel.getByText(/^Bill K7Rs\. 3,008Saved on this device/).first()).toBeVisible()
  // The ids belong to the details, which stay folded until somebody opens them.
  await expect.element(panel.getByText(/NO SERVER ID/)).not.toBeVisible()
  // Cancel comes first, while there is still something to clear: the refused entry must survive
  // it, and go with the Yes that follows.
  for (const [answer, left] of [
    ['Cancel', 1],
    ['Yes', 0],
  ] as const) {
    await panel.getByRole('button', { name: 'Clear Failed' }).click()
    await expect.element(page.getByText('They will not be sent to the server.')).toBeVisible()
    await page.getByRole('button', { name: answer }).click()
    // The clearing goes on after the dialog has closed, so the count is asked until it fits.
    await expect.poll(async () => (await listOutbox('error')).length).toBe(left)
  }
  // Clearing took the refused entry and left both waiting ones alone.
  expect(await listOutbox('pending')).toHaveLength(2)
  await panel.getByRole('button', { name: 'Close' }).click()

  // Held for 800 ms, which is longer than the 650 ms of the control, so this counts as a hold.
  await page.getByRole('button', { name: /Outbox: 2 pending, 0 failed/ }).click({ delay: 800 })
  await expect.element(page.getByText('Run Integrity Check now?')).toBeVisible()
  // The click that ends a hold must not count as a tap as well, or the outbox would open behind
  // the question.
  await expect.element(panel).not.toBeInTheDocument()
})

test('what has to wait for another branch or shop is counted, and named with its place only', async () => {
  await withoutOfflineDB()
  // The person at hand is user 1 in branch 2 of business 1; what follows is placed around that.
  setScopeSource(() => ({ business_id: 1, branch_id: 2, user_id: 1 }))
  // A bill of the same business but of branch 3. It counts as the person's own work, so it may be
  // shown by its number, with the branch beside it.
  const saleData = {
    _scope: { id: 1, business_id: 1, branch_id: 3 },
    sale_number: 'K9',
    items: [{ line_total: 250 }],
  }
  await fill({
    tables: [
      row('branches', 3, { branch_name: 'Galle' }),
      row('businesses', 8, { business_name: 'Lanka Tea' }),
      { pk: 'pending_sale_commits:local:k9', table: 'pending_sale_commits', saleData, savedAt: '' },
    ],
  })
  const data = { business_id: 8, customer_name: 'Perera' }
  // Made by user 5 for business 8, so neither the person nor the shop fits the one signed in.
  await addOutboxChange({ entity: 'customer', action: 'create', local_id: 'c', made_by: 5, data })
  show(<SyncStatusControl user={user} />)

  // The outbox holds one entry; the second of the two pending is the bill that is in no queue yet.
  await page.getByRole('button', { name: /Outbox: 2 pending, 0 failed/ }).click()
  const panel = page.getByRole('dialog', { name: 'Outbox & Sync' })
  await expect.element(panel.getByText('Bill K9 · Galle')).toBeVisible()
  await expect.element(panel.getByText('1 change of Lanka Tea')).toBeVisible()
  // The name of a customer of another shop must not show; the shop and the number of changes are
  // all that is told.
  await expect.element(panel.getByText(/Perera/)).not.toBeInTheDocument()
})

test('figures that were whole say that bills are missing as soon as a long catch-up begins, and no longer than it lasts', async () => {
  setComingSource(areRecordsComing)
  show(<EarlierRecordsNotice of="bills">The balance counts them already.</EarlierRecordsNotice>)
  const notice = page.getByText(/Earlier bills are still on their way.*the figures lack them/)
  await expect.element(notice).not.toBeInTheDocument()
  // A catch-up with 3,000 rows to come and none here yet: the notice has to appear at its start,
  // not after the first rows.
  showProgress('catchup', 0, 3_000)
  await expect.element(notice).toBeVisible()
  endProgress()
  await expect.element(notice).not.toBeInTheDocument()
})
