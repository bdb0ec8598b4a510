/*
 * Goes through the new customer form with the keyboard alone: the first Enter, with no number
 * typed yet, must move the focus to the phone field, and the second one saves. The bill is polled
 * at the end because saving is asynchronous and the customer reaches the bill only afterwards.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { shop, signIn } from '../../auth/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { createTillStore } from '../screen/tillStore'
import { CustomerFormModal } from './CustomerFormModal'

test('Enter after the name of a new customer asks for the number before anything is saved', async () => {
  await withoutOfflineDB()
  signIn()
  const till = createTillStore({ id: 7, ...shop })
  show(<CustomerFormModal till={till} data={{ customer_name: '', phone: '', wait: null }} />)
  await expect.element(page.getByLabelText('Customer Name')).toHaveFocus()
  await userEvent.keyboard('Nimal{Enter}')
  await expect.element(page.getByLabelText('Phone')).toHaveFocus()
  await userEvent.keyboard('0771234567{Enter}')
  await expect
    .poll(() => till.getState().bill.customer)
    .toMatchObject({ customer_name: 'Nimal', phone: '0771234567' })
})
