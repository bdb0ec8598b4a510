/*
 * Runs closes, payment corrections and account links against the device's storage with the network
 * reported as off, and checks what reaches the accounts, the register and the outbox. The setup
 * links cash to Main (1) and card to Bank (2) less 2.5 % commission, and puts one card sale of
 * 1000 into REG-1. A test adds its rows with `fill`, calls `open` where it needs a register, runs
 * the code and reads the result through `stored` and `balances`. Both accounts start at 0, so a
 * balance shows the net of what was booked.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { signIn } from '../../auth/testing'
import { lsColon } from '../../foundation/slot'
import { contents, expectAllOrNothing, fill, row } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { createCustomerPayment, updateCustomerPayment } from '../customers/customerPayments'
import { closeRegister } from './closeRegister'
import { getAllOpenRegisters } from './currentSession'
import {
  linkPaymentMethodToAccount,
  listMethodsBookedInto,
  migrateLegacyPaymentMethodAccounts,
  saveCashExtraLedgerAccounts,
  setCashPrimaryDeductionFlags,
  setPaymentMethodCommission,
} from './methodAccounts'
import { getAllLocalPaymentMethods } from './paymentMethods'

/**
 * Times count back from now because the tests depend on what lies before or after a recall: a sale
 * 50 minutes old is left out by a recall 30 minutes ago, one 20 minutes old is not.
 */
const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
const account = (id: number, account_name: string) =>
  row('accounts', id, { local_id: account_name, account_name, status: 'active', current_balance: 0 })
/**
 * `fields` come last and may replace the defaults, which is how one expense lands in REG-2. The
 * `local_id` joins kind and id, so expense 2 turns up again as `expenses-2` in its posting key.
 */
const ofDrawer = (kind: string, id: number, minutes: number, fields: object) =>
  row(kind, id, {
    local_id: `${kind}-${id}`,
    cash_register_id: 'REG-1',
    created_at: minutesAgo(minutes),
    ...fields,
  })
const cardSale = (id: number, total_amount: number, minutes: number) =>
  ofDrawer('sales', id, minutes, { total_amount, payment_method: 'card' })

async function methods() {
  // The setup fills no method rows, so the list has to supply cash and card by itself, and in this
  // order, since they are taken by position.
  const [cash, card] = await getAllLocalPaymentMethods()
  if (!cash || !card) throw new Error('no methods')
  return { cash, card }
}

async function open(fields: object = {}) {
  const opening = { register_number: 'REG-1', opened_at: minutesAgo(60), opening_balance: 2000 }
  // It is row 12 each time, so a second call opens the same register again. A test that plays a
  // recall has to hand over what the former close left on it.
  await fill({ tables: [row('cash_registers', 12, { ...opening, ...fields, status: 'open' })] })
  const [register] = await getAllOpenRegisters()
  if (!register) throw new Error('no register')
  return register
}

const stored = async (kind: string) => (await contents()).tables.filter(({ table }) => table === kind)
const balances = async () => (await stored('accounts')).map(one => one.current_balance)

beforeEach(async () => {
  localStorage.clear()
  await withoutOfflineDB()
  signIn()
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  await fill({ tables: [account(1, 'Main'), account(2, 'Bank'), cardSale(1, 1000, 50)] })
  const { cash, card } = await methods()
  // Three of these changes start together from the same `cash` object, so each has to keep what
  // the others store.
  await Promise.all([
    linkPaymentMethodToAccount(cash, 'Main'),
    setCashPrimaryDeductionFlags(cash, { deduct_salary: true }),
    setCashPrimaryDeductionFlags(cash, { deduct_supplier_payment: true }),
    linkPaymentMethodToAccount(card, 'Bank'),
    setPaymentMethodCommission(card, 2.5),
  ])
})

