/*
 * Runs stored sales, expenses and periods through the report modules and checks what comes out.
 * Sales are given in rupees and become bills through billsOf; figuresOf then computes a single day
 * from them, with sums in cents. The later tests compare lists with those figures, group items and
 * expenses, step periods and divide a profit.
 */
import { expect, test } from 'vitest'
import type { StoredSale } from '../sale/records'
import { listBills } from './billLists'
import { toReportBills } from './bills'
import { groupExpenses, toReportExpenses } from './expenses'
import { computeFigures } from './figures'
import { computeItems } from './items'
import { computeTrendPct, getDrillGroupingMode, previousDays, QUICK_RANGES, stepPeriod } from './period'
import { balanceProfitPercents, computeProfitShares, normalizeReportPreferences } from './preferences'

/**
 * Colombo is five and a half hours ahead of UTC, so its 5 March begins at 18:30 UTC on 4 March.
 */
const ZONE = 'Asia/Colombo'
const DAY = { start: '2024-03-05', end: '2024-03-05' }

/**
 * The spread comes last, so a case can replace the default time, which is 11:30 in Colombo.
 */
const billsOf = (...sales: StoredSale[]) =>
  toReportBills(
    sales.map(sale => ({ created_at: '2024-03-05T06:00:00.000Z', ...sale })),
    ZONE,
  )
const figuresOf = (...sales: StoredSale[]) =>
  computeFigures(DAY, { bills: billsOf(...sales), expenses: [], tokens: [], users: new Map([['7', 'Asha']]) })

/**
 * Its tax is not stored but follows from the rest: 330 - 200 - 100 = 30.
 */
const TAX_BACK = { total_amount: -330, total_cost: 200, gross_profit: -100, is_refund: true }

// toMatchObject checks just the figures a case names. Tax: 100 + 30 on the bills less 30 for each
// refund gives 70. At the edges of the day, 4 >> place makes totals of 4, 2 and 1: the first falls
// on 6 March in Colombo, the second on the 5th, the third on the 4th, so the day has 200 cents
// against 100 before, a rise of 100 %.
test.each<[string, StoredSale[], object]>([
  ['nothing', [], { totalSales: 0, avgSalesValue: 0, salesTrendPct: 0, topCustomer: undefined }],
  [
    'a refund',
    [{ total_amount: -300, is_refund: true }, { total_amount: 1000 }],
    { totalSales: 70_000, totalReceipts: 1, refundAmount: 30_000, highestSale: 100_000 },
  ],
  [
    'a refunded bill',
    [{ total_amount: 1000, status: 'refunded' }],
    { totalSales: 100_000, totalReceipts: 0 },
  ],
  [
    'a taxed bill of which a part came back, and one that came back whole',
    [
      { ...TAX_BACK, refund_original_sale_number: 'a1' },
      { ...TAX_BACK, refund_original_sale_number: 'b2' },
      { total_amount: 1100, tax_amount: 100, sale_number: 'a1' },
      { total_amount: 330, tax_amount: 30, sale_number: 'b2', is_refund: true },
    ],
    { totalTax: 7000, totalSales: 77_000 },
  ],
  [
    'a pending bill',
    [{ total_amount: 5, status: 'pending', cashier_id: 7 }],
    { totalSales: 0, soldBy: [{ label: 'Asha', cents: 500 }] },
  ],
  [
    'profit that is 0 or unknown',
    [
      { total_amount: 9, total_cost: 4, gross_profit: 0 },
      { total_amount: 9, total_cost: 4, gross_profit: null },
    ],
    { grossProfit: 500 },
  ],
  [
    'change',
    [{ total_amount: 700, payment_method: 'cash', payments: [{ method: 'cash', amount: 1000 }] }],
    { paymentModes: [{ key: 'cash', cents: 70_000 }] },
  ],
  [
    'a refund of a split bill',
    [{ total_amount: -500, is_refund: true, payment_method: '{"cash":400,"credit_sale":600}' }],
    {
      paymentModes: [
        { key: 'cash', cents: -20_000, count: 0 },
        { key: 'credit', cents: -30_000 },
      ],
    },
  ],
  [
    'the edges of the day',
    ['05T18:30:00.000', '05T18:29:59.999', '04T18:29:59.999'].map((at, place) => ({
      total_amount: 4 >> place,
      created_at: `2024-03-${at}Z`,
    })),
    { totalSales: 200, salesTrendPct: 100 },
  ],
])('the figures of %s', (_, sales, figures) => expect(figuresOf(...sales)).toMatchObject(figures))

