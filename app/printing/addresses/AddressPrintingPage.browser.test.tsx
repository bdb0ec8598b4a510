/*
 * Shows the address page to a cashier whose one permission is to view customers, and checks that
 * picking a customer brings a refusal and no dialog. His permission and the customer are filled
 * into the local tables before he signs in and the page is drawn.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { fakeServer, shop, signIn } from '../../auth/testing'
import { emitAppEvent } from '../../foundation/events'
import { fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { Toasts } from '../../ui/layers/Toasts'
import { show } from '../../ui/testing'
import { AddressPrintingPage } from './AddressPrintingPage'

test('whoever may not edit customers hears it before he types an address', async () => {
  await withoutOfflineDB()
  fakeServer()
  const view = { module: 'customers', action: 'view', is_granted: true }
  await fill({
    tables: [
      row('business_users', 1, { user_id: 7, role: 'cashier', is_active: true }),
      row('user_permissions', 2, { business_user_id: 1, ...view }),
      row('customers', 3, { customer_name: 'Nimal' }),
    ],
  })
  const user = { ...shop, id: 7, username: 'kasun', email: '', role: 'cashier', is_owner: false }
  signIn(user)
  emitAppEvent('userBranchChanged')
  show(
    <>
      <AddressPrintingPage user={user} />
      <Toasts />
    </>,
  )
  // The last check wants no dialog at all, so the one that is open at the start has to be closed
  // first.
  await page.getByRole('dialog').getByRole('button', { name: /close/i }).first().click()
  await page.getByRole('tab', { name: /Customers/ }).click()
  await page.getByRole('button', { name: /^Nimal/ }).click()
  await expect.element(page.getByText("You don't have permission to edit customers.")).toBeVisible()
  // This looks once and does not wait, so it has to come after the awaited message.
  expect(page.getByRole('dialog').elements()).toEqual([])
})
