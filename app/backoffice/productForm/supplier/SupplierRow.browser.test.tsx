import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { signIn } from '../../../auth/testing'
import { listRecords } from '../../../data/records/listRecords'
import { createLocalSupplierBill } from '../../../data/suppliers/bills'
import { editSupplierBill } from '../../../data/suppliers/editBill'
import { createSupplier } from '../../../data/suppliers/supplierWrites'
import { withoutOfflineDB } from '../../../storage/testing'
import { show } from '../../../ui/testing'
import { createProductFormStore, ProductFormContext } from '../state/store'
import { chooseSupplier } from './choice'
import { SupplierRow } from './SupplierRow'

test('a bill that is given to another supplier while its goods are entered stays chosen, with the right one', async () => {
  await withoutOfflineDB()
  signIn()
  const [acme, silva] = [
    await createSupplier({ supplier_name: 'Acme' }),
    await createSupplier({ supplier_name: 'Silva' }),
  ]
  await createLocalSupplierBill({
    supplier_local_id: acme.local_id,
    bill_date: '2026-08-01',
    bill_amount: 1250,
  })
  const form = createProductFormStore({})
  await chooseSupplier(form, acme)
  show(
    <ProductFormContext value={form}>
      <SupplierRow />
    </ProductFormContext>,
  )
  const bill = page.getByRole('combobox', { name: 'Supplier Bill' })
  await expect.element(bill).toHaveTextContent('1,250')

  const [stored] = await listRecords('supplier_bills')
  if (stored) await editSupplierBill(stored, {}, silva)
  await expect.element(page.getByRole('combobox', { name: 'Supplier', exact: true })).toHaveValue('Silva')
  await expect.element(bill).toHaveTextContent('1,250')
  expect(form.getState().supplierId).toBe(silva.local_id)
})
