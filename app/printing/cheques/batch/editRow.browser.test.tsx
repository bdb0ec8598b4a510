import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { show } from '../../../ui/testing'
import { createDesk, DeskContext } from '../desk'
import { ChequeForm } from '../screen/ChequeForm'
import { BatchCard } from './BatchCard'
import { useBatch } from './changeBatch'

function Screen() {
  return (
    <>
      <h1>Cheques</h1>
      <ChequeForm canFold={false} />
      <BatchCard batch={useBatch()} />
    </>
  )
}

test('a press beside the form ends the editing of a cheque, and leaves none to be added twice', async () => {
  localStorage.clear()
  show(
    <DeskContext value={createDesk(null)}>
      <Screen />
    </DeskContext>,
  )
  // "Cash" stands there from the beginning.
  const payee = page.getByRole('textbox', { name: 'Payee Name' })
  await payee.click()
  await userEvent.keyboard('Nimal')
  await expect.element(payee).toHaveValue('Nimal')
  const amount = page.getByRole('textbox', { name: 'Amount' })
  await amount.fill('500')
  await page.getByRole('button', { name: '+ Add cheque' }).click()
  await page.getByRole('button', { name: 'Edit row' }).click()
  await amount.fill('750')
  await page.getByRole('textbox', { name: 'Date' }).fill('24.12.2031')
  await page.getByRole('heading', { name: 'Cheques', exact: true }).click()
  await expect.element(page.getByText('750.00').first()).toBeVisible()
  await expect.element(page.getByText('24.12.2031')).toBeVisible()
  await expect.element(amount).toHaveValue('')
})
