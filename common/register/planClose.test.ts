/*
 * Exercises the planning of a register close from end to end, comparing the planned postings as
 * short strings so that amounts, accounts and notes are checked together. One sample day serves as
 * the base, and the tests override parts of it. The recall tests feed the output of one plan
 * through bookedAfter into the register of the next, so an error in what is remembered shows up as
 * a posting booked twice or missed. A table covers the edge cases by type and amount alone, and a
 * last test reads the stored extra accounts directly.
 */
import { expect, test } from 'vitest'
import { parseExtraLedgerAccounts } from './methodAccounts'
import { bookedAfter, type CloseFacts, planClose } from './planClose'

/**
 * BANK gets no entry in accountNames below: a plan still names such an account, since names only
 * go into the notes there.
 */
const [MAIN, SAVINGS, BANK] = [1, 2, 3]
const method = (
  method_code: string,
  method_name: string,
  ledger_account_id: number | string | null,
  more = {},
) => ({
  method_code,
  method_name,
  ledger_account_id,
  ...more,
})
const cash = (fixed_amount: number, more = {}) =>
  method('cash', 'Cash', MAIN, {
    primary_deduct_supplier_payment: 1,
    extra_ledger_accounts: [{ ledger_account_id: SAVINGS, fixed_amount, deduct_salary: true }],
    ...more,
  })
const paid = (id: string, rupees: number, name: string) => ({
  id,
  cents: rupees * 100,
  payee: { id: 5, localId: null, name },
})

/**
 * The expected cash of 0 keeps the correction for a mistyped recall out of play, as it needs a
 * count below what was expected.
 */
const day: CloseFacts = {
  register: { opening_balance: 2000 },
  methods: [
    cash(6000),
    method('card', 'Card', BANK, { commission_percent: 1.75 }),
    method('wallet', 'Wallet', BANK),
    method('credit_sale', 'Credit Sale', BANK),
  ],
  accountNames: new Map([
    [MAIN, 'Main'],
    [SAVINGS, 'Savings'],
  ]),
  expectedCents: 0,
  takings: { card: 3333.33, wallet: 500, credit_sale: 900 },
  salaries: [paid('a', 2500, 'Amal'), paid('b', 2100, 'Nimal')],
  supplierPayments: [paid('c', 1800, 'Mills')],
}

/**
 * Takes the count in rupees, while expectedCents in the facts stays in cents. An absent account
 * prints as nothing, so ">2" is money coming in and "2>" money going out.
 */
const rowsOf = (facts: Partial<CloseFacts>, counted: number) =>
  planClose({ ...day, ...facts }, counted * 100).map(
    ({ type, cents, fromAccountId = '', toAccountId = '', text }) =>
      `${type} ${cents / 100} ${fromAccountId}>${toAccountId} ${text}`,
  )

test('a day is booked by method, then what the drawer paid, and the main cash last', () => {
  // Savings gets 6000 - 4600 of salaries = 1400. The main cash is 21000 - 2000 float - 1400 =
  // 17600. The credit sale of 900 yields no row although it has an account.
  expect(rowsOf({}, 21_000)).toEqual([
    'Income 1400 >2 Total Cash · Savings · Fixed Rs 6000.00 · Salary Rs 4600.00 · Income Rs 1400.00',
    'Income 3275 >3 Total Card · Commission 1.75% (Rs 58.33)',
    'Income 500 >3 Total Wallet',
    'Salary 2500 2> Register close · Salary · Amal · exp:a',
    'Salary 2100 2> Register close · Salary · Nimal · exp:b',
    'Income 1800 >1 Register close · Supplier payment · Mills · exp:c',
    'Payment 1800 1> Register close · Supplier payment · Mills · exp:c',
    'Income 17600 >1 Total Cash · Main',
  ])
})

