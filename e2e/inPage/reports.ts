import { getCurrentUserContext } from '../../app/auth/scope'
import { createExpense } from '../../app/data/expenses/expenseWrites'
import { findProductRow } from '../../app/data/products/productLookups'
import { getCurrentSession } from '../../app/data/registers/currentSession'
import { getSessionSummary } from '../../app/data/registers/summary'
import { updateReportPreferences } from '../../app/data/reports/preferences'
import { generateExchangeToken } from '../../app/data/returns/generateExchangeToken'
import { processRefund } from '../../app/data/returns/processRefund'
import { readReturnableBill } from '../../app/data/returns/returnableBill'
import { getTodayBranchSalesSummary } from '../../app/data/sales/todaySummary'
import type { SaleUpdate } from '../../app/data/sales/updateSale'
import { setScopeSource } from '../../app/storage/database/scope'
import { buildExchangeReturnRows } from '../../app/till/tokens/tokenLines'
import { pay, payOnce } from './pay'

const paid = (method: string, amount: number, amount_applied = amount) => ({ method, amount, amount_applied })

async function sell(number: string, bill: SaleUpdate): Promise<string> {
  const id = `${number}${crypto.randomUUID()}`
  await payOnce(id, async () => ({ ...bill, _registerSession: await getCurrentSession() }))
  return id
}

async function oneBack(local_id: string) {
  const [line] = (await readReturnableBill({ local_id }))?.lines ?? []
  return {
    local_id: crypto.randomUUID(),
    sale: { local_id },
    choices: line ? [{ ...line, quantity: 1 }] : [],
  }
}

const services = {
  hasProduct: async (id: number) => Boolean(await findProductRow(id)),

  /** A soap costs 100 and sells at 150, a tea 300 and 500. */
  async tradeForADay(soapId: number, teaId: number): Promise<void> {
    const soap = (quantity: number) => ({
      product_id: soapId,
      product_name: 'Soap',
      item_code: 'S1',
      category_name: 'Bath',
      quantity,
      unit_price: 150,
      cost_price: 100,
    })
    const tea = (quantity: number) => ({
      product_id: teaId,
      product_name: 'Tea',
      item_code: 'T1',
      category_name: 'Drinks',
      quantity,
      unit_price: 500,
      cost_price: 300,
    })
    await sell('DISCNT', { items: [soap(4)], discount_amount: 50, payments: [paid('cash', 1000, 550)] })
    const split = await sell('SPLIT2', {
      items: [tea(2)],
      tax_amount: 80,
      payments: [paid('cash', 480), paid('card', 600)],
    })
    await sell('CREDIT', {
      items: [tea(1)],
      customer_name: 'Nimal Wickramasinghe',
      payments: [paid('credit_sale', 500)],
    })
    const edited = await sell('EDITED', { items: [soap(1)], payments: [paid('cash', 150)] })
    await pay(
      { commit_id: crypto.randomUUID(), kind: 'update', sale_id: edited },
      { is_edited_sale: true, items: [soap(3)], payments: [paid('cash', 450)] },
    )
    await processRefund(await oneBack(edited))
    const token = await generateExchangeToken(await oneBack(split))
    await sell('SWAPPD', {
      items: [soap(4), ...buildExchangeReturnRows(token)],
      is_exchange: true,
      payments: [paid('cash', 100)],
    })
    await createExpense({ category: 'Transport', amount: 120, notes: 'van to town' })
  },

  /** Today's sales as the home page and the register work them out. */
  async salesElsewhere() {
    const session = await getCurrentSession()
    return [
      (await getTodayBranchSalesSummary()).total,
      session && (await getSessionSummary(session))?.totalSalesAmount,
    ]
  },

  prefer: updateReportPreferences,
}

setScopeSource(getCurrentUserContext)
Reflect.set(window, 'reportServices', services)
