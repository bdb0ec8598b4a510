import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { shop, signIn } from '../../auth/testing'
import { getSelectedCashRegisterNumber } from '../../data/selectedCashier'
import { fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { CashRegistryView } from './CashRegistryView'

const waiting = { timeout: 10_000 }
afterEach(() => vi.restoreAllMocks())

test('whoever counts blind reads the figures of closed registers only, and changes the past only as he may', async () => {
  localStorage.clear()
  await withoutOfflineDB()
  signIn({ role: 'staff', is_owner: false })
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  const grant = { business_user_id: 40, module: 'cash_registry' }
  const drawer = { ...shop, cashier_id: 9, opening_balance: 1000 }
  await fill({
    tables: [
      row('business_users', 40, { user_id: 7, role: 'staff', is_active: true }),
      row('user_permissions', 41, { ...grant, action: 'view_sales_summary', is_granted: false }),
      row('user_permissions', 42, { ...grant, action: 'recall', is_granted: true }),
      row('cash_registers', 1, {
        ...drawer,
        ...{ register_number: 'REG-1', status: 'closed', actual_balance: 1500 },
        ...{ expected_balance: 1600, cash_from_sales: 600 },
        ...{ opened_at: '2026-03-01T04:00:00.000Z', closed_at: '2026-03-01T12:00:00.000Z' },
        deleted_entries: [{ amount: 700, reason: 'Payment of Sunil', notes: 'Deleted by Nimal' }],
        count_changes: [
          { by_name: 'Nimal', cash_count: 1450, before: { closing_notes: null, closing_cash: 1000 } },
          { by_name: 'Asha', cash_count: 1400, before: { status: 'closed', closing_cash: 1450 } },
          { cash_count: 1500, before: { closing_notes: '', actual_balance: 1450, closing_cash: 1450 } },
          { by_name: 'Asha', cash_count: 1500, before: { closing_notes: '', closing_cash: 1500 } },
        ],
      }),
      row('cash_registers', 2, {
        ...drawer,
        ...{ register_number: 'REG-2', status: 'open', opened_at: '2026-03-02T04:00:00.000Z' },
        ...{ expected_balance: 1777, cash_from_sales: 777 },
      }),
    ],
  })
  show(<CashRegistryView />)
  await expect.element(page.getByText('Register Open'), waiting).toBeVisible()
  const changed = 'was Rs. 1,000 · changed by Nimal\nwas Rs. 1,450 · changed by somebody'
  expect(document.body.textContent).toContain(`Actual Counted AmountRs. 1,500${changed}Cash in Hand`)
  expect(document.body.textContent).not.toMatch(/777|Expected/)
  expect(document.body.textContent).toMatch(/Reprint X-Report.*Cash From SalesRs. 600.*ShortRs. 100/s)
  expect(getSelectedCashRegisterNumber()).toBeNull()

  await page.getByRole('button', { name: 'View report' }).last().click()
  await page.getByRole('button', { name: 'Recall to POS' }).click()
  await page.getByRole('button', { name: 'Recall & open POS' }).click()
  await expect.element(page.getByRole('alert'), waiting).toHaveTextContent('Reconnect to the internet')
  expect(document.body.textContent).toContain(`Actual Counted Amount${changed}Rs. 1,500`)
  expect(document.body.textContent).toMatch(
    /Expected BalanceRs. 1,600.*Summary \(Report\).*Payment of Sunil.*Deleted by NimalRs. 700/s,
  )
  expect(document.body.textContent).not.toContain('Edit cash count')
})