test('after a recall only the difference is booked, however often it happens', () => {
  // Mimics closing and taking up again: the count becomes the new float, and the postings are
  // added to those the given register already carries. Pass the register of the latest close, or
  // earlier bookings are lost.
  const recalled = (register: CloseFacts['register'], facts: Partial<CloseFacts>, count: number) => ({
    ...register,
    recalled_at: 'later',
    recall_counted_cash: count,
    close_postings: bookedAfter(register, planClose({ ...day, ...facts, register }, count * 100)),
  })
  const register = recalled(day.register, {}, 21_000)
  expect(rowsOf({ register }, 21_000)).toEqual([])

  const more = {
    takings: { ...day.takings, card: 5333.33 },
    salaries: [...day.salaries, paid('d', 2000, 'Amal')],
  }
  // Of the fixed 6000, earlier salaries used 4600, so the new 2000 splits into 1400 and an
  // overflow of 600. Cash is 25000 - 21000 = 4000, without an account name because extra accounts
  // get no share after a recall.
  expect(rowsOf({ ...more, register }, 25_000)).toEqual([
    'Income 1965 >3 Total Card · Commission 1.75% (Rs 35.00)',
    'Salary 1400 2> Register close · Salary · Amal · exp:d',
    'Transfer 600 2>1 Register close · Salary overflow · Savings → Main · salary-overflow:2',
    'Income 4000 >1 Total Cash',
  ])
  const last = recalled(register, more, 25_000)
  expect(rowsOf({ ...more, register: last }, 25_000)).toEqual([])

  // Card has another commission since, which holds for what is new alone.
  const dearer = day.methods.map(one =>
    one.method_code === 'card' ? { ...one, commission_percent: 10 } : one,
  )
  const sold = { ...more, methods: dearer, takings: { ...more.takings, card: 5433.33 } }
  // The 5333.33 booked before keeps its 93.33 commission; only the new 100 is charged 10%, which
  // leaves 90.
  expect(rowsOf({ ...sold, register: last }, 25_000)).toEqual([
    'Income 90 >3 Total Card · Commission 10% (Rs 10.00)',
  ])

  const corrected = { ...more, takings: { card: 5333.33, wallet: 100 } }
  expect(rowsOf({ ...corrected, register: last }, 25_000)).toEqual([
    'Expense 400 3> Total Wallet · Corrected',
  ])
  // An Expense is remembered as a negative amount: 500 - 400 leaves 100 booked for the wallet,
  // which equals its takings now.
  expect(rowsOf({ ...corrected, register: recalled(last, corrected, 25_000) }, 25_000)).toEqual([])

  // What the bank has not kept of goods that came back is not missing later.
  const returned = { ...more, takings: { ...more.takings, card: 3333.33 } }
  // The commission shrinks along with the takings, from 93.33 to 58.33, so the account gives back
  // 2000 - 35 = 1965.
  expect(rowsOf({ ...returned, register: last }, 25_000)).toEqual(['Expense 1965 3> Total Card · Corrected'])
  expect(rowsOf({ ...returned, register: recalled(last, returned, 25_000) }, 25_000)).toEqual([])
})

test('a first commission takes nothing off what was booked without one', () => {
  const free = [method('card', 'Card', BANK)]
  const facts = { ...quiet, methods: free, takings: { card: 5000 } }
  // This also stores a commission of 0. Without that key the earlier 5000 would count as booked at
  // an unknown rate, and 2.5% would be taken off all 5100.
  const close_postings = bookedAfter(day.register, planClose({ ...day, ...facts }, 0))
  const later = { ...facts, register: { ...day.register, close_postings }, takings: { card: 5100 } }
  const methods = [method('card', 'Card', BANK, { commission_percent: 2.5 })]
  expect(rowsOf({ ...later, methods }, 0)).toEqual(['Income 97.5 >3 Total Card · Commission 2.5% (Rs 2.50)'])
})

test('where the ledger says what earlier closes have booked, a commission is taken off once', () => {
  // No commission key here, so the whole 5000 is charged: 5000 - 125 - 4875 leaves nothing to
  // book.
  const register = { ...day.register, close_postings: { 'income:card': 4875 } }
  const methods = [method('card', 'Card', BANK, { commission_percent: 2.5 })]
  expect(rowsOf({ ...quiet, register, methods, takings: { card: 5000 } }, 0)).toEqual([])
})

