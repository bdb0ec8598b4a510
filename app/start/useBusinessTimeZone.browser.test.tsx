/*
 * Runs the hook in a real browser against the local database. A stored business gives the first
 * zone, and a row applied as if the server had sent it gives the second, without the screen being
 * mounted anew.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { getCachedBusinessTimeZone } from '../../common/time/time'
import { toRow } from '../auth/businessRecords'
import { bulkUpsert } from '../storage/database/bulk'
import { withoutOfflineDB } from '../storage/testing'
import { applyServerRows } from '../sync/apply/applyServerRows'
import { show } from '../ui/testing'
import { useBusinessTimeZone } from './useBusinessTimeZone'

test("the first screen has the stored business's time zone, and follows a change made elsewhere", async () => {
  await withoutOfflineDB()
  await bulkUpsert('tables', [toRow('businesses', { id: 1, timezone: 'America/New_York' })])
  // Keeps each distinct zone in the order it was drawn, so that a wrong zone shown even for one
  // draw would make the last comparison fail.
  const shown = new Set<string>()
  function Screen() {
    if (!useBusinessTimeZone({ business_id: 1 })) return null
    shown.add(getCachedBusinessTimeZone())
    return <output>{getCachedBusinessTimeZone()}</output>
  }
  show(<Screen />)
  await expect.element(page.getByText('America/New_York')).toBeVisible()

  const data = { id: 1, timezone: 'Asia/Dubai' }
  await applyServerRows([{ entity: 'businesses', entity_id: 1, action: 'update', data }], { road: 'server' })
  await expect.element(page.getByText('Asia/Dubai')).toBeVisible()
  expect([...shown]).toEqual(['America/New_York', 'Asia/Dubai'])
})
