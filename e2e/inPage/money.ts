/*
 * Carries out the money steps of a test through the app's data functions, with customers and
 * accounts found by name and bills and steps told apart by ids. Bills go through payOnce, which
 * asks for lines and payments only when the bill id is not paid yet. Payments, transfers and
 * expenses keep their step id in the notes, where the guard against a second run looks for it, and
 * the two corrections find their record by the same note. Drawers are closed with a count of FLOAT
 * plus the takings, and figures reads back the resulting balances.
 */
import { getCustomerDue } from '../../app/data/customers/balances'
import { createCustomerPayment, updateCustomerPayment } from '../../app/data/customers/customerPayments'
import { createCustomer } from '../../app/data/customers/customerWrites'
import { listCustomers } from '../../app/data/customers/findCustomers'
import { createEmployee } from '../../app/data/employees/employeeWrites'
import { createExpense } from '../../app/data/expenses/expenseWrites'
import { createAccount, listLocalAccounts } from '../../app/data/ledger/accounts'
import { createLocalTransactions, editLocalTransaction } from '../../app/data/ledger/transactions'
import { findOrCreateCategory } from '../../app/data/products/categories'
import { keyOf, linkTo } from '../../app/data/records/links'
import { listRecords } from '../../app/data/records/listRecords'
import { saveRecords } from '../../app/data/records/saveRecords'
import { closeRegister } from '../../app/data/registers/closeRegister'
import { getAllOpenRegisters, getCurrentSession } from '../../app/data/registers/currentSession'
import { linkPaymentMethodToAccount } from '../../app/data/registers/methodAccounts'
import { openRegister } from '../../app/data/registers/openRegister'
import { getLocalPaymentMethods } from '../../app/data/registers/paymentMethods'
import { getAllExchangeTokens } from '../../app/data/returns/exchangeTokens'
import { createLocalSupplierBill } from '../../app/data/suppliers/bills'
import { refreshVoucherSnapshot } from '../../app/data/vouchers/refreshVouchers'
import { findLocalVoucher } from '../../app/data/vouchers/voucherCopy'
import { bulkCreateGiftVouchers } from '../../app/data/vouchers/vouchers'
import { buildExchangeReturnRows } from '../../app/till/tokens/tokenLines'
import { toLedgerPaymentMethod } from '../../common/ledger/vocabulary'
import { Refusal } from '../../common/refusal'
import { formatBusinessDateYmd } from '../../common/time/time'
import { DEFAULT_VOUCHER_EXPIRY } from '../../common/vouchers/expiry'
import { buildGiftVoucherSaleLine, collectGiftVoucherSales } from '../../common/vouchers/saleLines'
import { listAccountsWithBalances } from './accountBalances'
import { counterServices, FLOAT } from './counter'
import { payOnce } from './pay'

/** These bills move no stock. */
const service = (amount: number) => ({
  product_name: 'Repair',
  is_quick_item: true,
  quantity: 1,
  unit_price: amount,
})
const cash = (amount: number) => ({ method: 'cash', amount })

/**
 * The match is exact and the first one wins, so a test has to give each customer a name of his
 * own. Undefined means that this device does not have him.
 */
const findCustomer = async (name: string) => (await listCustomers()).find(one => one.customer_name === name)
const findAccount = async (name: string) => (await listLocalAccounts()).find(one => one.account_name === name)

/** Another till may close the register between the look at it and the write. */
async function unlessRefused(write: Promise<unknown>): Promise<boolean> {
  try {
    await write
    return true
  } catch (error) {
    // A refusal is an answer and becomes false. Any other error goes on to the caller, so that a
    // real failure is not taken for a step that did nothing.
    if (error instanceof Refusal) return false
    throw error
  }
}

/**
 * What the random test does with dues, vouchers, accounts and drawers. A step that is taken again with its id does
 * nothing; one that answers false has done nothing, because this device does not have what it needs.
 */
