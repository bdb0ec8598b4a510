/*
 * Runs an edit of a bill against a filled offline database and checks which stock lines follow the
 * bill to its new supplier. The ledger is loaded before and after, and the raw stores are compared
 * at the end, because the ledger alone would not show the lines that must stay.
 */
import { beforeEach, expect, test } from 'vitest'
import { shop, signIn } from '../../auth/testing'
import { contents, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { loadSupplierBillLedger } from './billLedger'
import { editSupplierBill } from './editBill'
import { createSupplier } from './supplierWrites'

const line = (id: number, fields: object) => ({
  ...shop,
  pk: `stock_movement:${id}`,
  id,
  server_id: id,
  product_id: 1,
  movement_type: 'in',
  quantity: 2,
  cost: 100,
  supplier_id: 7,
  supplier_local_id: 'acme',
  ...fields,
})

beforeEach(async () => {
  await withoutOfflineDB()
  signIn()
  await fill({
    tables: [
      row('suppliers', 7, { supplier_name: 'Acme', local_id: 'acme' }),
      row('supplier_bills', 3, { local_id: 'bill', supplier_id: 7, bill_amount: 1000 }),
    ],
    products: [{ ...shop, pk: 'product:1', id: 1, server_id: 1, product_name: 'Soap', supplier_id: 7 }],
    stock_movements: [
      line(1, { bill_id: 3, supplier_bill_local_id: 'bill' }),
      line(2, { supplier_bill_local_id: 'bill' }),
      line(3, { bill_id: '3', movement_type: 'out', quantity: 1 }),
      line(4, { bill_id: 4 }),
      line(5, { bill_id: 3, deleted_at: '2026-08-01T00:00:00.000Z' }),
    ],
  })
})

test('a bill takes its goods along to a supplier whom the server does not know yet; removals stay', async () => {
  const before = await loadSupplierBillLedger({ local_id: 'bill' })
  expect(before).toMatchObject({ supplier: { id: 7 }, summary: { totalCost: 400, removedCost: 100 } })
  const silva = await createSupplier({ supplier_name: 'Silva' })
  if (before) await editSupplierBill(before.bill, { bill_amount: 400 }, silva)

  expect(await loadSupplierBillLedger({ id: 3 })).toMatchObject({
    supplier: { supplier_name: 'Silva' },
    summary: { totalCost: 400, status: 'COMPLETED' },
  })
  // Silva has no server id yet, so the old 7 must give way to null and not stay beside his local
  // id.
  const moved = { supplier_id: null, supplier_local_id: silva.local_id }
  const { stock_movements, products } = await contents()
  const stayed = { supplier_id: 7 }
  expect(stock_movements).toMatchObject([moved, moved, stayed, stayed, stayed])
  // The product received on the bill changes its supplier as well.
  expect(products).toMatchObject([moved])
})
