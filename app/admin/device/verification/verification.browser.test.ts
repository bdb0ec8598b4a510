/*
 * Puts one row straight into the pending sales and expects it among the pending changes, which
 * shows that the count covers more than the outbox's own entries.
 */
import { expect, test } from 'vitest'
import { openShop } from '../../../data/sales/testing'
import { fill } from '../../../storage/commits/testing'
import { PENDING_SALES } from '../../../storage/database/schema'
import { verifyOfflineDB } from './verification'

test('a paid bill that waits for its products is a pending change', async () => {
  await openShop()
  await fill({ tables: [{ pk: `${PENDING_SALES}:local:a`, table: PENDING_SALES }] })
  expect((await verifyOfflineDB()).stats.outboxPending).toBe(1)
})
