/*
 * Checks in a real browser that the cost of removed goods is shown to an owner and kept from a
 * cashier.
 */
import '../../ui/ui.css'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { person, signIn } from '../../auth/testing'
import { productRow } from '../../data/products/testing'
import { emitAppEvent } from '../../foundation/events'
import { fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { RemovedStockView } from './RemovedStockView'

test.each([
  ['owner', true],
  ['cashier', false],
])('%s sees what the removed goods have cost: %s', async (role, seesCost) => {
  await withoutOfflineDB()
  signIn({ role })
  emitAppEvent('userBranchChanged')
  // Two pieces at 777 each are worth 1,554, so the check at the end looks for both the single cost
  // and the total.
  const removal = { movement_type: 'out', quantity: 2, cost: 777, stock_remove_category: 'Damaged' }
  await fill({
    products: [productRow(1, { average_cost: 777 })],
    stock_movements: [row('stock_movement', 1, { product_id: 1, ...removal })],
  })
  show(<RemovedStockView user={person()} />)
  await page.getByRole('button', { name: /^Damaged 1 records · 2 qty/ }).click()
  await page.getByRole('button', { name: /^Product 1/ }).click()
  // Waits until the details of the row are drawn. Without this the cashier's case could pass
  // simply because nothing had appeared yet.
  await expect.element(page.getByText('Remove category')).toBeVisible()
  await expect.poll(() => /777|1,554/.test(document.body.textContent)).toBe(seesCost)
})
