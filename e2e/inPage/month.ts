/*
 * Puts calls for a month of shop work on the window: stock, sales, refunds, registers, staff and
 * reports. Names are turned into records on this device first, and most steps that need a missing
 * one throw instead of going on. Loading the module also tells the storage and the till where to
 * find the user's scope and the open register, which the calls rely on. At the end, figures
 * gathers the state of the device in one flat object with phrases as keys, so that two readings
 * can be compared key by key.
 */
import { getCurrentUserContext } from '../../app/auth/scope'
import { readDirectory } from '../../app/backoffice/suppliers/directory/directory'
import { loadCustomerListStats } from '../../app/data/customers/balances'
import { createCustomer } from '../../app/data/customers/customerWrites'
import { listCustomers } from '../../app/data/customers/findCustomers'
import { getLocalEmployees } from '../../app/data/employees/employees'
import { createEmployee } from '../../app/data/employees/employeeWrites'
import { createExpense } from '../../app/data/expenses/expenseWrites'
import { createAccount, listLocalAccounts } from '../../app/data/ledger/accounts'
import { buildSalaryReport } from '../../app/data/payroll/salaryReport'
import { createProduct } from '../../app/data/products/productWrites'
import { keyOf } from '../../app/data/records/links'
import { listRecords } from '../../app/data/records/listRecords'
import { cashIn } from '../../app/data/registers/cashMovements'
import { closeRegister } from '../../app/data/registers/closeRegister'
import { getCurrentSession, getRegisterHistory } from '../../app/data/registers/currentSession'
import {
  linkPaymentMethodToAccount,
  setPaymentMethodCommission,
} from '../../app/data/registers/methodAccounts'
import { openRegister } from '../../app/data/registers/openRegister'
import { getLocalPaymentMethods } from '../../app/data/registers/paymentMethods'
import type { RegisterSession } from '../../app/data/registers/session'
import { readItems, readPeriod } from '../../app/data/reports/worker/readPeriod'
import { processRefund } from '../../app/data/returns/processRefund'
import { readReturnableBill } from '../../app/data/returns/returnableBill'
import { setTillSession } from '../../app/data/sales/tillSession'
import { createStockAdjustment } from '../../app/data/stock/recordMovement'
import { createManualTimecard } from '../../app/data/timecards/timecardWrites'
import { refreshVoucherSnapshot } from '../../app/data/vouchers/refreshVouchers'
import { findLocalVoucher } from '../../app/data/vouchers/voucherCopy'
import { bulkCreateGiftVouchers } from '../../app/data/vouchers/vouchers'
import { setScopeSource } from '../../app/storage/database/scope'
import { hasUnsentChanges } from '../../app/storage/outbox/outbox'
import { getAll } from '../../app/storage/reads/queries'
import { sumOf, toRupees } from '../../common/money'
import type { Days } from '../../common/reports/period'
import { getBusinessTimeZone } from '../../common/time/time'
import { listAccountsWithBalances } from './accountBalances'
import { payOnce } from './pay'

/**
 * Throws for an unknown name, so that a misspelt one stops the step at once instead of writing a
 * record that is linked to nothing. The match is exact, and the first row wins.
 */
const byName = <Row>(rows: readonly Row[], field: keyof Row, name: string): Row => {
  const found = rows.find(row => row[field] === name)
  if (!found) throw new Error(`This device has no ${name}.`)
  return found
}
/**
 * Deleted products stay in the store with a deleted_at. Without this filter a name could lead to
 * one of them, and figures would list them too.
 */
const products = async () => (await getAll('products')).filter(row => !row.deleted_at)
const productNamed = async (name: string) => String(byName(await products(), 'product_name', name).local_id)

/** A balance is stored, and added up from its records. Both must say the same. */
const agreed = (balance: number, stored: unknown) =>
  balance === stored ? balance : `${balance} by its records, stored as ${stored}`

