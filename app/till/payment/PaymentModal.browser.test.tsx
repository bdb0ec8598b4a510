import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { shop } from '../../data/products/testing'
import { show } from '../../ui/testing'
import { putOnTop } from '../cart/bill'
import { buildQuickItemLine } from '../cart/newLines'
import { openLayer } from '../screen/openLayers'
import { changeBill, createTillStore } from '../screen/tillStore'
import { PaymentModal } from './PaymentModal'
import { payBill } from './payBill'

vi.mock('./payBill', () => ({ payBill: vi.fn() }))

test('the cash key takes nothing while too little is typed', async () => {
  const till = createTillStore({ id: 7, ...shop })
  changeBill(till, bill => putOnTop(bill, buildQuickItemLine('Soap', 100)))
  openLayer(till, 'payment')
  show(<PaymentModal till={till} />)
  for (const amount of ['50', '500']) {
    await page.getByLabelText('Paid Amount').fill(amount)
    await page.getByRole('button', { name: 'Cash' }).click()
  }
  await expect.poll(() => payBill).toHaveBeenCalledOnce()
  expect(payBill).toHaveBeenCalledWith(till, expect.objectContaining({ tenderCents: 50_000 }))
})
