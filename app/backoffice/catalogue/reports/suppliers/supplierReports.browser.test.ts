/*
 * Runs sales, refunds, an edit and an exchange through the data functions on one product of one
 * supplier. The supplier's figures and the sales summary are then read separately, and both must
 * come to the same profit. The steps build on each other: a register must be open before a sale
 * names it, and a bill must be sold before a part of it can be chosen for return.
 */
import { expect, test } from 'vitest'
import { sumOf, toCents } from '../../../../../common/money'
import { newLocalId } from '../../../../../common/records/ids'
import { summarizeSalesTotals } from '../../../../../common/sale/classification'
import type { SalePayload } from '../../../../../common/sale/records'
import { refundAmountCents } from '../../../../../common/sale/returnValue'
import { openRegister } from '../../../../data/registers/openRegister'
import { readSupplierTrade } from '../../../../data/reports/readSupplierTrade'
import { generateExchangeToken } from '../../../../data/returns/generateExchangeToken'
import { processRefund } from '../../../../data/returns/processRefund'
import { readReturnableBill } from '../../../../data/returns/returnableBill'
import { createSale } from '../../../../data/sales/createSale'
import { getLocalSales } from '../../../../data/sales/salesLists'
import { openShop } from '../../../../data/sales/testing'
import { updateSale } from '../../../../data/sales/updateSale'
import { createStockAdjustment } from '../../../../data/stock/recordMovement'
import { fill, row } from '../../../../storage/commits/testing'

const soap = (quantity: number) => ({
  product_id: 7,
  product_name: 'Soap',
  quantity,
  unit_price: 100,
  cost_price: 60,
})

test('suppliers earn what the reports say, and deliver nothing that a customer brings back', async () => {
  await openShop()
  const cash_register_id = String((await openRegister({ openingCash: 5000 })).register_number)
  // Starts with no stock, so that the 100 pieces added next are the one delivery. Pieces that come
  // back must not raise that number.
  await fill({ products: [row('product', 7, { stock: 0, average_cost: 60, supplier_id: 3 })] })
  await createStockAdjustment(7, 'add', 100, { cost: 60, supplier_id: 3 })

  const sell = (bill: SalePayload) =>
    createSale({ sale_number: newLocalId().slice(0, 6), cash_register_id, ...bill })
  // Reads the bill as it can be returned at this moment and takes its first line, in the wanted
  // quantity. The amount is worked out from the bill as well as the line.
  async function choose(sale: { local_id?: string | null }, quantity: number) {
    const bill = await readReturnableBill(sale)
    const [line] = bill?.lines ?? []
    if (!bill || !line) throw new Error('No such line')
    const choices = [{ ...line, quantity }]
    return { local_id: newLocalId(), sale, choices, amountCents: refundAmountCents(bill, choices) }
  }
  const taxed = await sell({ items: [soap(10)], discount_amount: 100, tax_amount: 90 })
  await processRefund(await choose(taxed, 3))
  await processRefund(await choose(await sell({ items: [soap(2)] }), 2))
  const edited = await sell({ items: [soap(4)] })
  // The edit has to replace the four pieces first sold. Were both versions counted, this bill
  // would give 5 instead of 1.
  await updateSale(edited.local_id, { items: [soap(1)], discount_amount: 5 })
  const { token_id, amount } = await generateExchangeToken(await choose(await sell({ items: [soap(2)] }), 1))
  // The returned piece goes into the new bill as a line with a negative price, though its quantity
  // is a positive 1. It still has to count as one piece less: 5 - 1 = 4.
  const back = { ...soap(1), unit_price: -amount, item_code: 'EXCH-RETURN', exchange_token_id: token_id }
  await sell({ items: [soap(5), back] })

  const trades = await readSupplierTrade()
  const { grossProfit } = summarizeSalesTotals(await getLocalSales())
  // Trade sums are in cents while the summary's profit is not, hence `toCents` on one side only.
  expect(sumOf([...trades.values()], trade => trade.sold.profit)).toBe(toCents(grossProfit))
  // 10 - 3, 2 - 2, 1 in place of 4, 2, and 5 - 1.
  expect(trades.get('3')).toMatchObject({ added: { quantity: 100, cost: 600_000 }, sold: { quantity: 14 } })
})
