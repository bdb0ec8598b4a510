/*
 * Checks the reports against figures worked out by hand. The first test sets the till's clock to a
 * Sunday in 2024, books a week of trade through services run in the page, and follows the numbers
 * from the cards down to single bills, offline and again after everything is sent. The second
 * looks at the same kind of figures from a phone in another time zone, signed in as somebody who
 * lacks many of the report rights. The steps build on each other, so a sale added in one changes
 * the totals of the later ones.
 */
import type { Page } from '@playwright/test'
import { looksRight } from './support/look'
import { OtherDevice } from './support/otherDevice'
import { openShop, signIn } from './support/shop'
import { expect as expectSoon, test } from './support/test'
import { registerOf, useService } from './support/till'

const REPORTS = { file: 'e2e/inPage/reports.ts', name: 'reportServices' }
/**
 * 06:30 UTC is 12:00 in Colombo, so the day is the same in both zones.
 */
const SUNDAY_NOON = '2024-03-17T06:30:00.000Z'
/**
 * Assertions that name no timeout of their own wait up to 45 seconds here.
 */
const expect = expectSoon.configure({ timeout: 45_000 })

/**
 * Several buttons may carry the same name; the last in document order is taken. `exact` has no
 * effect when the name is a regular expression.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last()
const card = (page: Page, name: string) => page.getByRole('region', { name, exact: true })
/**
 * The texts become one pattern with gaps allowed between them. They are regular expression source,
 * so brackets need escaping, a dot matches any character and a closing `$` demands that nothing
 * follows.
 */
const inOrder = (...texts: string[]) => new RegExp(texts.join('.*'))