test('every list adds up to the figure that opens it', () => {
  // A refund, a discount, a split payment, an exchange below zero and a void bill: a list that
  // counted one of them by another rule than its figure would differ.
  const sales = [
    { total_amount: -150, gross_profit: -50, is_refund: true, refund_id: 1, cashier_id: 7 },
    { total_amount: 550, gross_profit: 150, discount_amount: 50, cashier_id: 7 },
    { total_amount: 1000, payment_method: '{"cash":400,"card":600}' },
    { total_amount: -40, is_exchange: true },
    { total_amount: 99, status: 'void' },
  ]
  const period = {
    bills: billsOf(...sales),
    tokens: [],
    customers: new Map(),
    registers: new Map(),
    quantities: new Map(),
  }
  const lists = [
    ['sales'],
    ['grossProfit'],
    ['discounts'],
    ['refunds'],
    ['paymentMethodBills', 'cash'],
    ['cashierBills', 'unknown'],
  ] as const
  const figures = figuresOf(...sales)
  // paymentModes[0] and soldBy[0] are read by position, so cash and the bills without a cashier
  // must stay in front: 1000 - 40 = 960 against 550 - 150 = 400 for cashier 7. A limit of 1 must
  // not cut the sum of the group.
  expect(
    lists.map(
      ([list, of]) =>
        listBills(period, { list, of, grouping: 'day', isHighestFirst: false, limit: 1 }).groups[0]?.cents,
    ),
  ).toEqual([
    figures.totalSales,
    figures.grossProfit,
    figures.discountTotal,
    figures.refundAmount,
    figures.paymentModes[0]?.cents,
    figures.soldBy[0]?.cents,
  ])
})

test('charges are among the items but in no category', () => {
  // The quantity of 0 is expected to count as one piece, so Soap brings 1000 cents. It is on top
  // although the delivery brought 50 rupees.
  const lines = [
    { product_name: 'Soap', item_code: 's1', quantity: 0, unit_price: 10, category_id: 3 },
    { product_name: 'Delivery', item_code: 'CHARGE', quantity: 1, line_total: 50 },
  ]
  expect(computeItems(billsOf({ total_amount: 60 }), () => lines, new Map([['3', 'Bath']]))).toMatchObject({
    top: { label: 'Soap (S1)', count: 1 },
    items: [{}, { label: 'Delivery (CHARGE)' }],
    categories: [{ label: 'Bath', cents: 1000 }],
  })
})

test('expenses are grouped whatever their case, and compared with those before', () => {
  const of = (...rows: [string, number][]) =>
    toReportExpenses(
      rows.map(([category, amount]) => ({ category, amount })),
      ZONE,
    )
  // Tea has 75 of 100 now and had 50 before, hence 75 % and a rise of 50 %. Rent, spent only
  // before, gets no row.
  expect(
    groupExpenses(of(['tea', 50], ['TEA', 25], ['', 25]), of(['Tea', 50], ['Rent', 9]), 'category'),
  ).toEqual([
    { name: 'Tea', cents: 7500, count: 2, sharePct: 75, trendPct: 50 },
    { name: 'Uncategorized', cents: 2500, count: 1, sharePct: 25, trendPct: 100 },
  ])
})

// This Week and This Year cover the same days here but step back to different dates, so a period
// must carry more than its start and end.
test.each([
  ['This Week', '2024-01-01', '2024-01-07', '2023-12-25'],
  ['Last Week', '2023-12-25', '2023-12-31', '2023-12-18'],
  ['Last Month', '2023-12-01', '2023-12-31', '2023-11-01'],
  ['This Year', '2024-01-01', '2024-01-07', '2023-12-31'],
])('"%s" on Sunday, 7 January 2024', (name, start, end, before) => {
  const period = QUICK_RANGES[name]?.('2024-01-07')
  expect([period?.start, period?.end, period && stepPeriod(period, -1).start]).toEqual([start, end, before])
})

test('periods are compared with as many days before, and grouped when they are long', () => {
  expect(previousDays({ start: '2024-03-01', end: '2024-03-31' })).toEqual({
    start: '2024-01-30',
    end: '2024-02-29',
  })
  // Ten days stay ungrouped, eleven are grouped by day, and twelve that reach into April by month.
  const modes = ['03-30', '03-31', '04-01'].map(day =>
    getDrillGroupingMode({ start: '2024-03-21', end: `2024-${day}` }),
  )
  expect(modes).toEqual(['none', 'day', 'month'])
  // A first loss is no rise.
  expect([computeTrendPct(-5, 0), computeTrendPct(0, 5), computeTrendPct(-5, -10)]).toEqual([-100, -100, 50])
})

test('shares of the profit always make a hundred', () => {
  const percents = (profitDividePercents: number[]) =>
    normalizeReportPreferences({ profitDividePercents }).profitDividePercents
  expect([percents([60, 40.03]), percents([60, 40.1]), balanceProfitPercents(3, [70, 40, 5])]).toEqual([
    [60, 40.03],
    [50, 50],
    [70, 40, 0],
  ])
  const preferences = normalizeReportPreferences({
    profitDivideEnabled: 1,
    profitDividePercents: [75, 25],
    profitDivideLabels: [' ', 'Asha'],
  })
  expect(computeProfitShares(-200, preferences)).toEqual([
    { label: 'Share 1', percent: 75, cents: -150 },
    { label: 'Asha', percent: 25, cents: -50 },
  ])
  const three = { ...preferences, profitDivideParts: 3 as const, profitDividePercents: [50, 30, 20] }
  // Half of this is 327,527.5 and 30 % is 196,516.5, so Math.round on each share alone would miss
  // the sum by a cent.
  const cents = computeProfitShares(-655_055, three).map(share => share.cents)
  expect(cents.reduce((sum, share) => sum + share)).toBe(-655_055)
})
