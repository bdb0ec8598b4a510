/*
 * Pays one supplier bill with five weekly cheques and follows the money from the form to the
 * server and a second device. The form is filled in, corrected and saved while the office is
 * offline, so the balances are first checked on the device alone. One cheque is then marked as
 * paid, and only its amount may leave the account. After the network returns, the phone, the
 * server's records and the office must all agree.
 */
import type { Page } from '@playwright/test'
import { PAINTED } from '../outside/aiProviders'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { billFrom, serverRecords, useService } from './support/till'

const RECORDS = { file: 'e2e/inPage/records.ts', name: 'recordServices' }
const LEDGER = { file: 'e2e/inPage/ledger.ts', name: 'ledgerServices' }
/**
 * A string matches any part of a button's name here, while the field helper below wants the whole
 * name.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })
/** By its records, and as it is stored. */
const balancesAt = async (page: Page) =>
  (await useService<Record<string, number[]>>(page, LEDGER, 'balances')).Current

/**
 * The wait for the chooser starts together with the click. Started after it, the wait could miss
 * the event.
 */
async function attach(page: Page, buffer: Buffer) {
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, 'Add images').click()])
  await chooser.setFiles({ name: 'cheques.png', mimeType: 'image/png', buffer })
}

test('a supplier is paid with five cheques that add up to the cent, and each counts when it clears', async ({
  newDevice,
}) => {
  test.slow()
  const [office, phone] = [await newDevice(), await newDevice('phone')]
  const { page } = office
  await signIn(phone, await openShop(office))
  // The weekly limit of 25,000 is what one cheque later goes beyond, and the opening balance is
  // the base of all sums below.
  await useService(page, RECORDS, 'addAccount', {
    account_name: 'Current',
    opening_balance: 500_000,
    weekly_limit: 25_000,
  })
  await useService(page, RECORDS, 'addSupplier', 'Lanka Soap')
  await billFrom(page, 'Lanka Soap', 100_000.03)
  await button(page, 'Open Suppliers').click()
  await button(page, /Lanka Soap/).click()

  office.network.cut()
  await page.getByTitle('Create payment for outstanding balance').click()
  await expect(button(page, /Cheque payment.*Change/)).toBeVisible()
  await looksRight(page, 'supplier-payment')
  await page.getByLabel('Multiple payments').check()
  await typeInto(field(page, 'Number of payments *'), '5')
  const save = button(page, 'Create 5 payments')

  // June has 30 days, so the date must be refused, yet stay in the field as typed for the user to
  // correct.
  await typeInto(field(page, 'Starting date *'), '31.06.2090')
  await typeInto(field(page, 'Total amount *'), '')
  await save.click()
  await expect(field(page, 'Starting date *')).toHaveAccessibleDescription(/^Invalid date — use DD.MM.YYYY/)
  await expect(field(page, 'Starting date *')).toHaveValue('31.06.2090')
  await typeInto(field(page, 'Starting date *'), '30.06.2090')
  // The line break presses Enter, so this submits the form from within the field.
  await field(page, 'Total amount *').pressSequentially('much\n')
  await expect(field(page, 'Total amount *')).toHaveAccessibleDescription('Amount must be greater than 0')
  await typeInto(field(page, 'Total amount *'), '100000.03')

  await button(page, /^Current/).click()
  await button(page, /^New account/).click()
  await page.getByRole('combobox', { name: 'Bank *' }).click()
  await page.getByRole('option', { name: 'Sampath Bank' }).click()
  await typeInto(field(page, 'Account holder *'), 'Perera Stores')
  await typeInto(field(page, 'Account number *'), '001234')
  // With payment 2 fixed at 30,000, the other four share 70,000.03. That is 17,500 each with 3
  // cents over, so three of them get 17,500.01 and the last 17,500.00. The lock keeps the typed
  // amount out of the sharing.
  await typeInto(field(page, 'Amount for payment 2'), '30000')
  await button(page, 'Lock payment row').nth(1).click()
  // The second week holds the 30,000 cheque: 25,000 - 30,000 = -5,000. The form shows this but
  // still lets it be saved.
  await expect(page.getByTitle(/^Week balance/).nth(1)).toContainText('-5,000')
  await looksRight(page, 'divided-payments')

  await button(page, '+ Add attachments or notes').click()
  // Text under an image's name and type, so the refusal has to come from the content.
  await attach(page, Buffer.from('no picture'))
  await expect(page.getByRole('group', { name: 'Attachments (optional)' }).getByRole('alert')).toBeVisible()
  await attach(page, Buffer.from(PAINTED, 'base64'))
  await expect(page.getByRole('img', { name: 'Photo 1' })).toBeVisible()
  await typeInto(field(page, 'Notes'), 'June soap')
  await looksRight(page, 'payment-extras')
  // A double click must not pay twice. The list of exactly five transactions further down would
  // show it.
  await save.dblclick()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(page.getByRole('region', { name: 'Account summary' })).toContainText(/Need to Pay\s*Rs\. 0/)
  // The supplier's debt is already settled, but pending cheques leave both balances untouched.
  expect(await balancesAt(page)).toEqual([500_000, 500_000])

  await button(page, /Payment 1 of 5/).click()
  await page.getByRole('menuitem', { name: 'Mark as paid' }).click()
  await button(page, 'Mark as paid').click()
  // 500,000 - 17,500.01, the first cheque alone.
  const left = [482_499.99, 482_499.99]
  await expect.poll(() => balancesAt(page)).toEqual(left)

  office.network.restore()
  await expect.poll(() => balancesAt(phone.page), { timeout: 60_000 }).toEqual(left)
  // Sorted by date, since the server's order isn't relied on. Dates written year first sort
  // correctly as text.
  const cheques = async () =>
    (await serverRecords(page, 'transactions')).sort((a, b) => String(a.date).localeCompare(String(b.date)))
  const paper = {
    payment_method: 'Check',
    cheque_account_number: '001234',
    pictures: [{ url: expect.stringContaining('/upload/') }],
  }
  // The array must match in length as well, so a sixth record fails. The dates run in steps of
  // seven days from 30 June.
  await expect.poll(cheques, { timeout: 60_000 }).toMatchObject([
    {
      ...paper,
      date: '2090-06-30',
      amount: 17_500.01,
      cheq_status: 'Cleared',
      notes: 'June soap · Payment 1 of 5',
    },
    { ...paper, date: '2090-07-07', amount: 30_000, cheq_status: 'Pending' },
    { ...paper, date: '2090-07-14', amount: 17_500.01, cheq_status: 'Pending' },
    { ...paper, date: '2090-07-21', amount: 17_500.01, cheq_status: 'Pending' },
    { ...paper, date: '2090-07-28', amount: 17_500, cheq_status: 'Pending' },
  ])
  expect(await serverRecords(page, 'accounts')).toContainEqual(
    expect.objectContaining({ current_balance: left[0] }),
  )
  // Asked again after syncing, so that a cleared cheque which comes back from the server isn't
  // taken off a second time.
  await expect.poll(() => balancesAt(page)).toEqual(left)
})