test('every number of a week is the one worked out by hand, and opens its bills', async ({ newDevice }) => {
  test.slow()
  // The offset is negative: it takes the device's clock back from now to that Sunday.
  const till = await newDevice('till', { clockAheadInMs: Date.parse(SUNDAY_NOON) - Date.now() })
  const { page } = till
  const details = card(page, 'Report details')
  const other = await OtherDevice.signIn(await openShop(till))
  await button(page, 'Open Reports').click()
  await expect(page.getByText('Nothing to show for these dates')).toBeVisible()
  await looksRight(page, 'reports-empty')

  const products = await other.addProducts(2)
  // Trade can be booked only with products the till already has, so wait for both.
  for (const id of products) await expect.poll(() => useService(page, REPORTS, 'hasProduct', id)).toBe(true)
  // A plain script from the same origin gives access to the same storage while the app itself is
  // not running in the page.
  await page.goto('/app/agent.js')
  await useService(page, REPORTS, 'tradeSinceLastSunday', ...products)
  await page.goto('/app/')
  await button(page, /^(Open )?Reports$/).click()
  await expect(page.getByTitle('11.03.2024: Rs. 1,800')).toBeVisible()
  await registerOf(page).open(1000)
  // The day's trade is booked without a network, so the first figures must come from the device
  // itself.
  await till.goOffline()
  await useService(page, REPORTS, 'tradeForADay', ...products)

  await expect(card(page, 'Total sales')).toContainText(inOrder('5 bills', 'Rs. 2,530'))
  expect(await useService(page, REPORTS, 'salesElsewhere')).toEqual([2530, 2530])
  await button(page, 'Choose dates').click()
  await button(page, 'This Week').click()
  // The cards explain each other. 1,800 + 300 - 450 + 2,530 = 4,180, which is also 2,780 cash +
  // 900 card + 500 credit. 4,180 / 7 bills = 597.14, and 1,400 profit - 520 expenses = 880.
  // Cashiers show 4,780 because the 600 refunded is not taken off there. Growth from 1,500 to
  // 4,180 is 178.67%.
  const expectCards = async () => {
    for (const [name, texts] of Object.entries({
      'Total sales': [
        '7 bills',
        'Rs. 4,180',
        'Discount Rs. 250',
        'Avg sale Rs. 597.14',
        'Highest Rs. 1,800',
        '178.67%',
      ],
      'Gross profit': ['Rs. 1,400', 'Highest Rs. 600', 'Expenses Rs. 520', 'Net profit Rs. 880'],
      'Goods that came back': ['Exchange Rs. 500', 'Refund Rs. 600'],
      TAX: ['Rs. 80'],
      'TOP CUSTOMER': ['Kamala'],
      'Payment methods': ['Cash Rs. 2,780 5 bills', 'Card Rs. 900', 'Credit Rs. 500'],
      Cashiers: ['Rs. 4,780 7 bills'],
      'Best sellers': ['Soap 13 sold', 'Drinks 7 sold · Rs. 3,500'],
      'Sales trend': ['Rs1.8K11.03', 'Rs30013.03', 'Rs-45015.03', 'Rs2.5K17.03'],
    }))
      await expect(card(page, name)).toContainText(inOrder(...texts))
  }
  await expectCards()
  await looksRight(page, 'reports')
  await till.goOnline()

  // The rows add up to their cards: 600 + 400 + 200 + 150 + 150 + 100 + 0 - 50 - 150 = 1,400
  // profit, 200 + 50 = 250 discount, 150 + 450 = 600 refunded.
  for (const [name, ...texts] of [
    [
      'Gross profit',
      'MONDAYRs. 600',
      'SPLIT2Rs. 400',
      'CREDITRs. 200',
      'Rs. 150',
      'Rs. 150',
      'WEDNESRs. 100',
      'SWAPPDRs. 0',
      'Rs. -50',
      'Rs. -150$',
    ],
    [/^Discount/, 'MONDAY-Rs. 200', 'DISCNT-Rs. 50$'],
    [/^Refund/, 'Refunded', 'Rs. 150', '15.03.2024', 'Rs. 450$'],
    [/^Exchange/, 'SWAPPDRs. 100', 'SPLIT2Rs. 1,080$'],
    [/Rs. 4,780/, 'All registers', '7 bills', 'SWAPPD', 'MONDAY'],
    [/^Top stock/, 'Soap \\(S1\\)13', 'Tea \\(T1\\)7'],
    [/^Top category/, 'DrinksRs. 3,500', 'BathRs. 1,950'],
  ] as const) {
    await button(page, name).click()
    await expect(details).toContainText(inOrder(...texts))
    await button(page, 'Back to reports').click()
  }

  await test.step('Back returns one step', async () => {
    await button(page, /^Card Rs/).click()
    await expect(details).toContainText(inOrder('Card Payments - Bills', 'SPLIT2Rs. 600', 'WEDNESRs. 300$'))
    await button(page, 'Open bill SPLIT2').click({ position: { x: 5, y: 5 } })
    await expect(page.getByRole('dialog')).toContainText('Tea')
    // Three steps were taken, so three times Back: out of the bill, out of the card's bill list,
    // out of the payment modes.
    await page.goBack()
    await expect(page.getByRole('dialog')).toBeHidden()
    await page.goBack()
    await expect(details).toContainText('Payment Modes')
    await page.goBack()
    await button(page, /^Expenses Rs. 520/).click()
    await button(page, /^Transport \(1\)/).click()
    await button(page, /^Van To Town \(1\)/).click()
    await looksRight(page, 'reports-expenses')
    await button(page, 'Previous period').click()
    await expect(details).toContainText('No expenses in this date range')
    // Returns to the week with the trade, which the following steps still count on.
    await button(page, 'Next period').click()
    await button(page, 'Back to reports').click()
  })

  await test.step('the figures stay when the server has booked everything', async () => {
    await expect.poll(() => useService(page, REPORTS, 'hasUnsentChanges')).toBe(false)
    // The same figures again, now that the server's answers may have replaced what the till had
    // worked out by itself.
    await expectCards()
  })

  await test.step('a sale of another till joins the open list', async () => {
    await button(page, 'Total sales').click()
    // 100 pieces at Rs. 150 make the Rs. 15,000 that has to appear at the top of a list already
    // open. The date is overwritten because the sale has to fall on the till's Sunday.
    const sale = other.sale(products[0], 100)
    await other.push([{ ...sale, data: { ...sale.data, created_at: SUNDAY_NOON } }])
    await button(page, 'Highest').click()
    await expect(details).toContainText(
      inOrder(
        '× 100',
        'Rs. 15,000',
        'Rs. 1,800',
        'Rs. 1,080',
        'Rs. 550',
        'Rs. 500',
        '× 3RefundedEdited',
        'Rs. 450',
        'Rs. 100',
        'Rs. -150',
      ),
    )
    await looksRight(page, 'reports-bills')
    await button(page, 'Back to reports').click()
  })

  await useService(page, REPORTS, 'prefer', {
    tableView: true,
    profitDivideEnabled: true,
    showStockValues: true,
  })
  // The worker must be active before the network goes, since the next page load can then be
  // answered by it alone.
  await page.evaluate(async () => {
    await navigator.serviceWorker.register('/app/agent.js')
    await navigator.serviceWorker.ready
  })
  await till.goOffline()
  await page.goto('/app/')
  await button(page, /^(Open )?Reports$/).click()
  // The day's 2,530 and the other till's 15,000 make 17,530.
  await expect(page.getByRole('table')).toContainText(inOrder('Rs. 17,530', 'Share 1', 'Top Stocks'))
  await looksRight(page, 'reports-table')
})

