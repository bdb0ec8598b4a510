/*
 * Checks that changedMoney misses no change that moves money. For each kind in CASES the test puts
 * odd values into one field of a sound record, then changes one field again, and works out the
 * money before and after with the functions that the program itself adds up with. Where the two
 * results differ, changedMoney has to say so. It is a check in one direction: a change that is
 * told although no money moved does not fail.
 */
import { expect, test } from 'vitest'
import { accountEntryOf } from '../../common/customers/balance'
import { sideOfPayment, sidesOfTransaction } from '../../common/ledger/accountBalance'
import { transactionFault } from '../../common/ledger/transactionFault'
import { getEmployeePaySettings } from '../../common/payroll/payRates'
import { computeTimecardFigures } from '../../common/payroll/timecardPay'
import { validateWorkDaySettings } from '../../common/payroll/workDay'
import type { Kind } from '../../common/records/kinds'
import { planClose } from '../../common/register/planClose'
import { summarizeRegister } from '../../common/register/registerSummary'
import type { Fields } from '../records/effects/effects'
import { changedMoney, MONEY_RECORDS } from './moneyRecords'

/**
 * The same word in other letters or with a space behind it stands beside real changes of state,
 * since devices may write either.
 */
const WORDS = [
  'Completed',
  'COMPLETED ',
  'Pending',
  'Cancelled',
  'bounced',
  'cleared',
  ' ',
  null,
  undefined,
  'x',
]
/**
 * 'constructor' is a name that plain objects inherit, so a careless lookup by method would find
 * something under it.
 */
const METHODS = [
  'Cash',
  'CASH ',
  'card',
  '',
  null,
  'cheque',
  'bank_transfer',
  'ca_sh',
  '{"cash":1}',
  'constructor',
]
/**
 * 1000, '1000' and ' 1000' are one sum in three forms. Going from one to another matters only if
 * the adding functions read them differently.
 */
const SUMS = [1000, '1000', ' 1000', 5000, '5000', 0, -1000, null, undefined, '', 'x', true]
const IDS = [5, '5', 6, null, undefined, 0]
const FLAGS = [true, false, 1, 0, 'true', '1', null, undefined, '']
const EXTRA = { ledger_account_id: 6, fixed_amount: 1000 }

/**
 * A kind without an entry has no check here, and all its records count as sound.
 */
const FAULTS: Partial<Record<Kind, (one: Fields) => unknown>> = {
  transactions: transactionFault,
  employees: validateWorkDaySettings,
}

/** As the owner reads them: whom a record names by a local id that nobody has is nobody. */
const named = (one: Fields): [Fields, Record<string, string>] => [
  one,
  Object.fromEntries(
    Object.entries(one).flatMap(([name, id]) => (/_id$/.test(name) && id ? [[name, `no. ${id}`]] : [])),
  ),
]

/**
 * Opened with 0, so the expected balance comes from the tested record alone.
 */
const REGISTER = { register_number: 'REG-1', opening_balance: 0 }
const drawerWith = (records: object) => summarizeRegister(REGISTER, { sales: [], ...records }).expectedBalance
/**
 * Eleven hours, longer than the 8 and 4 regular hours tried below, so that overtime has a chance
 * to change the pay.
 */
const DAY = { clock_in: '2026-01-05T08:00:00Z', clock_out: '2026-01-05T19:00:00Z' }

