/*
 * Runs the supplier screen in a real browser against a filled local database and a fake server.
 * Each test starts from the same suppliers, bills and payments, opens the screen with a role, and
 * then works it through its visible buttons and fields. What is expected is read from the screen,
 * or from the outbox where it matters what will be sent.
 */
import '../../ui/ui.css'
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { KNOWN_BANKS } from '../../../common/banks/knownBanks'
import { getCurrentUserRole } from '../../auth/permissions'
import { fakeServer, shop, signIn } from '../../auth/testing'
import { emitAppEvent } from '../../foundation/events'
import { contents, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { SuppliersView } from './SuppliersView'

const button = (name: string | RegExp) => page.getByRole('button', { name })
const field = (name: string) => page.getByRole('textbox', { name, exact: true })
/**
 * Only buttons with an amount in their name count as rows. The texts come back in screen order, so
 * the tests check sorting and balances at once.
 */
const rowsOf = (column: string) =>
  page
    .getByRole('region', { name: column })
    .getByRole('button', { name: /Rs\./ })
    .elements()
    .map(row => row.textContent)

function open(role = 'owner') {
  signIn({ role })
  emitAppEvent('userBranchChanged')
  show(<SuppliersView />)
}

// Everything is filled anew before each test, so no test depends on what another one changed.
// Acme's bills name it in two ways, one by id and local id, the other by local id alone.
beforeEach(async () => {
  await withoutOfflineDB()
  fakeServer().routes.banks = () => ({ body: KNOWN_BANKS.map((name, n) => ({ id: n + 1, name })) })
  // This bank name is expected further down in the field for typing a bank's name by hand.
  const account_details = { supplier_id: 1, bank_name: 'Village Bank', account_number: '77' }
  await fill({
    tables: [
      row('branches', 99, { branch_name: 'Harbour' }),
      row('suppliers', 1, { supplier_name: 'Acme', local_id: 'acme', payment_terms: '30 days' }),
      row('suppliers', 2, { supplier_name: 'Tea House', email: 'tea@example.lk' }),
      row('suppliers', 3, { supplier_name: 'bakery', branch_id: 98 }), // a branch that is no more
      row('suppliers', 4, { supplier_name: 'Closed', is_active: false }),
      row('suppliers', 5, { supplier_name: 'Of another branch', branch_id: 99 }),
      row('suppliers', 6, { supplier_name: 'Harbour Mills', branch_id: 99 }),
      row('supplier_bills', 1, { supplier_id: 1, supplier_local_id: 'acme', bill_amount: 500 }),
      row('supplier_bills', 2, { supplier_local_id: 'acme', bill_amount: 200 }),
      row('supplier_bills', 3, { supplier_id: 2, bill_amount: 900 }),
      row('supplier_bills', 4, { supplier_id: 6, bill_amount: 40 }),
      row('transactions', 1, { supplier_id: 1, amount: 100, status: 'Pending' }),
      row('transactions', 2, { supplier_id: 1, amount: 300, status: 'Cancelled' }),
      row('transactions', 4, { supplier_id: 1, amount: 600, status: 'Completed', type: 'Income' }),
      row('transactions', 3, { supplier_id: 3, amount: 50, status: 'Completed' }),
      row('bank_account_profiles', 1, { account_details }),
    ],
  })
})

// Acme owes its figure to 500 + 200 - 100. The cancelled 300 and the income of 600 leave it alone.
test('every bill counts once, also of a supplier of another branch; cancelled payments, income and credit with others do not', async () => {
  open()
  // Six suppliers are stored. The inactive one and the one of branch 99 without bills are not
  // listed, while bakery is, although its branch doesn't exist.
  await expect.element(page.getByText('4 of 4 suppliers')).toBeVisible()
  expect(rowsOf('Need to Pay')).toEqual(['AcmeRs. 600', 'Harbour MillsRs. 40', 'Tea HouseRs. 900'])
  // Bakery has a payment of 50 and no bill, so its balance is below zero and it stands in the
  // other column.
  expect(rowsOf('Zero / Credit Balance')).toEqual(['bakeryRs. -50'])
  await button('Need to Pay').click()
  // The first order is by name. Pressing the column's heading puts the largest amount first.
  expect(rowsOf('Need to Pay')).toEqual(['Tea HouseRs. 900', 'AcmeRs. 600', 'Harbour MillsRs. 40'])
  // Blanks around the search and its case make no difference, and the email address is searched
  // too.
  await page.getByRole('searchbox').fill(' TEA@ ')
  await expect.element(page.getByText('1 of 4 suppliers')).toBeVisible()
  // The total is 600 + 40 + 900. Bakery's 50 is not taken off, and the search doesn't narrow the
  // sum.
  await expect.element(page.getByRole('region', { name: 'Supplier summary' })).toHaveTextContent('Rs. 1,540')
})

test('the form shows what is stored, offers each bank once, and sends only what was changed', async () => {
  open()
  await button(/Acme/).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Edit' }).click()
  // The stored text is "30 days", but the field shows only the number.
  await expect.element(field('Due Period (Days)')).toHaveValue('30')
  await expect.element(field('Specify Bank Name *')).toHaveValue('Village Bank')
  await page.getByRole('combobox').click()
  await expect.element(page.getByRole('option', { name: 'HSBC Sri Lanka' })).toBeVisible()
  // Two options stand in the list besides the known banks. A bank that came both from the server
  // and from the built-in names would raise the count.
  expect(page.getByRole('option').elements()).toHaveLength(KNOWN_BANKS.length + 2)
  await userEvent.keyboard('{Escape}')

  // The letter is dropped while typing, so 45 is what gets saved.
  await field('Due Period (Days)').fill('4a5')
  await button(/Advanced/).click()
  // The faulty address is hidden again by closing the section. Saving has to open it and put the
  // focus on the field, or the user would not see what stops him.
  await field('Email Address').fill('acme')
  await button(/Advanced/).click()
  await button('Update Supplier').click()
  await expect.element(field('Email Address')).toHaveFocus()
  // Acme has no email stored, so an emptied field is no change and must not turn up in the outbox.
  await field('Email Address').fill('')
  await button('Update Supplier').click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  const { outbox } = await contents()
  expect(outbox.map(({ data }) => data)).toEqual([
    { payment_terms: '45', ...shop, updated_at: expect.any(String) },
  ])
})

test('a new supplier with the name of a stored one is noticed while it is typed', async () => {
  open()
  await button('Add Supplier').click()
  await field('Supplier Name *').click()
  // Typed in lower case and with a blank at the end, it still has to match the stored "Acme".
  await userEvent.keyboard('acme ')
  await expect.element(page.getByText('You have a supplier of this name already.')).toBeVisible()
})

test('whoever deletes a supplier reads what he is still owed, and that other branches lose him', async () => {
  open()
  await button(/Acme/).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  const question = page.getByRole('alertdialog', { name: 'Delete supplier "Acme"?' })
  // The same 600 as in the list: the question names the balance, not the sum of the bills.
  await expect.element(question).toHaveTextContent('Rs. 600 is still owed')
  await expect.element(question).toHaveTextContent('Other branches lose this supplier')
  await question.getByRole('button', { name: 'Cancel' }).click()
})

test('a member without the right sees no supplier, which is said once his rights are here', async () => {
  open('cashier')
  const refusal = page.getByText("You don't have permission to view suppliers.")
  // Without this wait the next check could pass merely because nothing had been read yet. No role
  // is stored at this point, so the refusal must stay away.
  await getCurrentUserRole() // by now the screen has read them too
  await expect.element(refusal).not.toBeInTheDocument()
  // Storing the role is enough to bring up the refusal on the open screen, without rendering it
  // again by hand.
  await fill({ tables: [row('business_users', 1, { user_id: 7, role: 'cashier' })] })
  await expect.element(refusal).toBeVisible()
  await expect.element(button('Add Supplier')).not.toBeInTheDocument()
})