export const moneyServices = {
  async addCustomer(name: string): Promise<void> {
    if (!(await findCustomer(name))) await createCustomer({ customer_name: name })
  },

  // The bill is 10 larger than the credit. For an amount of 250 the line costs 260, and 10 in cash
  // with 250 on credit pay for it exactly.
  sellOnCredit: (billId: string, name: string, amount: number) =>
    payOnce(billId, async () => {
      const customer = await findCustomer(name)
      if (!customer) return null
      const payments = [cash(10), { method: 'credit_sale', amount }]
      // A customer without an id yet is named by his local one in both fields, so the sale can be
      // linked to him before the server knows him.
      const ids = { customer_id: customer.id ?? customer.local_id, customer_local_id: customer.local_id }
      return { ...ids, items: [service(amount + 10)], payments }
    }),

  async takePayment(stepId: string, name: string, amount: number): Promise<boolean> {
    // The note is the only trace of the step id on a payment. If it is found, the money was taken
    // before, and the answer is true without a second payment.
    if ((await listRecords('customer_payments')).some(({ notes }) => notes === stepId)) return true
    const customer = await findCustomer(name)
    const payment = { amount, notes: stepId, link_register: true }
    if (customer) await createCustomerPayment({ customer_id: customer, ...payment })
    return customer !== undefined
  },

  // The service costs 10 more than the token, and the only payment is 10 in cash. With a token of
  // 300 the line costs 310, and the rows built from the token have to cover the other 300.
  spendToken: (billId: string, tokenId: string) =>
    payOnce(billId, async () => {
      const token = (await getAllExchangeTokens()).find(({ local_id }) => local_id === tokenId)
      if (!token) return null
      return { items: [service(token.amount + 10), ...buildExchangeReturnRows(token)], payments: [cash(10)] }
    }),

  // Gives back the codes, by which sellVoucher and spendVoucher find the vouchers again.
  makeVouchers: async (quantity: number, value: number) =>
    (await bulkCreateGiftVouchers({ quantity, value })).map(({ code }) => code),

  sellVoucher: (billId: string, code: string) =>
    payOnce(billId, async () => {
      const voucher = await findLocalVoucher(code)
      // An unknown code gives undefined here, which is not 'unsold' either, so a missing voucher
      // and one that was sold before both end in null and payOnce answers false.
      if (voucher?.status !== 'unsold') return null
      // The sale line and the list of vouchers sold come from the same items, and the cash is the
      // voucher's initial value.
      const items = [buildGiftVoucherSaleLine(voucher, DEFAULT_VOUCHER_EXPIRY)]
      return {
        items,
        gift_voucher_sales: collectGiftVoucherSales(items),
        payments: [cash(voucher.initial_value)],
      }
    }),

  spendVoucher: (billId: string, code: string, amount: number) =>
    payOnce(billId, async () => {
      // A voucher that is not here counts as a balance of 0. The whole balance may be spent: with
      // 500 left, 500 passes and 501 gives null.
      if (((await findLocalVoucher(code))?.balance ?? 0) < amount) return null
      return { items: [service(amount)], payments: [{ method: 'gift_voucher', amount, voucher_code: code }] }
    }),

  refreshVouchers: () => refreshVoucherSnapshot(),

  /** The close of a register books its cash from then on, and each payment by card is booked at once. */
  async linkMethods(): Promise<boolean> {
    const account = await findAccount('Cash')
    const methods = (await getLocalPaymentMethods()).filter(one => ['cash', 'card'].includes(one.method_code))
    // Checked for both methods before the first link is written. One method without a server_id,
    // or no Cash account, leaves everything as it was.
    if (!account || methods.some(({ server_id }) => !server_id)) return false
    for (const method of methods) await linkPaymentMethodToAccount(method, keyOf(account))
    return true
  },

  async addAccount(name: string): Promise<void> {
    if (!(await findAccount(name))) await createAccount({ account_name: name, opening_balance: 0 })
  },

  async transfer(stepId: string, name: string, amount: number): Promise<boolean> {
    // The same guard as in takePayment, on the notes of the ledger's transactions.
    if ((await listRecords('transactions')).some(({ notes }) => notes === stepId)) return true
    const [from, to] = await Promise.all([findAccount('Cash'), findAccount(name)])
    // Both ends must be known before anything is written, or the transfer would be linked to one
    // account only.
    if (!from || !to) return false
    const accounts = { ...linkTo('from_account_id', from), ...linkTo('to_account_id', to) }
    const how = { type: 'Transfer', status: 'Completed', payment_method: 'Cash' }
    await createLocalTransactions([
      { ...accounts, ...how, date: formatBusinessDateYmd(), amount, notes: stepId },
    ])
    return true
  },

  // The name in second place is not used. It keeps the parameters in the order of correctTransfer,
  // so both can be called with the same four arguments.
  async correctPayment(stepId: string, _: string, amount: number, payment_method: string): Promise<boolean> {
    const payment = (await listRecords('customer_payments')).find(({ notes }) => notes === stepId)
    const payment_date = '2026-01-05'
    if (payment) await updateCustomerPayment(payment, { amount, payment_method, payment_date })
    return payment !== undefined
  },

  /** Also into another account. */
  async correctTransfer(stepId: string, name: string, amount: number, method: string): Promise<boolean> {
    const transfer = (await listRecords('transactions')).find(({ notes }) => notes === stepId)
    const to = await findAccount(name)
    if (!transfer || !to) return false
    // The ledger has its own words for the methods, so the method is translated here, while
    // correctPayment passes it on as it came.
    const payment_method = toLedgerPaymentMethod(method)
    // The account that the money comes from is not among the changes and stays Cash. The fixed
    // date moves the transfer away from the day it was made on.
    const changes = { ...linkTo('to_account_id', to), amount, payment_method, date: '2026-01-05' }
    await editLocalTransaction(transfer, changes)
    return true
  },

  async payExpense(stepId: string, amount: number): Promise<boolean> {
    if ((await listRecords('expenses')).some(({ notes }) => notes === stepId)) return true
    // Comes before the expense, so that there is a drawer to pay it from. A refusal of the opening
    // itself is not caught; only one of the expense turns into false.
    await openRegister({ openingCash: FLOAT })
    return unlessRefused(createExpense({ category: 'Others', amount, notes: stepId }))
  },

  /** Out of the open register, to somebody who is hired for it. */
  async paySalary(name: string, amount: number): Promise<void> {
    // There is no step id here. Each call hires another employee and pays another salary, so a
    // caller must not repeat it for the same step.
    const { id, local_id } = await createEmployee({ name })
    const payee = { id, local_id, name }
    await createExpense({ category: 'Salary', payee, amount, notes: '' })
  },

  /** Goods that were delivered on a bill, in a category of their own. */
  async addDelivery(supplier_name: string, bill_amount: number): Promise<void> {
    await findOrCreateCategory({ category_name: supplier_name })
    // The supplier is created without a look for the name, so a second call with it makes a second
    // supplier and a second bill.
    const supplier = await saveRecords(records => records.create('suppliers', { supplier_name }))
    await createLocalSupplierBill({
      ...linkTo('supplier_id', supplier),
      bill_date: formatBusinessDateYmd(),
      bill_amount,
    })
  },

  async closeDay(takings: number): Promise<void> {
    const register = await getCurrentSession()
    // Takings are counted on top of the opening cash. Without an open register nothing happens,
    // and a refusal is passed over, since the caller is not told either way.
    if (register) await unlessRefused(closeRegister({ register, countedCash: FLOAT + takings }))
  },

  /** The drawer of whoever was last at work, also when another one was chosen since. */
  async closeLeftOpen(takings: number): Promise<void> {
    // Takes the first of all open registers instead of the current session. Unlike in closeDay, a
    // refusal to close it reaches the caller.
    const [register] = await getAllOpenRegisters()
    if (register) await closeRegister({ register, countedCash: FLOAT + takings })
  },

  /** By name or code. An account has the balance that its records give, and the stored one. */
  async figures(customers: string[], vouchers: string[]) {
    // Has to finish before the vouchers are read below, because findLocalVoucher looks into the
    // copy that this renews.
    await refreshVoucherSnapshot()
    // Reads all names at once and gives an object keyed by name. A voucher that is not here keeps
    // its key, with undefined as its value.
    const each = async (names: string[], read: (name: string) => Promise<unknown>) =>
      Object.fromEntries(await Promise.all(names.map(async name => [name, await read(name)])))
    const accounts = await listAccountsWithBalances()
    return {
      drawers: await counterServices.drawers(),
      dues: await each(customers, async name => getCustomerDue((await findCustomer(name)) ?? name)),
      vouchers: await each(vouchers, async code => (await findLocalVoucher(code))?.balance),
      accounts: Object.fromEntries(
        accounts.map(one => [one.account_name, [one.balance, one.current_balance]]),
      ),
    }
  },
}
