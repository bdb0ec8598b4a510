/*
 * Fills a shop with trade whose sums can be worked out by hand, and publishes the functions for it
 * on the window as reportServices. Bills go through payOnce, or through pay for an edit, while
 * refunds, exchanges, expenses and the register use the application's own data functions. Later
 * steps build on earlier ones: a return reads the bill that was sold before it, so the calls are
 * awaited in order. One scenario moves the clock back for each step, the other trades at the
 * present time.
 */
import { getCurrentUserContext } from '../../app/auth/scope'
import { createExpense } from '../../app/data/expenses/expenseWrites'
import { findProductRow } from '../../app/data/products/productLookups'
import { closeRegister } from '../../app/data/registers/closeRegister'
import { getCurrentSession } from '../../app/data/registers/currentSession'
import { openRegister } from '../../app/data/registers/openRegister'
import { getSessionSummary } from '../../app/data/registers/summary'
import { updateReportPreferences } from '../../app/data/reports/preferences'
import { generateExchangeToken } from '../../app/data/returns/generateExchangeToken'
import { processRefund } from '../../app/data/returns/processRefund'
import { readReturnableBill } from '../../app/data/returns/returnableBill'
import { getTodayBranchSalesSummary } from '../../app/data/sales/todaySummary'
import type { SaleUpdate } from '../../app/data/sales/updateSale'
import { setScopeSource } from '../../app/storage/database/scope'
import { hasUnsentChanges } from '../../app/storage/outbox/outbox'
import { buildExchangeReturnRows } from '../../app/till/tokens/tokenLines'
import { pay, payOnce } from './pay'

/**
 * The third argument is for cash that gets change: paid('cash', 1000, 550) hands over 1000 for a
 * bill of 550. Otherwise both amounts are the same.
 */
const paid = (method: string, amount: number, amount_applied = amount) => ({ method, amount, amount_applied })

async function sell(number: string, bill: SaleUpdate): Promise<string> {
  // The random part keeps ids apart when the same scenario is run again.
  const id = `${number}${crypto.randomUUID()}`
  // The session is read inside the callback, so it is looked up only when payOnce asks for the
  // bill.
  await payOnce(id, async () => ({ ...bill, _registerSession: await getCurrentSession() }))
  return id
}

/**
 * Builds a return of one piece from the first line of a bill; further lines are ignored. A bill
 * that cannot be read, or has no lines, gives empty choices. Each call makes a new return id, so
 * calling twice means two returns.
 */
async function oneBack(local_id: string) {
  const [line] = (await readReturnableBill({ local_id }))?.lines ?? []
  return {
    local_id: crypto.randomUUID(),
    sale: { local_id },
    choices: line ? [{ ...line, quantity: 1 }] : [],
  }
}

/** A soap costs 100 and sells at 150, a tea 300 and 500. */
function goodsOf(soapId: number, teaId: number) {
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
  return { soap, tea }
}

/**
 * Runs work with the global Date set back by whole days of 86,400,000 ms. Time still runs on
 * inside it. Calls must not overlap: a second one would take the shifted Date for the real one,
 * and the two would restore it in the wrong order.
 */
async function daysAgo<Result>(days: number, work: () => Promise<Result>): Promise<Result> {
  const Today = Date
  const now = () => Today.now() - days * 86_400_000
  globalThis.Date = new Proxy(Today, {
    // Only new Date() without arguments is shifted; a date built from a given value has to stay
    // that value.
    construct: (_, given) => Reflect.construct(Today, given.length > 0 ? given : [now()]),
    get: (_, name) => (name === 'now' ? now : Reflect.get(Today, name)),
  })
  // The clock is also put back when the work rejects, or everything later in this window would be
  // dated wrongly.
  return work().finally(() => {
    globalThis.Date = Today
  })
}

const services = {
  hasProduct: async (id: number) => Boolean(await findProductRow(id)),

  /** Asked on a Sunday. It turns the clock back, so the application must not run in this window. */
  async tradeSinceLastSunday(soapId: number, teaId: number): Promise<void> {
    const { soap, tea } = goodsOf(soapId, teaId)
    // Counted from a Sunday, 8 days ago is a Saturday, 7 the last Sunday, 6 Monday, 4 Wednesday, 2
    // Friday and 1 Saturday. The sale of 7 days ago thus falls just before the week that starts on
    // Monday.
    await daysAgo(8, () => openRegister({ openingCash: 0 }))
    await daysAgo(7, () => sell('BEFORE', { items: [soap(10)], payments: [paid('cash', 1500)] }))
    // Four teas are 2000, less 200 makes the 1800 paid. The id is kept for Friday's return.
    const monday = await daysAgo(6, () =>
      sell('MONDAY', {
        items: [tea(4)],
        discount_amount: 200,
        customer_name: 'Kamala',
        payments: [paid('cash', 1800)],
      }),
    )
    await daysAgo(4, async () => {
      await sell('WEDNES', { items: [soap(2)], payments: [paid('card', 300)] })
      await createExpense({ category: 'Rent', amount: 400, notes: '' })
    })
    await daysAgo(2, async () => processRefund(await oneBack(monday)))
    const register = await getCurrentSession()
    // 2850 is 1500 + 1800 in cash less 450, a quarter of Monday's discounted bill. The card sale
    // and the rent are not part of this sum.
    if (register) await daysAgo(1, () => closeRegister({ register, countedCash: 2850 }))
  },

  async tradeForADay(soapId: number, teaId: number): Promise<void> {
    const { soap, tea } = goodsOf(soapId, teaId)
    // Four soaps are 600, less 50 makes 550; of the 1000 handed over, 450 is change.
    await sell('DISCNT', { items: [soap(4)], discount_amount: 50, payments: [paid('cash', 1000, 550)] })
    // Two teas and 80 tax make 1080, paid as 480 in cash and 600 by card.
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
    // This has to follow the edit: the return is then read from the bill of three soaps, not from
    // the first one of a single soap.
    await processRefund(await oneBack(edited))
    const token = await generateExchangeToken(await oneBack(split))
    // Four soaps are 600; the tea that came back counts for 500, which leaves 100 to pay.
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
    // The first figure is the branch's, the second the register session's. Without a session the
    // second entry is empty instead of a number.
    return [
      (await getTodayBranchSalesSummary()).total,
      session && (await getSessionSummary(session))?.totalSalesAmount,
    ]
  },

  hasUnsentChanges,

  prefer: updateReportPreferences,
}

setScopeSource(getCurrentUserContext)
Reflect.set(window, 'reportServices', services)
