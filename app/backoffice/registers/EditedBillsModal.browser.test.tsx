import '../../ui/ui.css'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { signIn } from '../../auth/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { EditedBillsModal } from './EditedBillsModal'

test('an edited bill stands beside what it was, also when only the summary has it', async () => {
  await withoutOfflineDB()
  signIn()
  const bill = {
    sale_number: 'A1',
    created_at: '2026-03-01T04:00:00.000Z',
    total_amount: 100,
    discount_amount: 20,
    items: [{ product_name: 'Soap', quantity: 1, line_total: 100, discount_amount: 20 }],
    original_bill_data: JSON.stringify({ total: 300, cart: [{ name: 'Soap', qty: 3, line_total: 300 }] }),
  }
  show(<EditedBillsModal bills={[bill]} onClose={() => {}} />)
  await page.getByRole('button', { name: 'Rs. 100' }).click()
  const side = (name: string) => expect.element(page.getByRole('region', { name }), { timeout: 10_000 })
  await side('Edited Bill (Current)').toHaveTextContent(/SubtotalRs. 120Discount−Rs. 20TotalRs. 100.*Qty: 1/)
  await side('Original Bill (Before Edit)').toHaveTextContent(/TotalRs. 300.*Qty: 3/)
})