test('what a recalled drawer has paid leaves the account that had it', () => {
  const register = { opening_balance: 1000 }
  const plain = {
    methods: [method('cash', 'Cash', MAIN, { primary_deduct_supplier_payment: 1 })],
    takings: {},
    salaries: [],
  }
  const first = { ...plain, supplierPayments: [] }
  const recalled = {
    ...{ recalled_at: 'later', recall_counted_cash: 2000 },
    close_postings: bookedAfter(register, planClose({ ...day, ...first, register }, 200_000)),
  }
  const late = { ...plain, register: recalled, supplierPayments: [paid('a', 700, 'Mills')] }
  // The count is 700 below the 2000 at recall, which matches the payment. The usual Income ahead
  // of it falls to 0, as that cash was booked to the account by the first close.
  expect(rowsOf(late, 1300)).toEqual(['Payment 700 1> Register close · Supplier payment · Mills · exp:a'])
  // Here 800 is missing and the payment explains 700. The other 100 leaves as an Expense, which
  // can't exceed what was booked for the main cash.
  expect(rowsOf(late, 1200)).toEqual([
    'Payment 700 1> Register close · Supplier payment · Mills · exp:a',
    'Expense 100 1> Total Cash · Taken out',
  ])
  const excess = { ...late, register: { ...recalled, recall_excess_cash: 100 } }
  // Nothing is missing: all of it was paid.
  expect(rowsOf({ ...excess, expectedCents: 120_000 }, 1200)).toEqual(rowsOf(late, 1200))
  // Expected 1300 against a count of 1200 lacks 100, which the excess noted at recall covers, so
  // it plans like a count of 1300.
  expect(rowsOf({ ...excess, expectedCents: 130_000 }, 1200)).toEqual(rowsOf(late, 1300))
  // Only 500 is missing, so the other 200 of the payment came from new takings and must reach the
  // account first.
  expect(rowsOf(late, 1500)).toContain('Income 200 >1 Register close · Supplier payment · Mills · exp:a')
})

/**
 * The tests above read this only when they run, but the table below needs it while the module
 * loads, so it has to stay ahead of that table.
 */
const quiet = { salaries: [], supplierPayments: [] }
const banks = [method('bank', 'Bank', BANK), method('bank_transfer', 'Transfer', MAIN)]

test.each<[string, Partial<CloseFacts>, string[]]>([
  [
    'salaries above the fixed amount overflow, and one without an employee uses its share',
    { methods: [cash(4000)], salaries: [{ id: 'a', cents: 250_000, payee: null }, paid('b', 2100, 'Nimal')] },
    ['Salary 1500', 'Transfer 600', 'Income 1800', 'Payment 1800'],
  ],
  [
    'a drawer below its float still gives the fixed amount',
    { ...quiet, methods: [cash(6000)] },
    ['Income 6000'],
  ],
  ['extra accounts need a main account', { methods: [cash(6000, { ledger_account_id: null })] }, []],
  ['payments that no account is ticked for', { methods: [method('cash', 'Cash', MAIN)] }, []],
  [
    'two names of one way to pay',
    { methods: banks, takings: { bank: 1, bank_transfer: 2 } },
    ['Income 1', 'Income 2'],
  ],
  [
    'only one of them linked',
    { methods: banks.slice(1), takings: { bank: 1, bank_transfer: 2 } },
    ['Income 3'],
  ],
  [
    'a method whose code was corrected, also between two closes',
    {
      methods: [method('qr', 'QR', BANK, { former_codes: ['rq', 'bank'] }), method('bank', 'Bank', null)],
      takings: { rq: 300, qr: 50, bank: 7 },
      register: { close_postings: { 'income:rq': 300 } },
    },
    ['Income 50'],
  ],
  ['more refunded than taken', { methods: banks, takings: { bank: -5 } }, ['Expense 5']],
])('%s', (_name, facts, rows) => {
  // Keeps the type and amount of a row. The count of 1000 is below the float of 2000, so the main
  // cash adds no row in these cases.
  expect(rowsOf(facts, 1000).map(row => row.split(' ', 2).join(' '))).toEqual(rows)
})

test('extra accounts are read from text too, each once', () => {
  // The second entry repeats account 5 as text and is dropped whole, so its salary flag does not
  // carry over; the empty one has no account.
  const stored = [
    { ledger_account_id: 5, fixed_amount: '1000' },
    { ledger_account_id: '5', deduct_salary: 1 },
    {},
  ]
  expect(parseExtraLedgerAccounts({ extra_ledger_accounts: JSON.stringify(stored) })).toEqual([
    { ledger_account_id: 5, fixed_amount: 1000, deduct_salary: false, deduct_supplier_payment: false },
  ])
})
