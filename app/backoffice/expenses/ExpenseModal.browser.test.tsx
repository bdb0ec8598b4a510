/*
 * Drives the expense form by keyboard alone after one click, with an earlier note on offer, and
 * checks that the typed note survives.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { openShop } from '../../data/sales/testing'
import { fill, row } from '../../storage/commits/testing'
import { show } from '../../ui/testing'
import { ExpenseModal } from './ExpenseModal'

test('what is typed after the amount is the note, and no earlier one takes its place', async () => {
  await openShop()
  await fill({ tables: [row('expenses', 1, { category: 'Shop Expense', amount: 80, notes: 'Milk' })] })
  show(<ExpenseModal onClose={() => {}} />)
  // The typing waits until the earlier note is on offer, or it could not get in the way.
  await expect.element(page.getByRole('button', { name: 'Milk' })).toBeVisible()
  await page.getByLabelText('Amount (Rs.) *').click()
  await userEvent.keyboard('50{Tab}Candles{Tab}{Enter}')
  await expect.element(page.getByLabelText('Notes *')).toHaveValue('Candles')
})
