/*
 * Runs the form and the batch card together on one desk in a real browser, because what is tested
 * depends on focus, on the order of press and blur, and on what a click selects in a field.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { show } from '../../../ui/testing'
import { createDesk, DeskContext } from '../desk'
import { ChequeForm } from '../screen/ChequeForm'
import { BatchCard } from './BatchCard'
import { useBatch } from './changeBatch'

/**
 * The heading lies outside both the form and the rows, which gives the first test a neutral place
 * to press.
 */
function Screen() {
  return (
    <>
      <h1>Cheques</h1>
      <ChequeForm canFold={false} />
      <BatchCard batch={useBatch()} />
    </>
  )
}

const payee = page.getByRole('textbox', { name: 'Payee Name' })
const amount = page.getByRole('textbox', { name: 'Amount' })
const add = page.getByRole('button', { name: '+ Add cheque' })

function open() {
  // Emptied before the desk is created, so that nothing kept by an earlier test shows up.
  localStorage.clear()
  show(
    <DeskContext value={createDesk(null)}>
      <Screen />
    </DeskContext>,
  )
}

test('a press beside the form ends the editing of a cheque, and leaves none to be added twice', async () => {
  open()
  // "Cash" stands there from the beginning.
  await payee.click()
  // Typed by key and not filled in, since fill would replace the old text by itself and prove
  // nothing about the click.
  await userEvent.keyboard('Nimal')
  await expect.element(payee).toHaveValue('Nimal')
  await amount.fill('500')
  await add.click()
  await page.getByRole('button', { name: 'Edit row' }).click()
  await amount.fill('750')
  await page.getByRole('textbox', { name: 'Date' }).fill('24.12.2031')
  // The date field still has the focus here, so its value must reach the row before the form is
  // emptied.
  await page.getByRole('heading', { name: 'Cheques', exact: true }).click()
  await expect.element(page.getByText('750.00').first()).toBeVisible()
  await expect.element(page.getByText('24.12.2031')).toBeVisible()
  // An empty amount shows that the form was reset, while the row above holds 750.00.
  await expect.element(amount).toHaveValue('')
})

test('the payee of the cheque before is typed over, also when the amount came first', async () => {
  open()
  for (const [name, sum] of [
    ['Nimal', '500'],
    ['Sunil', '700'],
    ['Kamal', '900'],
  ] as const) {
    // In this round the amount is filled first, and the click on the payee must still replace
    // "Sunil".
    if (name === 'Kamal') await amount.fill(sum)
    await payee.click()
    await userEvent.keyboard(name)
    await expect.element(payee).toHaveValue(name)
    await amount.fill(sum)
    await add.click()
  }
  // A slip in a name that was just typed is mended in its place.
  await payee.click()
  // The first letters replace "Kamal". After a detour to the amount, the next click must leave
  // "Perer" standing, so that the "a" is added to it.
  await userEvent.keyboard('Perer')
  await amount.click()
  await payee.click()
  await userEvent.keyboard('a')
  await expect.element(payee).toHaveValue('Perera')

  await page.getByRole('button', { name: 'Edit row' }).first().click()
  // The form holds a name that is not in the batch, so loading a row asks first, and staying must
  // leave that name untouched.
  await page.getByRole('alertdialog', { name: 'Leave without saving?' }).getByText('Stay').click()
  await expect.element(payee).toHaveValue('Perera')
})
