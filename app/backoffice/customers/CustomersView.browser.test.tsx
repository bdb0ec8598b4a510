/*
 * Tests the customers page in a browser against a faked server and a filled local store. One test
 * follows a pending cheque from the list into the account, turns it into cash, and checks both the
 * figures and what waits to be sent. The other signs in a cashier, who gets a refusal in place of
 * the list.
 */
import '../../ui/ui.css'
import { beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { fakeServer, shop, signIn } from '../../auth/testing'
import { emitAppEvent } from '../../foundation/events'
import { contents, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { CustomersView } from './CustomersView'

const button = (name: string | RegExp) => page.getByRole('button', { name })
const summary = () => page.getByRole('region', { name: 'Customer account summary' })

function open(role = 'owner') {
  signIn({ role })
  emitAppEvent('userBranchChanged')
  show(<CustomersView user={shop} />)
}

beforeEach(async () => {
  await withoutOfflineDB()
  fakeServer()
  const cheque = { payment_method: 'cheque', cheq_status: 'Pending', payment_date: '2026-03-04' }
  // Nimal owes 1600 - 100 = 1500. The pending cheque would make that 1500 - 2000 = -500. With him
  // and the 500 guests, 501 customers are listed; the inactive one is not.
  await fill({
    tables: [
      row('customers', 1, { customer_name: 'Nimal', opening_balance: 1600 }),
      row('customers', 2, { customer_name: 'Gone', opening_balance: 99, is_active: false }),
      ...Array.from({ length: 500 }, (_, n) => row('customers', n + 3, { customer_name: `Guest ${n}` })),
      row('customer_payments', 1, { customer_id: 1, amount: 2000, ...cheque }),
      row('transactions', 1, { customer_id: 1, amount: 100, type: 'Income', status: 'Completed' }),
    ],
  })
})

test('a cheque from the till that turns out to be cash counts at once, and only that is sent', async () => {
  open()
  await expect.element(page.getByText('501 of 501 customers')).toBeVisible()
  // Only a part of a long list may be drawn at a time.
  expect(button(/Guest/).elements().length).toBeLessThan(200)
  await button(/Nimal.*−Rs. 500/).click()
  await expect.element(summary()).toHaveTextContent('Rs. 1,500PendingRs. 2,000Advance if completedRs. 500')
  await expect.element(page.getByText('Showing 2 of 2')).toBeVisible()

  await button(/Cheque.*Pending/).click()
  await button('Edit payment').click()
  await page.getByRole('combobox', { name: 'Payment Method' }).click()
  await page.getByRole('option', { name: 'Cash' }).click()
  await button('Save Payment').click()
  // As cash, the 2000 count without waiting: the advance of 500 is now real and nothing is
  // pending.
  await expect.element(summary()).toHaveTextContent('AdvanceRs. 500PendingRs. 0')
  const { outbox } = await contents()
  expect(outbox).toMatchObject([{ data: { payment_method: 'Cash', cheq_status: null } }])
  // `toMatchObject` lets further fields pass, so the absence of the unchanged amount needs a check
  // of its own.
  expect(outbox[0]?.data).not.toHaveProperty('amount')
})

test('a member without the right sees no customer', async () => {
  await fill({ tables: [row('business_users', 1, { user_id: 7, role: 'cashier' })] })
  open('cashier')
  await expect.element(page.getByText("You don't have permission to view customers.")).toBeVisible()
})