/** The quick roads of the journey through a month, and the figures of a device. Everything goes by its name. */
const services = {
  addAccount: (account_name: string) => createAccount({ account_name, opening_balance: 0 }),

  /** False while the server does not know both. */
  async link(code: string, account: string, commission: number): Promise<boolean> {
    const methods = await getLocalPaymentMethods()
    // The server_id is part of the search, so a method that the server does not know yet counts as
    // missing. The same goes for the account below, and the caller can try again later.
    const method = methods.find(one => one.method_code === code && one.server_id)
    const to = (await listLocalAccounts()).find(one => one.account_name === account && one.server_id)
    if (!method || !to) return false
    await linkPaymentMethodToAccount(method, keyOf(to))
    // With a commission of 0 nothing is written, so one that was set before stays.
    if (commission) await setPaymentMethodCommission(method, commission)
    return true
  },

  async addProduct(product_name: string, selling_price: number): Promise<void> {
    await createProduct({ product_name, selling_price }, await getCurrentUserContext())
  },

  async receive(name: string, quantity: number, cost: number): Promise<void> {
    // Takes the first bill that is listed and books the goods on it and its supplier. Without a
    // bill both fields are undefined, and the goods still come in at their cost.
    const [bill] = await listRecords('supplier_bills')
    await createStockAdjustment(await productNamed(name), 'add', quantity, {
      cost,
      supplier_id: bill?.supplier_id ?? bill?.supplier_local_id,
      bill_id: bill?.id ?? bill?.local_id,
    })
  },

  /** The stock and cost of a product; nothing while this device does not have it. */
  async shelf(name: string) {
    const product = (await products()).find(({ product_name }) => product_name === name)
    // Gives the pair of stock and average cost. This one does not use byName, because a caller may
    // ask before the product has arrived, and undefined is a fair answer then.
    return product && [product.stock, product.average_cost]
  },

  // The pieces are the total that was counted and not a difference: the mode is 'set', where
  // receive passes 'add'.
  countStock: async (name: string, pieces: number) =>
    void (await createStockAdjustment(await productNamed(name), 'set', pieces)),

  addCustomer: async (customer_name: string) => void (await createCustomer({ customer_name })),

  async sell(
    number: string,
    goods: Record<string, number>,
    method: string,
    customer?: string,
  ): Promise<void> {
    const items = await Promise.all(
      Object.entries(goods).map(async ([name, quantity]) => {
        // Price and cost are those that this device has at the moment of the sale. An unknown
        // product throws here, before anything is paid.
        const { server_id, selling_price, average_cost } = byName(await products(), 'product_name', name)
        return {
          product_id: server_id,
          product_name: name,
          quantity,
          unit_price: Number(selling_price),
          cost_price: Number(average_cost),
        }
      }),
    )
    // One payment covers the whole bill. Two pieces at 150 and one at 80 make 380.
    const amount = sumOf(items, ({ quantity, unit_price }) => quantity * unit_price)
    // A sale without a name has no buyer, but a name that is not on this device throws.
    const buyer = customer ? byName(await listCustomers(), 'customer_name', customer) : undefined
    const _registerSession = await getCurrentSession()
    // The random part makes each call a bill of its own, so payOnce never takes it for one that
    // was paid. It also cuts the sale number from the first six characters of this id: 'A00001'
    // with the random part behind it becomes sale number A00001, which refund can look for. A
    // shorter number would get random characters at its end.
    await payOnce(`${number}${crypto.randomUUID()}`, async () => ({
      items,
      payments: [{ method, amount }],
      customer_name: customer,
      customer_local_id: buyer?.local_id,
      _registerSession,
    }))
  },

  async refund(sale_number: string, goods: Record<string, number>): Promise<void> {
    const bill = await readReturnableBill({ sale_number })
    // Every line of the bill is passed on, and those that are not named in goods have a quantity
    // of 0. For a bill with candles and soap, goods of one candle give the quantities 1 and 0.
    const choices = (bill?.lines ?? []).map(one => ({
      ...one,
      quantity: goods[String(one.line.product_name)] ?? 0,
    }))
    // A new id for each call makes a second refund of the same bill a refund of its own.
    await processRefund({ local_id: crypto.randomUUID(), sale: { ...bill?.sale }, choices })
  },

  makeVoucher: async (value: number) => (await bulkCreateGiftVouchers({ quantity: 1, value }))[0]?.code,

  payExpense: async (category: string, amount: number, employee?: string) => {
    // Without an employee the payee is null, and the expense is paid to nobody in particular. An
    // unknown employee throws before the expense is written.
    const payee = employee ? byName(await getLocalEmployees(), 'name', employee) : null
    await createExpense({
      category,
      amount,
      notes: category,
      payee: payee && { ...payee, name: String(employee) },
    })
  },

  openRegister: async (openingCash: number) => void (await openRegister({ openingCash })),
  cashIn: (amount: number) => cashIn({ amount, reason: 'Change refill' }),
  async closeRegister(countedCash: number): Promise<void> {
    const register = await getCurrentSession()
    // A journey that closes a drawer counts on one being open, so a missing one is an error here.
    // The cash is the full count, with the opening cash in it.
    if (!register) throw new Error('No register is open here.')
    await closeRegister({ register, countedCash })
  },

  hire: async (name: string, rate: number) => void (await createEmployee({ name, rate, break_hours: 1 })),

  async work(name: string, work_date: string, from: string, to: string): Promise<void> {
    // Joins day and time, so '2026-03-02' and '08:00' become '2026-03-02 08:00'. Both times get
    // the same day, which leaves no way to give a shift that ends after midnight.
    const times = { clock_in: `${work_date} ${from}`, clock_out: `${work_date} ${to}` }
    await createManualTimecard(byName(await getLocalEmployees(), 'name', name), { work_date, ...times })
  },

  isInStep: async () => !(await hasUnsentChanges()),

  /** What somebody at this device can read of goods and money. */
  async figures(periods: Record<string, Days>, voucher: string, employee: string) {
    const figures: Record<string, unknown> = {}
    for (const { product_name, stock, average_cost } of await products()) {
      figures[`stock of ${product_name}`] = stock
      figures[`cost of ${product_name}`] = average_cost
    }
    const customers = await listCustomers()
    // The balances are loaded once for all customers, and balanceOf then answers for each without
    // waiting. The comparison in agreed is strict: a stored text '120' is not the number 120 and
    // would show up as a difference.
    const balanceOf = await loadCustomerListStats(customers)
    for (const one of customers)
      figures[`due of ${one.customer_name}`] = agreed(balanceOf(one).currentBalance, one.current_balance)
    for (const one of await listAccountsWithBalances())
      figures[`account ${one.account_name}`] = agreed(one.balance, one.current_balance)
    for (const one of await readDirectory()) figures[`owed to ${one.supplier_name}`] = one.needToPay
    // The voucher's balance is read from the local copy, so the copy is renewed first.
    await refreshVoucherSnapshot()
    figures[`voucher ${voucher}`] = (await findLocalVoucher(voucher))?.balance

    const openedAt = (register: RegisterSession) => String(register.opened_at)
    // Drawer 1 is the one that was opened first, on every device, whatever order the history comes
    // in. The times are compared as text, which gives the order of time only while they are all
    // written in the same format.
    const drawers = (await getRegisterHistory()).sort((a, b) => openedAt(a).localeCompare(openedAt(b)))
    for (const [index, drawer] of drawers.entries()) {
      figures[`drawer ${index + 1}`] = drawer.expected_balance
      figures[`counted in drawer ${index + 1}`] = drawer.closing_cash
    }

    const place = {
      branchId: Number((await getCurrentUserContext()).branch_id),
      zone: getBusinessTimeZone(),
    }
    // Looked up once, before the periods. An unknown employee stops the whole reading.
    const person = byName(await getLocalEmployees(), 'name', employee)
    for (const [name, days] of Object.entries(periods)) {
      // The reports ask the same of a worker.
      const { figures: report, period } = await readPeriod({ days, ...place })
      // Needs the period that readPeriod worked out, so the two cannot run side by side.
      const { categories } = await readItems({ days, ...place }, period)
      // Everything in here is in cents until the loop below turns it into rupees. The labels of
      // the payment modes come last and would replace a sum of the same name.
      const sums: Record<string, number> = {
        sales: report.totalSales,
        refunds: report.refundAmount,
        expenses: report.totalExpenses,
        'gross profit': report.grossProfit,
        'net profit': report.netProfit,
        cost: report.totalCost,
        tax: report.totalTax,
        discounts: report.discountTotal,
        exchanges: report.exchangeTotal,
        'sold by cashiers': sumOf(report.soldBy, ({ cents }) => cents),
        ...Object.fromEntries(report.paymentModes.map(({ label, cents }) => [label, cents])),
      }
      for (const { label, cents } of categories.flatMap(({ items }) => items)) {
        // Cuts the label at the first space with a bracket, so that the variants of a product are
        // added up. 'Candle (Red)' with 500 cents and 'Candle (Blue)' with 700 make 'Candle sold'
        // with 1200.
        const sum = `${label.replace(/ \(.*/, '')} sold`
        sums[sum] = (sums[sum] ?? 0) + cents
      }
      // The number of bills and the net pay are set apart from the sums, because they must not go
      // through this conversion from cents.
      for (const [sum, cents] of Object.entries(sums)) figures[`${sum} of ${name}`] = toRupees(cents)
      figures[`bills of ${name}`] = report.totalReceipts
      figures[`pay of ${name}`] = (await buildSalaryReport(person, days.start, days.end)).netPay
    }
    return figures
  },
}

// Both sources are set while the module loads, before the services can be reached on the window.
// The functions themselves are handed over, not what they would answer now.
setScopeSource(getCurrentUserContext)
setTillSession({ getRegisterSession: getCurrentSession, getCashierName: () => null })
Reflect.set(window, 'monthServices', services)
