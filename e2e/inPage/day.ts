/*
 * Puts a day's money movements on the window as dayServices: sales, refunds, expenses, and the
 * accounts that payment methods feed. The calls write through the app's own data functions, so a
 * test sees the records a real drawer would leave. Accounts and methods are named by the caller
 * and looked up on this device; the id that sell returns is what refund takes.
 */
import { getCurrentUserContext } from '../../app/auth/scope'
import { quickCreateCustomer } from '../../app/data/customers/customerWrites'
import { createExpense } from '../../app/data/expenses/expenseWrites'
import { listLocalAccounts } from '../../app/data/ledger/accounts'
import { keyOf } from '../../app/data/records/links'
import { getCurrentSession } from '../../app/data/registers/currentSession'
import {
  linkPaymentMethodToAccount,
  saveCashExtraLedgerAccounts,
  setPaymentMethodCommission,
} from '../../app/data/registers/methodAccounts'
import { getAllLocalPaymentMethods } from '../../app/data/registers/paymentMethods'
import { processRefund } from '../../app/data/returns/processRefund'
import { readReturnableBill } from '../../app/data/returns/returnableBill'
import { createSale } from '../../app/data/sales/createSale'
import { setTillSession } from '../../app/data/sales/tillSession'
import { setScopeSource } from '../../app/storage/database/scope'
import { newLocalId } from '../../common/records/ids'

/**
 * The price of one piece, from which quantities follow: an amount of 250 is sold or returned as
 * 2.5 pieces.
 */
const PRICE = 100

async function methodOf(code: string) {
  // Throws when the method is absent, so a test stops at the cause and not at a wrong balance
  // later.
  const method = (await getAllLocalPaymentMethods()).find(({ method_code }) => method_code === code)
  if (!method) throw new Error(`This device does not have the method ${code}.`)
  return method
}

async function accountKeyOf(name: string) {
  return keyOf((await listLocalAccounts()).find(({ account_name }) => account_name === name) ?? {})
}

/** What goes through a drawer between its opening and its close. */
const services = {
  async link(code: string, account: string, commissionPercent: number): Promise<void> {
    await linkPaymentMethodToAccount(await methodOf(code), await accountKeyOf(account))
    // The method is looked up again, so the commission is set on the record as the link has just
    // left it.
    await setPaymentMethodCommission(await methodOf(code), commissionPercent)
  },

  async setAside(account: string, fixed_amount: number): Promise<void> {
    const flags = { deduct_salary: false, deduct_supplier_payment: false }
    const extra = { accountKey: await accountKeyOf(account), fixed_amount, ...flags }
    await saveCashExtraLedgerAccounts(await methodOf('cash'), [extra])
  },

  async sell(product_id: number, amount: number, method: string, customer_name?: string): Promise<string> {
    const { user_id: id, business_id, branch_id } = await getCurrentUserContext()
    // Without a name, or with an empty one, the sale has no customer; otherwise one is created
    // through the quick form's function and tied to the sale by its local id.
    const buyer =
      customer_name && (await quickCreateCustomer({ customer_name }, { id, business_id, branch_id }))
    const sale = await createSale({
      items: [{ product_id, quantity: amount / PRICE, unit_price: PRICE }],
      payments: [{ method, amount }],
      ...(buyer && { customer_name, customer_local_id: buyer.customer.local_id }),
    })
    return String(sale.local_id)
  },

  async refund(local_id: string, amount: number): Promise<void> {
    const { lines = [] } = (await readReturnableBill({ local_id })) ?? {}
    // Each line gets the full quantity, which suits the bills of sell with their single line: 200
    // returns 2 pieces. On a bill of several lines the amount would count once for each.
    const choices = lines.map(line => ({ ...line, quantity: amount / PRICE }))
    // A new id each time makes every call a refund of its own, not a repeat.
    await processRefund({ local_id: newLocalId(), sale: { local_id }, choices })
  },

  async payExpense(amount: number, notes: string, photo: string): Promise<void> {
    await createExpense({ category: 'Others', amount, notes, photos: [photo] })
  },
}

setScopeSource(getCurrentUserContext)
// Sales take the open register from here, so it has to be set before the first call to sell.
setTillSession({ getRegisterSession: getCurrentSession, getCashierName: () => null })
Reflect.set(window, 'dayServices', services)
