/*
 * Drives the transaction dialog as a person would, by keyboard and pointer, and then reads the
 * stored records to see what was booked. Each test begins with fresh stores, a signed-in user and
 * the same few accounts, suppliers and customers; the server is a fake that answers just the
 * routes a test adds. The tests cover drafts, typing, saved bank accounts, split payments with a
 * photo, cash for the register and scanned cheques. Most of them wait for the dialog to close
 * before they read, since it closes after saving.
 */
import '../../ui/ui.css'
import type { ComponentProps } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { fakeServer, shop, signIn } from '../../auth/testing'
import { listRecords } from '../../data/records/listRecords'
import { setTillCashierSource } from '../../data/registers/session'
import { setTokenSource } from '../../foundation/api'
import { lsColon } from '../../foundation/slot'
import { takeForWindow } from '../../foundation/takeForWindow'
import { fill, row } from '../../storage/commits/testing'
import { restoreSettings } from '../../storage/database/settingsCopy'
import { cutPowerAfter, withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { TransactionDialog } from './TransactionDialog'

const button = (name: string | RegExp) => page.getByRole('button', { name })
/**
 * Exact, so that a short name does not also match a longer one that contains it.
 */
const field = (name: string) => page.getByRole('textbox', { name, exact: true })

/**
 * Shows the dialog and gives back a way to wait for its closing. The close handler uses draw
 * before the line that sets it, which works because the handler runs after show has returned.
 * Drawing null takes the dialog off the page, so a later open starts with a new one.
 */
function open(props: Partial<ComponentProps<typeof TransactionDialog>> = {}) {
  const onClose = vi.fn(() => draw(null))
  const draw = show(<TransactionDialog {...props} onClose={onClose} />)
  return { closed: () => expect.poll(() => onClose.mock.calls.length).toBe(1) }
}

/**
 * A real PNG of 40 by 20, black on the left half and transparent on the right, because the dialog
 * has to decode what it is given.
 */
async function takePhoto() {
  const canvas = new OffscreenCanvas(40, 20)
  canvas.getContext('2d')?.fillRect(0, 0, 20, 20)
  return new File([await canvas.convertToBlob()], 'cheque.png', { type: 'image/png' })
}

let server: ReturnType<typeof fakeServer>

// What one test left must not reach the next, so the stores are emptied before signing in and
// filling them. The fake server is made anew as well, which drops the routes of the test before.
beforeEach(async () => {
  await withoutOfflineDB()
  localStorage.clear()
  server = fakeServer()
  signIn()
  setTokenSource(() => 'token')
  // The saved bank account of supplier 1. The tests find it by its button, "DFCC Bank · 77".
  const account_details = {
    bank_name: 'DFCC Bank',
    account_number: '77',
    account_holder_name: 'Acme',
    account_holder_type: 'supplier',
    supplier_id: 1,
  }
  // Two accounts are the least a transfer needs, one to leave and one to enter.
  await fill({
    tables: [
      row('accounts', 1, { account_name: 'Drawer', status: 'active' }),
      row('accounts', 2, { account_name: 'Savings', status: 'active' }),
      row('suppliers', 1, { supplier_name: 'Acme' }),
      // Without a name, as old records may be.
      row('suppliers', 9, {}),
      row('customers', 1, { customer_name: 'Nimal' }),
      row('bank_account_profiles', 1, { account_details }),
    ],
  })
})

test('a transaction that was left comes back, and after it is saved the next one is empty', async () => {
  open()
  await button(/^Transfer/).click()
  await field('Amount *').fill('250')
  await page
    .getByRole('group', { name: 'From account' })
    .getByRole('button', { name: /^Drawer/ })
    .click()
  // Only the From account is chosen, so the dialog refuses and stays open. Cancel then leaves a
  // half-filled transfer behind as the draft.
  await button('Create Transaction').click()
  await expect.element(page.getByText('Transfer requires both From and To accounts')).toBeVisible()
  await button('Cancel').click()

  // Where another window has it open, it is booked there.
  const release = await takeForWindow(lsColon('transactionDraft'))
  // While the draft is taken elsewhere, the dialog opens without it: the kinds of transaction are
  // offered, and the group of From accounts that a transfer shows is absent.
  open()
  await expect.element(button(/^Transfer/)).toBeVisible()
  await expect.element(page.getByRole('group', { name: 'From account' })).not.toBeInTheDocument()
  await button('Cancel').click()
  release?.()

  // With the draft free again, the kind, the amount and Drawer are already in place. Pressing
  // Savings is all that was missing, which the stored record confirms with 250 from account 1 to
  // account 2.
  const again = open()
  await button(/^Savings/).click()
  await cutPowerAfter(async () => {
    await button('Create Transaction').click()
    await again.closed()
  })
  expect(await listRecords('transactions')).toMatchObject([
    { type: 'Transfer', amount: 250, from_account_id: 1, to_account_id: 2 },
  ])

  // A draft that outlived the saving would come back here with its 250. The empty amount shows
  // that it is gone.
  await restoreSettings()
  open()
  await button(/^Transfer/).click()
  await expect.element(field('Amount *')).toHaveValue('')
  // The To account of the last transfer is chosen in advance, although nothing but the kind was
  // pressed in this dialog.
  await expect.element(button(/^Savings.*Change To account/)).toBeVisible()
})

test('a payment filled in from top to bottom keeps its date and its method, also when its amount is corrected', async () => {
  const entry = open()
  await button(/^Payment/).click()
  await field('Date *').click()
  // The day is typed first, and the stored date is 2090-01-15. Tab leaves the field as somebody
  // working down the form would.
  await userEvent.keyboard('15.01.2090{Tab}')
  await field('Amount *').click()
  // Two digits too many are typed and taken back: 1800000 becomes 18000. The steps after this must
  // not undo the date entered above.
  await userEvent.keyboard('1800000{Backspace}{Backspace}{Tab}')
  await page.getByRole('combobox', { name: 'Supplier *' }).click()
  await page.getByRole('option', { name: 'Acme' }).click()
  await button(/^Drawer/).click()
  await button('Create Transaction').click()
  await entry.closed()
  // No method was pressed, so Cash is what the dialog fills in by itself.
  const paid = { date: '2090-01-15', status: 'Pending', payment_method: 'Cash', supplier_id: 1 }
  const [stored] = await listRecords('transactions')
  expect(stored).toMatchObject({ ...paid, amount: 18_000 })

  const edit = open({ editingTransaction: stored })
  await field('Amount *').click()
  // The field holds 18000 when it is clicked. To arrive at 181000 the typing has to replace the
  // old amount, not add digits to it.
  await userEvent.keyboard('181000')
  await button('Save changes').click()
  await edit.closed()
  expect(await listRecords('transactions')).toMatchObject([{ ...paid, amount: 181_000 }])
})

test("an edit that names a supplier's bank account anew leaves it his, and a saved account can be deleted", async () => {
  // The expense names no supplier, so the dialog cannot learn from it whose bank account is meant.
  const paid = { type: 'Expense', date: '2026-01-05', amount: 90, status: 'Pending', from_account_id: 1 }
  await fill({ tables: [row('transactions', 1, paid)] })
  const [editingTransaction] = await listRecords('transactions')
  const edit = open({ editingTransaction })
  await button(/Change Payment method/).click()
  await button(/^Bank transfer/).click()
  await button(/^New account/).click()
  await page.getByRole('combobox', { name: 'Bank *' }).click()
  await page.getByRole('option', { name: 'DFCC Bank' }).click()
  // The bank and the number are those of the account saved for supplier 1; the holder's name alone
  // is different.
  await field('Account holder *').fill('Acme Ltd')
  await field('Account number').fill('77')
  await button('Save changes').click()
  await edit.closed()
  expect(await listRecords('transactions')).toMatchObject([
    { ...paid, cheque_account_number: '77', cheq_status: 'Pending' },
  ])
  // One profile in the list means that the saved one was renamed and no second one was made. It
  // still belongs to supplier 1, although the edited expense did not mention him.
  expect(await listRecords('bank_account_profiles')).toMatchObject([
    { account_details: { account_holder_name: 'Acme Ltd', account_holder_type: 'supplier', supplier_id: 1 } },
  ])

  // Opened for the supplier himself, the dialog has his account chosen as soon as Bank transfer is
  // pressed. A right click on it brings up Delete.
  open({ lockedSupplier: (await listRecords('suppliers'))[0], initialAmount: 900 })
  await button(/Change Payment method/).click()
  await button(/^Bank transfer/).click()
  await button(/^DFCC Bank · 77.*Change/).click({ button: 'right' })
  await button(/^Delete$/).click()
  // The deleted account must not stay chosen, so the dialog asks for another one.
  await expect.element(page.getByText('Select one saved bank chip or choose New account.')).toBeVisible()
  expect(await listRecords('bank_account_profiles')).toEqual([])
})

test("a transfer to the next supplier goes to his own account, also after the former one's was pressed", async () => {
  // A second supplier with an account of his own, so that a change of supplier has something to
  // switch to.
  const account_details = { bank_name: 'NDB Bank', account_number: '88', supplier_id: 2 }
  await fill({
    tables: [
      row('suppliers', 2, { supplier_name: 'Silva' }),
      row('bank_account_profiles', 2, { account_details }),
    ],
  })
  open()
  await button(/^Payment/).click()
  await button(/Change Payment method/).click()
  await button(/^Bank transfer/).click()
  const supplier = page.getByRole('combobox', { name: 'Supplier *' })
  await supplier.click()
  await page.getByRole('option', { name: 'Acme' }).click()
  // The first press opens the choice again, and the second picks the same account by hand. A
  // choice made by hand could well be kept through later changes, but here it belongs to Acme and
  // has to give way to Silva's.
  await button(/^DFCC Bank · 77.*Change/).click()
  await button(/^DFCC Bank · 77/).click()
  await supplier.click()
  await page.getByRole('option', { name: 'Silva' }).click()
  await expect.element(button(/^NDB Bank · 88.*Change/)).toBeVisible()
})

test('the photo of many payments is uploaded first, and when that fails nothing is stored or lost', async () => {
  // The amount is the total: 1300 over 13 payments stores 100 for each.
  const { closed } = open({ lockedSupplier: (await listRecords('suppliers'))[0], initialAmount: 1300 })
  await page.getByText('Multiple payments').click()
  await field('Number of payments *').fill('13')
  await button(/^Drawer/).click()
  await button('+ Add attachments or notes').click()
  // In place of the device's choice of files.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(() => {})
  await button('Add images').click()
  await userEvent.upload(document.querySelector('input[type=file]') ?? document.body, await takePhoto())
  // The button to remove the picture appears once it has been taken in. Saving earlier could miss
  // it.
  await expect.element(button('Remove image'), { timeout: 20_000 }).toBeVisible()
  // The upload has no route on the fake server yet, so it fails. The empty list below shows that
  // no payment is stored ahead of its picture.
  await button('Create 13 payments').click()
  await expect.element(page.getByText('The images could not be uploaded.')).toBeVisible()
  expect(await listRecords('transactions')).toEqual([])

  const url = '/pos/upload/expenses/cheque.png'
  // From here the upload succeeds. The same dialog is sent again without filling in anything,
  // which works only if the form and the photo outlived the failure.
  server.routes['expenses/upload-image'] = () => ({ body: { url, filename: 'cheque.png' } })
  await button('Create 13 payments').click()
  await closed()
  // All 13 payments point to the one uploaded picture.
  expect(await listRecords('transactions')).toMatchObject(
    Array(13).fill({ amount: 100, pictures: [{ url }] }),
  )
})

test.each(['here', 'here, but paid elsewhere', 'on a phone', 'at a second till', 'at a locked till'])(
  'cash that a customer pays lies in the open register, as at the till: %s',
  async place => {
    // The two places where the cash should end up in the register. Here, the register names no
    // device, and at a second till another device opened it but isAtTill is set; both tick the box
    // in advance. On a phone the box is offered without a tick. At a locked till a message stands
    // in its place. Paid elsewhere starts like the first case, and the tick is taken away by hand.
    const isThere = place === 'here' || place === 'at a second till'
    const register = {
      register_number: 'REG-1',
      status: 'open',
      cashier_id: 7,
      employee_name: 'Bina',
      opened_at: new Date().toISOString(),
      opened_device_id: place.startsWith('here') ? null : 'another',
    }
    await fill({ tables: [row('cash_registers', 1, register)] })
    const isLocked = place === 'at a locked till'
    // The last function answers whether the till is locked, which is the one thing these cases
    // vary here.
    setTillCashierSource(
      () => null,
      () => {},
      async () => isLocked,
    )
    const { closed } = open({
      lockedCustomer: { id: 1, customer_name: 'Nimal' },
      isAtTill: place === 'at a second till',
    })
    await field('Amount *').fill('250')
    const into = page.getByRole('checkbox', { name: 'Into the open register REG-1' })
    if (isLocked) {
      await expect.element(page.getByText('The register of Bina is locked.')).toBeVisible()
      await expect.element(into).not.toBeInTheDocument()
    } else if (place === 'on a phone') await expect.element(into).not.toBeChecked()
    else await expect.element(into).toBeChecked()
    if (place === 'here, but paid elsewhere') await into.click()
    // Money that does not go into the register needs an account, so Drawer is chosen by hand.
    if (!isThere) await button(/^Drawer/).click()
    await button('Record Payment').click()
    await closed()
    const paid = { amount: 250, customer_id: 1 }
    // The payment must be in one place and not in both, or the same 250 would be counted twice.
    // That is why the other list is compared with an empty one.
    expect(await listRecords('customer_payments')).toMatchObject(
      isThere ? [{ ...paid, cash_register_id: 'REG-1' }] : [],
    )
    expect(await listRecords('transactions')).toMatchObject(isThere ? [] : [{ ...paid, to_account_id: 1 }])
  },
)

test('a cheque that was read in part opens where it has to be completed, and is stored with its photo', async () => {
  // What the scan reads from the first cheque. The second is a copy without its number, the one
  // thing left for a person to fill in.
  const read = { bank_name: 'HNB', cheque_number: '004512', cheque_date: '2026-06-30', amount_lkr: '1500.50' }
  server.routes['customers/cheque-scan'] = () => ({
    body: { fields: read, cheques: [read, { ...read, cheque_number: '' }] },
  })
  // The scan carries the ids of the business and branch it was started in, here the same shop that
  // the test is signed in to.
  const initialChequeScan = {
    files: [await takePhoto()],
    businessId: shop.business_id,
    branchId: shop.branch_id,
  }
  const { closed } = open({ lockedCustomer: { id: 1, customer_name: 'Nimal' }, initialChequeScan })

  // Two cheques of 1500.50 make 3001. The long wait leaves time for the photo to be prepared and
  // read.
  await expect.element(page.getByText('Total pending Rs. 3,001'), { timeout: 20_000 }).toBeVisible()
  await button(/^Savings/).click()
  // The first try is refused. The number field then on the screen belongs to cheque 2, as its
  // description says, so the person need not look for the gap.
  await button('Record 2 cheques').click()
  await expect
    .element(field('Cheque number *'))
    .toHaveAccessibleDescription('Cheque 2: enter the cheque number.')
  await field('Cheque number *').fill('004513')
  await button('Record 2 cheques').click()
  await closed()
  // Sorted by their notes, so that the comparison does not rest on the order in which the list
  // gives them.
  const stored = (await listRecords('transactions')).sort((a, b) =>
    String(a.notes).localeCompare(String(b.notes)),
  )
  // What both records share. Each holds the photo itself as a data address, and its number is
  // stored under check_number, while the scan calls it cheque_number.
  const cheque = {
    customer_id: 1,
    to_account_id: 2,
    cheq_status: 'Pending',
    cheque_print_status: null,
    pictures: [{ url: expect.stringMatching(/^data:image/) }],
  }
  expect(stored).toMatchObject([
    { ...cheque, check_number: '004512' },
    { ...cheque, check_number: '004513' },
  ])
})