test('months and days are those of the business on a device in another zone, and rights hide their figures', async ({
  newDevice,
}) => {
  test.slow()
  const [till, phone] = [await newDevice(), await newDevice('phone', { timeZone: 'America/Los_Angeles' })]
  const { page } = phone
  const details = card(page, 'Report details')
  const shop = await openShop(till)
  const other = await OtherDevice.signIn(shop)
  const [soap] = await other.addProducts(1)
  // Tax 7 and discount 9 are there to be looked for later, when neither may be shown.
  const soldAt = (created_at: string, quantity: number) => {
    const sale = other.sale(soap, quantity)
    return { ...sale, data: { ...sale.data, created_at, tax_amount: 7, discount_amount: 9 } }
  }
  // A minute before midnight in Colombo, and midnight itself.
  await other.push([
    ...Array.from({ length: 120 }, () => soldAt('2024-03-31T18:29:00.000Z', 100)),
    soldAt('2024-03-31T18:30:00.000Z', 1),
  ])
  const withheld = [
    'profit',
    'gross_profit',
    'stocks',
    'categories',
    'receipts',
    'tax',
    'discount',
    'avg_sales',
    'payment_modes',
    'sold_by',
  ]
  await signIn(
    phone,
    await other.hire(
      shop,
      withheld.map(right => `reports.view_${right}`),
    ),
  )
  await button(page, 'Open Reports').click()
  await button(page, 'Choose dates').click()
  await page.getByRole('textbox', { name: 'Start date' }).fill('15.03.2024')
  await page.getByRole('textbox', { name: 'End date' }).fill('10.04.2024')
  await page.getByRole('textbox', { name: 'End date' }).blur()
  await expect(page.getByTitle('03/2024: Rs. 1,800,000')).toBeAttached()
  await expect(page.locator('[aria-busy=true]')).toHaveCount(0)
  await looksRight(page, 'reports-dates')
  await button(page, 'Show reports').click()

  // Seeing the April figure first matters, because the check for absent words would also pass on a
  // page not drawn yet. In Los Angeles that sale falls at 11:30 on 31 March, so the device's own
  // zone would have counted it to March.
  await expect(button(page, '04/2024: Rs. 150')).toBeVisible()
  await expect(page.getByRole('main')).not.toContainText(
    /profit|\d bills?|TAX|Discount|Avg|Payment|Cashiers|Top/i,
  )
  // 120 bills of 100 pieces at Rs. 150 are 1,800,000.
  await button(page, '03/2024: Rs. 1,800,000').click()
  await button(page, /^31.03.2024 Rs. 1,800,000/).click()
  const bills = details.getByRole('button', { name: /^Open bill/ })
  await expect(bills.first()).toBeVisible()
  await expect(details).not.toContainText('−Rs. 9')
  // The list gives out its bills as one scrolls, so scrolling to the last one is repeated until
  // all 120 are there.
  await expect(async () => {
    await bills.last().scrollIntoViewIfNeeded()
    expect(await bills.count()).toBe(120)
  }).toPass()
  for (const title of ['03/2024 - By Day', 'Sales by Month (Highest First)']) {
    await page.goBack()
    await expect(details).toContainText(title)
  }
  await page.goBack()
  await expect(page.getByText('SALES TREND (DAILY IN MONTH)')).toBeVisible()
  await looksRight(page, 'reports-month')
})
