/*
 * Runs the payment form in a real browser against a till store made for each test, with the paying
 * and the cash drawer replaced by mocks, so that the calls alone are looked at. The tests put
 * goods or returned goods on a bill, render the form and read its sums or press its keys. Those
 * that press a payment key open the 'payment' layer first, because the form ignores a key once
 * that layer is gone. The two about debtors go on to the screen that asks who owes.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { shop, signIn } from '../../auth/testing'
import { fill, row } from '../../storage/commits/testing'
import { show } from '../../ui/testing'
import { putAtEnd, putOnTop } from '../cart/bill'
import { toCartLine } from '../cart/line'
import { buildQuickItemLine } from '../cart/newLines'
import { openLayer } from '../screen/openLayers'
import { changeBill, createTillStore } from '../screen/tillStore'
import { PaymentModal } from './PaymentModal'
import { payBill } from './payBill'
import { openCashDrawer } from './printing'

// The form hands over its result through this one call, so the mock shows what would have been
// paid.
vi.mock('./payBill', () => ({ payBill: vi.fn() }))
vi.mock('./printing', () => ({ openCashDrawer: vi.fn() }))

// The bill is Rs. 100. 50 is too little and the long number is taken for a bar code, so both
// presses must do nothing, and 500 alone gets through.
test('the cash key takes nothing and opens no drawer while too little is typed', async () => {
  const till = createTillStore({ id: 7, ...shop })
  changeBill(till, bill => putOnTop(bill, buildQuickItemLine('Soap', 100)))
  openLayer(till, 'payment')
  show(<PaymentModal till={till} />)
  for (const amount of ['50', '4790000000011', '500']) {
    await page.getByLabelText('Paid Amount').fill(amount)
    await page.getByRole('button', { name: 'Cash' }).click()
  }
  // A tap pays in a timeout of its own, so the call comes after the click has returned and has to
  // be waited for.
  await expect.poll(() => payBill).toHaveBeenCalledOnce()
  expect(openCashDrawer).toHaveBeenCalledOnce()
  // 500 typed in rupees arrives as 50,000 cents.
  expect(payBill).toHaveBeenCalledWith(till, expect.objectContaining({ tenderCents: 50_000 }))
})

// One returned line of -150 makes the total negative, so the form turns it round and shows 150 as
// change without anything being typed.
test('goods that came back for more than the new ones cost name the money that the customer gets', async () => {
  const till = createTillStore({ id: 7, ...shop })
  const returned = toCartLine({ quantity: 1, line_total: -150, is_exchange_return: true })
  changeBill(till, bill => putAtEnd(bill, returned))
  show(<PaymentModal till={till} />)
  await expect.element(page.getByText('Total Amount Rs. -150')).toBeVisible()
  await expect.element(page.getByText('Change: Rs. 150')).toBeVisible()
})

test('of a token only what was paid in cash is change', async () => {
  signIn()
  const token = {
    token_id: 'T1',
    amount: 150,
    paid_amount: 150,
    paid_by: { cash: 50, card: 70, credit_sale: 30 },
  }
  // The split by way of payment is looked up after the first render, so the token has to be stored
  // before the form is shown.
  await fill({ tables: [row('exchange_tokens', 1, token)] })
  const till = createTillStore({ id: 7, ...shop })
  const returned = { quantity: 1, line_total: -150, is_exchange_return: true, exchange_token_id: 'T1' }
  changeBill(till, bill => putAtEnd(bill, toCartLine(returned)))
  show(<PaymentModal till={till} />)
  await expect
    .element(page.getByText('Change:'))
    .toHaveTextContent(
      'Change: Rs. 50 · Give back to the customer: Rs. 70 by Card · Rs. 30 was bought on credit and comes off what the customer owes.',
    )
})

// The 600 by cod is noted as an earlier payment and equals the whole bill, yet the form has to
// count it as still due: 1000 typed less 600 leaves 400.
test('an online order that is paid at the till names the change of its whole total', async () => {
  const till = createTillStore({ id: 7, ...shop })
  changeBill(till, bill => ({
    ...putOnTop(bill, buildQuickItemLine('Soap', 600)),
    editingSale: { sale_number: 'W1' },
    partialPayments: [{ method: 'cod', amount: 600, is_earlier: true }],
  }))
  show(<PaymentModal till={till} />)
  await expect.element(page.getByText('Total Amount Rs. 600')).toBeVisible()
  await page.getByLabelText('Paid Amount').click()
  await userEvent.keyboard('1000')
  await expect.element(page.getByText('Change: Rs. 400')).toBeVisible()
})

// The number has eleven digits with 94 in front, so cutting it to ten before 94 becomes 0 would
// lose the final 7.
test("a debtor's number that is typed with the country's code keeps its last digit", async () => {
  const till = createTillStore({ id: 7, ...shop })
  changeBill(till, bill => putOnTop(bill, buildQuickItemLine('Soap', 100)))
  // Without this layer the Credit Sale key would return early and never ask who owes.
  openLayer(till, 'payment')
  show(<PaymentModal till={till} />)
  await page.getByRole('button', { name: 'Credit Sale' }).click()
  const phone = page.getByLabelText('Enter 10-digit phone:')
  await phone.fill('+94 77 123 4567')
  await expect.element(phone).toHaveValue('0771234567')
})

test('Back asks before it loses the debtor who is being entered', async () => {
  const till = createTillStore({ id: 7, ...shop })
  changeBill(till, bill => putOnTop(bill, buildQuickItemLine('Soap', 100)))
  openLayer(till, 'payment')
  show(<PaymentModal till={till} />)
  await page.getByRole('button', { name: 'Credit Sale' }).click()
  await page.getByRole('button', { name: 'Add New Customer' }).click()
  await userEvent.type(page.getByLabelText('Customer Name'), 'Perera')
  // This does what the browser's Back does. The question has to come up over the form, and Stay
  // has to leave the typed name as it was.
  history.back()
  await page.getByRole('alertdialog', { name: 'Leave without saving?' }).getByText('Stay').click()
  await expect.element(page.getByLabelText('Customer Name')).toHaveValue('Perera')
})