/** Of each kind a record, what devices may write into its fields, and what becomes of it where money is added up. */
const CASES: [
  kind: Kind,
  record: Fields,
  fields: Record<string, unknown[]>,
  moves: (one: Fields) => unknown,
][] = [
  [
    'transactions',
    {
      ...{ business_id: 1, branch_id: 1 },
      type: 'Income',
      status: 'Completed',
      amount: 1000,
      to_account_id: 5,
      payment_method: 'Cash',
      date: '2026-01-01',
    },
    {
      ...{ status: WORDS, cheq_status: WORDS, amount: SUMS, payment_method: METHODS },
      ...{
        from_account_id: IDS,
        to_account_id: IDS,
        to_account_local_id: ['a', null],
        customer_id: [7, null],
      },
    },
    one => [
      sidesOfTransaction(one).map(({ id, localId, cents }) => cents && [String(id || localId), cents]),
      accountEntryOf('transactions', one)?.dueCents,
    ],
  ],
  [
    'customer_payments',
    { amount: 1000, payment_method: 'Cash', status: 'Completed', customer_id: 7, cash_register_id: 'REG-1' },
    { status: WORDS, cheq_status: WORDS, amount: SUMS, payment_method: METHODS, account_id: IDS },
    one => [
      sideOfPayment(one).cents,
      accountEntryOf('customer_payments', one)?.dueCents,
      drawerWith({ customerPayments: [one] }),
    ],
  ],
  [
    'expenses',
    { amount: 1000, payment_method: 'cash', category: 'Tea', cash_register_id: 'REG-1' },
    { amount: SUMS, payment_method: METHODS, category: ['Salary', 'salary ', 'Supplier Payment', '', null] },
    one => drawerWith({ expenses: [one] }),
  ],
  [
    'employees',
    { basic_pay: 60_000 },
    {
      ...{
        basic_pay: SUMS,
        salary: SUMS,
        rate: SUMS,
        hourly_rate: SUMS,
        ot_rate: SUMS,
        regular_work_hours: [8, '8', 4, 0],
      },
      ...{
        break_enabled: FLAGS,
        break_hours: [0, 1, '2', null, -1],
        ot_enabled: FLAGS,
        epf_etf_enabled: FLAGS,
      },
      allowances: [[], null, [{ amount: 1000 }], [{ amount: 2000 }, { amount: -1000 }], '[{"amount":1000}]'],
    },
    one => {
      const { regular_pay, ot_pay, epf_employee } = computeTimecardFigures(DAY, one)
      // Compared one by one and not as a sum: 2,000 and -1,000 differ from a single 1,000, though
      // both add up to the same.
      const allowances = getEmployeePaySettings(one).allowancesList.map(({ amount }) => amount)
      return [regular_pay, ot_pay, epf_employee, allowances]
    },
  ],
  [
    'pos_v3_payment_methods',
    { method_code: 'cash', method_name: 'Cash', ledger_account_id: 5 },
    {
      ...{
        ledger_account_id: IDS,
        ledger_account_local_id: ['a', null],
        commission_percent: [0, 5, '5', 100, null],
      },
      ...{ primary_deduct_salary: FLAGS, primary_deduct_supplier_payment: FLAGS },
      extra_ledger_accounts: [
        null,
        [],
        [EXTRA],
        [{ ...EXTRA, deduct_salary: true }],
        [{ ...EXTRA, fixed_amount: 5 }],
      ],
    },
    one =>
      planClose(
        {
          register: REGISTER,
          methods: [{ ...one, method_code: 'cash', method_name: 'Cash' }],
          expectedCents: 0,
          accountNames: new Map([
            [5, 'Safe'],
            [6, 'Bank'],
          ]),
          takings: { cash: 9000 },
          salaries: [{ id: 'e', cents: 1000, payee: { id: 1, name: 'Kamala', localId: null } }],
          supplierPayments: [],
        },
        900_000,
      ).map(({ type, cents, fromAccountId, toAccountId }) => [type, cents, fromAccountId, toAccountId]),
  ],
]

test.each(CASES)(
  'whatever a device writes into a record of %s, what moves money is told',
  (kind, record, fields, moves) => {
    const isSound = (one: Fields) => !FAULTS[kind]?.(one)
    const money = MONEY_RECORDS[kind]
    // A kind in CASES without an entry in MONEY_RECORDS fails here by name, not later inside
    // changedMoney.
    if (!money) throw new Error(`Nothing is told of ${kind}.`)
    // One record for each value of each field, the rest as in `record`. Customer payments have 10
    // + 10 + 12 + 10 + 6 values, so 48 records, and each then meets the same 48 changes: 2,304
    // pairs.
    const all = Object.entries(fields).flatMap(([name, values]) =>
      values.map(value => ({ ...record, [name]: value })),
    )
    // Guards against a test that passes because the fault checks refuse nearly all records.
    // Expenses have the fewest, 27, and no such check, so 20 leaves them room.
    expect(all.filter(isSound).length).toBeGreaterThan(20)
    const silent = all.filter(isSound).flatMap(before => {
      // Inside arrays JSON writes undefined and NaN as null, so a step from one of these to
      // another counts as no move.
      const moved = JSON.stringify(moves(before))
      return Object.entries(fields).flatMap(([name, values]) =>
        values.flatMap(value => {
          // Where both steps hit different fields, `after` differs from the plain record in two
          // places, such as an amount of '5000' and then a status of 'Pending'. This finds changes
          // that matter only together with another value.
          const after = { ...before, [name]: value }
          // A change is excused if the new record is faulty or the money stays the same.
          // changedMoney is asked last, and gets the new record before the old one.
          const isTold =
            !isSound(after) ||
            moved === JSON.stringify(moves(after)) ||
            changedMoney(kind, money, named(after), named(before))
          // flatMap takes off one level of array, so the pair is wrapped twice to stay together as
          // record and change.
          return isTold ? [] : [[before, { [name]: value }]]
        }),
      )
    })
    // Comparing with an empty list, and not its length with 0, lets a failure print each record
    // with the change that went untold.
    expect(silent).toEqual([])
  },
)
