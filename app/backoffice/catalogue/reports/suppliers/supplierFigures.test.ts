/*
 * Runs a small made-up trade through sumTrade, sumStockInSteps and buildSupplierReportRows, and
 * checks the rows that come out at the end. Most of the records are there for one rule each, such
 * as a refund, a held bill or a supplier without a name. Input amounts are in rupees, expected
 * ones in cents.
 */
import { expect, test } from 'vitest'
import { sumTrade } from '../../../../data/reports/suppliers/trade'
import { runInSlices } from '../../../../storage/database/pacing'
import { buildSupplierReportRows, sumStockInSteps } from './supplierFigures'

/**
 * One record to a portion, so the sums have to carry over from one portion to the next.
 */
async function* inPortions<One>(all: One[]) {
  for (const one of all) yield [one]
}

test('goods count for the supplier that they name, else for that of their product, without what came back', async () => {
  // 7 and '7' must meet as one supplier, and 'Acme' must win over the placeholder name. The
  // average cost of 0 stands, and the cost price of 9 is not used: 4 × 50 + 1 × 0 = 200.
  const products = [
    { id: 1, supplier_id: 7, supplier_name: 'Supplier #7', stock: 4, average_cost: 50, selling_price: 100 },
    { id: 2, supplier_id: '7', supplier_name: 'Acme', stock: 1, average_cost: 0, cost_price: 9 },
    { local_id: 'new', supplier_local_id: 'offline', stock: 2 },
    { id: 4 },
  ]
  const line = { product_id: 1, quantity: 2, line_total: 200, line_cost: 100 }
  const uncounted = [{ status: 'Refunded' }, { status: 'void' }, { is_held: true }]
  // Acme keeps 2 + 2 − 1 = 3 pieces for 200 + 200 − 100 = 300. The cost of the returned piece is
  // taken off again, so the profit is 100 + 100 − 50 = 150. The two bills share the number A and
  // still count as two.
  const sales = [
    {
      sale: { sale_number: 'A' },
      lines: [line, { ...line, item_code: 'CHARGE' }, { ...line, supplier_id: 9 }],
    },
    { sale: { sale_number: 'A' }, lines: [line, { ...line, quantity: -1, line_total: -100, line_cost: 50 }] },
    {
      sale: { sale_number: 'B' },
      lines: [{ ...line, product_id: null, source_product_id: 'new', line_total: 150 }],
    },
    { sale: { sale_number: 'C', total_amount: 200, is_refund: true }, lines: [{ ...line, is_refund: true }] },
    {
      sale: { sale_number: 'Refund-C', total_amount: -200, is_refund: true },
      lines: [{ ...line, item_code: 'REFUND', quantity: -2, line_total: -200 }],
    },
    ...uncounted.map(sale => ({ sale, lines: [line] })),
  ]
  // Two of these count for Acme: 5 × 50 = 250 and five free pieces at no cost. Goods going out and
  // goods returned by a customer are not deliveries.
  const stockIn = { pk: '', product_id: 1, movement_type: 'in', quantity: 5, cost: 50 }
  const movements = [
    stockIn,
    { ...stockIn, is_free_issue: true, free_issue_free_qty: 5, created_at: '2026-03-01T09:30:00.000Z' },
    { ...stockIn, movement_type: 'out' },
    { ...stockIn, notes: 'Refund #REF-1 - Soap - Stock returned to inventory' },
    { ...stockIn, product_id: 'new', cost: 1 },
  ]
  const trades = await sumTrade(
    { sales: inPortions(sales), movements: inPortions(movements), billOf: () => '' },
    products,
  )
  const names = new Map([['offline', 'Tea House']])
  // toMatchObject compares just the fields named here, but the number and order of the rows must
  // agree.
  const suppliers = await runInSlices(sumStockInSteps(products))
  expect(buildSupplierReportRows(suppliers, trades, names)).toMatchObject([
    {
      name: 'Acme',
      stock: { quantity: 5, cost: 200_00, sale: 400_00 },
      added: { quantity: 10, cost: 250_00, count: 2 },
      lines: { added: [{ isFree: true }, { isFree: false }] },
      sold: { quantity: 3, value: 300_00, profit: 150_00, count: 2 },
    },
    { name: 'Supplier #9', stock: { quantity: 0 }, sold: { value: 200_00 } },
    { name: 'Tea House', added: { cost: 5_00 }, sold: { value: 150_00 } },
    { name: 'No supplier' },
  ])
})
