/*
 * Records expenses at a till, mostly without a network, and checks that they arrive whole on the
 * server and on a phone. The first expense is refused several times and finally saved from the
 * same open dialog. A supplier payment and a salary follow while the line is cut, and the cash
 * expected in the register is worked out from all three. After the sync, the salary is corrected,
 * turned into another kind of expense and deleted, and its advance must follow on the phone.
 */
import type { Page } from '@playwright/test'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { registerOf, serverRecords, useService } from './support/till'

const RECORDS = { file: 'e2e/inPage/expenses.ts', name: 'expenseServices' }
const SUPPLIER = 'Wickramasinghe and Sons Wholesale Distributors'
const PATIENT = { timeout: 60_000 }

/**
 * The page and an open dialog can both have a button of the same name, such as Add Expense. The
 * last one in the document is taken, and a test that needs the dialog's own asks the dialog
 * instead.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last()
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })

test('expenses that are paid without a network reach the other device with their photo and their advance', async ({
  newDevice,
}) => {
  test.slow()
  const [till, phone] = [await newDevice(), await newDevice('phone')]
  const { page } = till
  // Covers clicks and typing, which would otherwise wait as long as the test lasts. Expectations
  // keep their own limits.
  page.setDefaultTimeout(45_000)
  const dialog = page.getByRole('dialog')
  // Read on the phone, so a change made at the till shows up here only after it has gone through
  // the server.
  const advances = () => useService(phone.page, RECORDS, 'advances')
  async function upload(buffer: Buffer) {
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, 'Upload').click()])
    await chooser.setFiles({ name: 'receipt.png', mimeType: 'image/png', buffer })
  }
  // Saves one expense from start to finish. The payee is the label of the field, Supplier or
  // Employee, and the name is the option chosen in it. It returns once the dialog has closed, so
  // calls can follow one another.
  async function pay(category: string, payee: string, name: string, amount: string) {
    await button(page, 'Add Expense').click()
    await dialog.getByRole('button', { name: category }).click()
    await typeInto(field(page, 'Amount (Rs.) *'), amount)
    await page.getByRole('combobox', { name: payee }).click()
    await page.getByRole('option', { name }).click()
    await dialog.getByRole('button', { name: 'Add Expense' }).click()
    await expect(dialog).toBeHidden()
  }

  await signIn(phone, await openShop(till))
  for (const device of [till, phone]) await button(device.page, 'Open Expenses').click()
  await expect(page.getByText('Add the first expense for this branch.')).toBeVisible()
  await looksRight(page, 'expenses-empty')

  await test.step('what is wrong is said, and what was typed stays', async () => {
    await button(page, 'Add Expense').click()
    await typeInto(field(page, 'Notes *'), 'Tea and buns for everybody who unloaded the lorry')
    // Enter in the notes submits the form, which still lacks an amount.
    await field(page, 'Notes *').press('Enter')
    await expect(dialog).toContainText('Please enter a valid amount')
    await typeInto(field(page, 'Amount (Rs.) *'), '250.50')
    await upload(Buffer.from('no picture'))
    await expect(dialog.getByRole('alert')).toBeVisible()
    await upload(await page.screenshot())
    await expect(dialog.getByRole('img', { name: 'Photo 1' })).toBeVisible()
    // Everything in the form is right now, and only the missing register session holds it back.
    await dialog.getByRole('button', { name: 'Add Expense' }).click()
    await expect(dialog).toContainText('No open cash register session')
    await looksRight(page, 'expense-form')
    // Opened behind the dialog, so the same form can be sent again with its notes, amount and
    // photo.
    await registerOf(page).open(2_000_000)
    till.network.cut()
    await dialog.getByRole('button', { name: 'Add Expense' }).click()
    await expect(dialog).toBeHidden()
  })

  // Both are added after the cut, so the payments below refer to records that the server doesn't
  // know yet.
  await useService(page, RECORDS, 'addSupplier', SUPPLIER)
  await useService(page, RECORDS, 'hire', 'Asha Perera')
  await pay('Supplier Payment', 'Supplier *', SUPPLIER, '1234500')
  await pay('Salary', 'Employee *', 'Asha Perera', '5000')
  // 2,000,000 - 250.50 - 1,234,500 - 5,000 = 760,249.50, worked out on the device while it is
  // offline.
  expect(await registerOf(page).expected()).toBe(760_249.5)
  await looksRight(page, 'expenses')
  till.network.restore()

  // Which number the server gives isn't known beforehand. It only has to be a number, so a
  // reference that is missing or still text fails.
  const id = expect.any(Number)
  // Each of the three must be found somewhere in the list, in any order and with any further
  // fields.
  await expect
    .poll(() => serverRecords(page, 'expenses'), PATIENT)
    .toEqual(
      expect.arrayContaining([
        expect.objectContaining({
          amount: 250.5,
          photo_urls: [expect.stringContaining('/upload/expenses/')],
        }),
        expect.objectContaining({ supplier_id: id, vendor_name: SUPPLIER }),
        expect.objectContaining({ employee_id: id, salary_payment_ref: id }),
      ]),
    )
  await expect(button(phone.page, '1 photo')).toBeVisible(PATIENT)
  await button(phone.page, '1 photo').tap()
  await expect(phone.page.getByRole('img', { name: 'Receipt 1' })).toHaveAttribute('src', /upload\/expenses/)
  await looksRight(phone.page, 'expense-photo')
  await button(phone.page, 'Close photos').tap()

  await button(page, 'Expense filters').click()
  // June has no 31st, so the filter must explain the format and stay open with its other choices.
  await typeInto(field(page, 'From date'), '31.06.2026')
  await field(page, 'From date').press('Enter')
  await expect(dialog).toContainText('Enter a day like')
  await expect(dialog).toContainText('All categories')
  await looksRight(page, 'expense-filters')
  await button(page, 'Done').click()

  await test.step('the advance follows its salary, which is corrected at the till', async () => {
    await page.goBack()
    await button(page, 'Open Point of Sale').click()
    await button(page, 'All expenses').click()
    // The salary was saved last and comes first in the list, which the employee's name in the next
    // line confirms.
    await dialog.getByRole('button', { name: 'Edit expense' }).first().click()
    await expect(page.getByRole('combobox', { name: 'Employee *' })).toHaveValue('Asha Perera')
    await typeInto(field(page, 'Amount (Rs.) *'), '4000')
    await button(page, 'Update Expense').click()
    await expect.poll(advances, PATIENT).toEqual([4000])
    await looksRight(page, 'register-expenses')
    await dialog.getByRole('button', { name: 'Edit expense' }).first().click()
    // An expense that is no longer a salary can't keep an advance, so the phone's list must become
    // empty.
    await button(page, 'Others').click()
    await button(page, /^Tea and buns/).click()
    await looksRight(page, 'expense-edit')
    await button(page, 'Update Expense').click()
    await expect.poll(advances, PATIENT).toEqual([])
    await dialog.getByRole('button', { name: 'Delete expense' }).first().click()
    await button(page, 'Delete').click()
    // With the former salary deleted, its first amount of 5,000 is back: 760,249.50 + 5,000 =
    // 765,249.50. The correction to 4,000 leaves no trace in the sum.
    await expect.poll(() => registerOf(page).expected()).toBe(765_249.5)
  })
})
