import '../../ui/ui.css'
import { hashSync } from 'bcryptjs'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { authService } from '../../auth/authService'
import { newToken, person } from '../../auth/testing'
import { getCurrentSession } from '../../data/registers/currentSession'
import { setTillCashierSource } from '../../data/registers/session'
import { fill, row, shop } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { PosPage } from '../screen/PosPage'
import { readPosCashierSession } from './cashierSession'

const user = person({ id: 7, ...shop })
const waiting = { timeout: 10_000 }

const cashier = (id: number, name: string, pin: string, fields: object = {}) =>
  row('employees', id, { name, is_pos_cashier: true, pos_cashier_pin_hash: hashSync(pin, 4), ...fields })

const shown = (name: string) => expect.element(page.getByRole('alertdialog', { name }), waiting)
const countsCash = async () => {
  await expect.element(page.getByLabelText('Rs. 5,000'), waiting).toHaveFocus()
  await userEvent.keyboard('1')
}
const gone = () => expect.poll(() => document.querySelector('.ui-dialog'), waiting).toBeNull()
const openRegisterDialog = () =>
  expect.element(page.getByRole('dialog', { name: 'Open Cash Register' }), waiting)

beforeEach(async () => {
  localStorage.clear()
  sessionStorage.clear()
  await withoutOfflineDB()
  setTillCashierSource(readPosCashierSession)
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  await authService.signIn({ token: newToken(), user })
})

test('two cashiers share a till with the keyboard alone and without a network', async () => {
  await fill({ tables: [cashier(31, 'Amal', '1234'), cashier(32, 'Bina', '5678')] })
  const draw = show(<PosPage user={user} onBack={() => {}} />)
  await shown('Cashier Login').toBeVisible()
  await expect.element(page.getByText('Enter PIN')).toBeVisible()
  await userEvent.keyboard('1111')
  await expect.element(page.getByText('Invalid PIN'), waiting).toBeVisible()
  await userEvent.keyboard('1{Backspace}1234')
  await openRegisterDialog().toBeVisible()
  await countsCash()
  await page.getByRole('button', { name: 'Open Register' }).click()
  await gone()
  const register = await getCurrentSession()
  expect(register).toMatchObject({ employee_id: 31, employee_name: 'Amal' })

  // As after a reload.
  draw(null)
  draw(<PosPage user={user} onBack={() => {}} />)
  await page.getByRole('button', { name: 'Lock POS' }).click()
  await page.getByRole('button', { name: 'Confirm lock POS' }).click()
  await shown('POS Locked').toBeVisible()
  await expect.element(page.getByText('Enter PIN')).toBeVisible()
  await userEvent.keyboard('{Escape}5678')
  await expect.element(page.getByText('Invalid PIN'), waiting).toBeVisible()
  await userEvent.keyboard('1234')
  await gone()
  await expect.element(page.getByPlaceholder(/search/i)).toHaveValue('')
  expect(await getCurrentSession()).toMatchObject({ register_number: register?.register_number })

  // The next one starts clean.
  await page.getByRole('button', { name: 'Close register' }).click()
  await countsCash()
  await page.getByRole('button', { name: 'Close Register', exact: true }).last().click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close Register' }).click()
  await page.getByRole('button', { name: 'Done' }).click()
  await expect.element(page.getByText('Enter PIN'), waiting).toBeVisible()
  await userEvent.keyboard('{ArrowDown}5678')
  await openRegisterDialog().toBeVisible()
  await expect.element(page.getByText('Bina, count the starting cash')).toBeVisible()
})
