/*
 * Opens the delete question from the context menu of an account and reads its text, then cancels.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { person, signIn } from '../../auth/testing'
import { fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { AccountsView } from './AccountsView'

test('whoever deletes an account reads what lies in it', async () => {
  await withoutOfflineDB()
  signIn()
  await fill({
    tables: [row('accounts', 1, { account_name: 'Petty', current_balance: 1000, status: 'active' })],
  })
  show(<AccountsView user={person()} />)
  await page.getByRole('button', { name: /^Petty/ }).click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  const question = page.getByRole('alertdialog', { name: 'Delete account "Petty"?' })
  // The balance of 1000 is not zero, which brings this sentence into the question. With a balance
  // of 0 it would be left out.
  await expect.element(question).toHaveTextContent('Rs. 1,000 will leave the totals.')
  await question.getByRole('button', { name: 'Cancel' }).click()
})