test('a close books once or not at all, however it is interrupted and however often it is pressed', async () => {
  const salary = { category: 'Salary', amount: 300, employee_id: 'temp-amal', employee_name: 'Amal' }
  // Expenses 1 and 2 were paid from this drawer and get postings. Expense 3 was paid by card and
  // expense 4 belongs to REG-2, so neither may add a second Salary row.
  await fill({
    tables: [
      row('suppliers', 4, { supplier_name: 'Mills' }),
      ofDrawer('expenses', 1, 40, salary),
      ofDrawer('expenses', 2, 30, { category: 'Supplier Payment', amount: 200, supplier_id: 4 }),
      ofDrawer('expenses', 3, 20, { ...salary, payment_method: 'card' }),
      ofDrawer('expenses', 4, 20, { ...salary, cash_register_id: 'REG-2' }),
    ],
  })
  const closing = { register: await open(), countedCash: 5000 }
  await expectAllOrNothing(() => Promise.all([closeRegister(closing), closeRegister(closing)]), 20)
  // The first close has finished and left the map of running ones, so this call does not share its
  // promise. It runs anew, finds the register no longer open and refuses before anything is
  // booked.
  await expect(closeRegister(closing)).rejects.toThrow('The selected register changed')

  const sent = (await contents()).outbox.filter(({ entity }) => entity === 'transaction')
  // The list must match in length and order, so a doubled posting fails here. Card takings are
  // 1000 less 25 commission, 975; total cash is 5000 counted less the opening 2000, 3000.
  expect(sent.map(entry => entry.data)).toMatchObject([
    {
      type: 'Income',
      amount: 975,
      to_account_id: 2,
      payment_method: 'Bank Transfer',
      cash_register_id: 'REG-1',
    },
    { type: 'Salary', amount: 300, from_account_id: 1, employee_local_id: 'amal', reference: 'Amal' },
    { type: 'Income', amount: 200, to_account_id: 1 },
    {
      type: 'Payment',
      amount: 200,
      supplier_id: 4,
      supplier_name: 'Mills',
      posting_key: 'exp:expenses-2',
    },
    { type: 'Income', amount: 3000, notes: expect.stringMatching(/^\(\d\d\/\d\d\/\d{4}\) — Total Cash$/) },
  ])
  // Main: -300 salary, +200 and -200 around the supplier payment, +3000 cash, which makes 2700.
  expect(await balances()).toEqual([2700, 975])
}, 60_000)

test("a customer's payment whose method is corrected lies where the till would have put it", async () => {
  await fill({ tables: [row('customers', 9, { customer_name: 'Nimal' })] })
  const register = await open({ cashier_id: 7 })
  const taken = { customer_id: 9, link_register: true }
  const inCash = await createCustomerPayment({ ...taken, amount: 100 })
  const byCard = { ...taken, amount: 300, payment_method: 'Credit Card', account_id: 2 }
  await updateCustomerPayment(await createCustomerPayment(byCard), { payment_method: 'Cash' })
  await updateCustomerPayment(inCash, { payment_method: 'Credit Card' })
  // No till of this shop takes transfers.
  await updateCustomerPayment(inCash, { payment_method: 'Bank Transfer' })

  const closed = await closeRegister({ register, countedCash: 2300 })
  // The opening 2000 and the 300 that ended as cash make 2300. Main therefore gets 300, and Bank
  // the 975 of the card sale plus the corrected 100 in full, without commission.
  expect(closed.summary.expectedBalance).toBe(2300)
  expect(await balances()).toEqual([300, 1075])
})

