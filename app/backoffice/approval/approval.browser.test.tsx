/*
 * Runs the whole approval, from the request to its answer, against stored employees and with cards
 * typed as a hand scanner would.
 */
import { beforeEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { signIn } from '../../auth/testing'
import { fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { requestEmployeesAdminApproval } from './employeesAdminApproval'

/**
 * Twenty characters, the "&" included. An employee's card repeats his id, so `cardOf('2')` is
 * Bandu's.
 */
const cardOf = (letter: string) => `&${letter.repeat(19)}`

function scan(code: string) {
  // Sent without pauses, so the gaps stay short enough for one card. The final Enter ends the code
  // at once.
  for (const key of [...code, 'Enter'])
    document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
}

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
  const employee = (id: number, name: string, fields: object) =>
    row('employees', id, { name, qr_code: cardOf(String(id)), ...fields })
  await fill({
    tables: [
      employee(1, 'Asha', { is_employees_admin: 1 }),
      employee(2, 'Bandu', { is_employees_admin: 1 }),
      employee(3, 'Chamil', {}),
      employee(4, 'Dilan', { is_employees_admin: 1, status: 'inactive' }),
    ],
  })
})

test("only an active admin's card approves, its digits are no PIN, and he is offered next time", async () => {
  const answer = requestEmployeesAdminApproval({ action: 'delete' })
  await expect.element(page.getByRole('button', { name: 'Asha' })).toHaveFocus()
  // Nobody holds card 9, Chamil is no admin, and Dilan is one but inactive. The request stays open
  // after each refusal.
  for (const [holder, fault] of [
    ['9', 'No employee found for this ID card'],
    ['3', 'This card is not an Employees Admin'],
    ['4', 'not available for approval here'],
  ] as const) {
    scan(cardOf(holder))
    await expect.element(page.getByText(fault)).toBeVisible()
  }
  // The cards were full of digits, and the pad would show some had they reached it.
  await expect.element(page.getByRole('img', { name: '0 of 4 digits' })).toBeInTheDocument()
  scan(cardOf('2'))
  // Has to be awaited before the next request, which would get null while this one is open.
  expect(await answer).toMatchObject({ name: 'Bandu' })

  const next = requestEmployeesAdminApproval({ action: 'edit' })
  await expect.element(page.getByRole('button', { name: 'Bandu' })).toHaveFocus()
  await page.getByRole('button', { name: 'Cancel' }).click()
  expect(await next).toBeNull()
})

test('a password keeps its "&", and a card is read past the field', async () => {
  const answer = requestEmployeesAdminApproval({ action: 'approve', allowOwnerLogin: true })
  await page.getByRole('tab', { name: 'Owner / Admin' }).click()
  const password = page.getByLabelText('Password', { exact: true })
  await password.click()
  // From the "&" on, the keys are held back as a possible card. When no card comes of them,
  // "&pepper" is put into the field, hence the wait for the value below.
  await userEvent.keyboard('salt&pepper')
  await expect.element(password).toHaveValue('salt&pepper')
  scan(cardOf('1'))
  expect(await answer).toMatchObject({ name: 'Asha' })
})
