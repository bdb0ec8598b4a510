import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { fill, row } from '../../storage/commits/testing'
import { listOutbox, updateOutboxStatus } from '../../storage/outbox/outbox'
import { addOutboxChange } from '../../storage/outbox/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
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
  await fill({ tables: [row('customers', 1, { customer_name: 'Perera' })] })
  const data = { business_id: 1, branch_id: 2, created_by: 1 }
  const change = (entity_id: number) => ({ entity: 'customer', action: 'update' as const, entity_id, data })
  for (const id of [1, 2]) await addOutboxChange(change(id))
  const sale = { ...data, sale_number: 'K7', total_amount: 3008 }
  await addOutboxChange({ entity: 'sales', action: 'create', local_id: 's', data: sale })
  const [refused] = await listOutbox('pending')
  await updateOutboxStatus([refused?.id ?? 0], 'error', { error: 'Phone is taken' })
  show(<SyncStatusControl user={user} />)

  const chip = page.getByRole('button', { name: /Outbox: 2 pending, 1 failed/ })
  await chip.click()
  const panel = page.getByRole('dialog', { name: 'Outbox & Sync' })
  await expect.element(panel.getByText(/^Changed customer: Perera.*Phone is taken/).first()).toBeVisible()
  await expect.element(panel.getByText(/^Bill K7Rs\. 3,008Saved on this device/).first()).toBeVisible()
  await expect.element(panel.getByText(/NO SERVER ID/)).not.toBeVisible()
  for (const [answer, left] of [
    ['Cancel', 1],
    ['Yes', 0],
  ] as const) {
    await panel.getByRole('button', { name: 'Clear Failed' }).click()
    await expect.element(page.getByText('They will not be sent to the server.')).toBeVisible()
    await page.getByRole('button', { name: answer }).click()
    await expect.poll(async () => (await listOutbox('error')).length).toBe(left)
  }
  expect(await listOutbox('pending')).toHaveLength(2)
  await panel.getByRole('button', { name: 'Close' }).click()

  await page.getByRole('button', { name: /Outbox: 2 pending, 0 failed/ }).click({ delay: 800 })
  await expect.element(page.getByText('Run Integrity Check now?')).toBeVisible()
  await expect.element(panel).not.toBeInTheDocument()
})