test("no correction of a customer's payment takes its money to where no account gets it", async () => {
  const taken = { customer_id: 9, amount: 100, cash_register_id: 'REG-1', created_at: minutesAgo(10) }
  const inCash = row('customer_payments', 1, { ...taken, payment_method: 'Cash', branch_id: null })
  const byCard = row('customer_payments', 2, { ...taken, payment_method: 'Credit Card', account_id: 2 })
  const bank = { method_code: 'bank_transfer', method_name: 'Bank', is_active: true }
  await fill({ tables: [row('customers', 9), inCash, byCard, row('pos_v3_payment_methods', 9, bank)] })
  const changes = [
    [inCash, 'Check'],
    [byCard, 'Bank Transfer'],
  ] as const
  // The bank method filled above has no `ledger_account_id`, and no method is filled for checks,
  // so neither change would give the money an account.
  for (const [payment, payment_method] of changes)
    await expect(updateCustomerPayment(payment, { payment_method })).rejects.toThrow(
      'Settings → Payment Methods',
    )
  // As the till takes it, whose bank has no account here.
  for (const payment_method of ['Bank Transfer', 'Cash', 'Bank Transfer'])
    await updateCustomerPayment(inCash, { payment_method })
  // Payment 1 ended as a transfer without an account. Payment 2 still has Bank, so its refused
  // change left the link alone.
  expect((await stored('customer_payments')).map(one => one.account_id)).toEqual([null, 2])
  await updateCustomerPayment(inCash, { payment_method: 'Credit Card' })
  expect((await stored('customer_payments')).map(one => one.account_id)).toEqual([2, 2])

  const wallet = (id: number) => ({
    method_code: `w${id}`,
    method_name: `Wallet ${id}`,
    ledger_account_id: id,
  })
  // Both wallets could stand for `Other`, but they point to accounts 1 and 2. Nothing decides
  // between them, so the correction is refused and names both.
  await fill({ tables: [1, 2].map(id => row('pos_v3_payment_methods', 10 + id, wallet(id))) })
  await expect(updateCustomerPayment(inCash, { payment_method: 'Other' })).rejects.toThrow(
    'Wallet 1 and Wallet 2 have different accounts',
  )
})

test('what was taken before a close that knew no ledger is never booked', async () => {
  await fill({ tables: [cardSale(2, 200, 20)] })
  // Without `close_postings`, booking starts at the recall: the 1000 taken 50 minutes ago stay
  // out, the 200 of 20 minutes ago count. Bank gets 195, and Main just the 10 counted beyond the
  // 5000 of the recall.
  const first = await open({ recalled_at: minutesAgo(30), recall_counted_cash: 5000 })
  const { close_postings, booked_from } = (await closeRegister({ register: first, countedCash: 5010 }))
    .register
  expect(await balances()).toEqual([10, 195])

  await fill({ tables: [cardSale(3, 40, 5)] })
  // Now the kept `booked_from` decides, not the newer recall, so the takings are 200 + 40 = 240.
  const again = await open({
    close_postings,
    booked_from,
    recalled_at: minutesAgo(10),
    recall_counted_cash: 5010,
  })
  await closeRegister({ register: again, countedCash: 5010 })
  // 240 less 2.5 % is 234, of which 195 were booked before, so 39 are added. The count equals that
  // of the recall, so Main stays at 10.
  expect(await balances()).toEqual([10, 234])
})

test('a link that cannot hold is refused, and an old one of this device waits until it can', async () => {
  await fill({ tables: [{ ...account(3, 'New'), id: null, server_id: null }] })
  const { cash, card } = await methods()
  const extra = { accountKey: 'Bank', fixed_amount: 0, deduct_salary: false, deduct_supplier_payment: false }
  await expect(linkPaymentMethodToAccount(card, 'New')).rejects.toThrow('must be synced')
  await expect(setPaymentMethodCommission(card, 100.5)).rejects.toThrow('between 0 and 100')
  await expect(saveCashExtraLedgerAccounts(cash, [extra])).rejects.toThrow('must be a positive number')

  const bookedInto = async (id: number) =>
    (await listMethodsBookedInto({ id, local_id: null })).map(method => method.method_code)
  await saveCashExtraLedgerAccounts(cash, [{ ...extra, fixed_amount: 50 }])
  // Card books into Bank as its own account and cash through the extra one, so both are found.
  expect(await bookedInto(2)).toEqual(['cash', 'card'])
  await linkPaymentMethodToAccount(card, '')
  expect([await bookedInto(1), await bookedInto(2)]).toEqual([['cash'], ['cash']])
  const setting = lsColon('paymentMethodAccounts:1_2')
  localStorage.setItem(setting, JSON.stringify({ card: 'Main', credit_sale: 'New' }))
  await migrateLegacyPaymentMethodAccounts()
  expect((await methods()).card.ledger_account_id).toBe(1)
  // Only the entry that was carried over leaves the old setting. `New` still has no server id, so
  // `credit_sale` is kept for a later run.
  expect(localStorage.getItem(setting)).toBe('{"credit_sale":"New"}')
})
