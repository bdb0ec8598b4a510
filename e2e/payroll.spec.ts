/*
 * Follows the pay of one employee from a loan and advances, through a day off, to the printed
 * salary slip. The office works in the screens, while the till changes the same loan through
 * services called in its page, without a network. The steps build on one another: the loan payment
 * becomes an advance, which the totals, the report and the slip count later. Both devices have to
 * agree on the loan before the office goes on.
 */
import type { Page } from '@playwright/test'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { choosePrinter, paperOf, plugInPrinter } from './support/printer'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { serverRecords, useService } from './support/till'

const SERVICES = { file: 'e2e/inPage/payroll.ts', name: 'payrollServices' }
const NAME = 'Asha Wickramasinghe Perera'
/**
 * Gives back a poll without its matcher, so the caller says what to expect, and the state is read
 * again until it fits or a minute has passed.
 */
const stateOf = (page: Page) => expect.poll(() => useService(page, SERVICES, 'state'), { timeout: 60_000 })

test('a day off is taken back, and an advance and a loan that two devices pay and change come out on the slip', async ({
  newDevice,
}) => {
  test.setTimeout(300_000)
  const [office, till] = [await newDevice(), await newDevice()]
  const { page } = office
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const field = (name: string) => page.getByLabel(name, { exact: true })
  // Leaving the field lets the page do what it does on blur before the next step starts.
  const enter = async (name: string, text: string) => {
    await typeInto(field(name), text)
    await field(name).blur()
  }
  const confirm = (name: string) => page.getByRole('alertdialog').getByRole('button', { name }).click()
  const chooseHer = async () => {
    await typeInto(page.getByRole('combobox', { name: 'Employee' }), 'Asha')
    await page.getByRole('option', { name: NAME }).click()
  }
  // The tiles are on the page that Back leads to, so this works from one level below it.
  const switchTo = async (tile: string) => {
    await button('Back').click()
    await page.getByRole('button', { name: `Open ${tile}` }).click()
  }
  await plugInPrinter(page)
  const shop = await openShop(office)
  await signIn(till, shop)
  await choosePrinter(page)
  await useService(page, SERVICES, 'hireAndWork', NAME)
  await useService(page, SERVICES, 'advance', 250)
  await button('Open Employees').click()

  await button('Open Employee Loans').click()
  await button('+ New Loan').click()
  await chooseHer()
  await enter('Amount', '900')
  await enter('Installments', '3')
  await enter('Loan date', '15.03.2025')
  // 900 in 3 parts is 300.00 each. The first is due on the loan date itself and the others a month
  // apart, which ends on 15.05.
  await expect(page.getByText('3 × 300.00 = 900.00 · dues 15.03.2025 → 15.05.2025')).toBeVisible()
  await looksRight(page, 'loan-new')
  await button('Create').click()
  // The till has to hold the loan before its network is cut, or it would have nothing to change.
  await stateOf(till.page).toEqual({ installments: ['300 due', '300 due', '300 due'], advances: [250] })

  // Without a network the till lowers the second installment and pays the first, which the office pays too.
  till.network.cut()
  await useService(till.page, SERVICES, 'lower', 'inst2', 200)
  await useService(till.page, SERVICES, 'pay', 'inst1')
  const payFirst = page.getByRole('listitem').filter({ hasText: '#1' }).getByRole('button', { name: 'Paid' })
  // One rupee more than the 300 that are due is refused, and the field goes back to 300.00.
  await typeInto(field('Amount for payment 1'), '301')
  await payFirst.click()
  await expect(page.getByText('Increase not allowed')).toBeVisible()
  await expect(field('Amount for payment 1')).toHaveValue('300.00')
  await typeInto(field('Amount for payment 1'), '280')
  await payFirst.click()
  await expect(page.getByText('Balance 620.00')).toBeVisible()
  await looksRight(page, 'loan')
  // The payment of the office has to be on the server before the till comes back, so that it is
  // clear which of the two payments came first.
  await expect
    .poll(() => serverRecords(page, 'employee_loans'), { timeout: 60_000 })
    .toMatchObject([{ paid_amount: 280 }])
  till.network.restore()
  // Lowering the second installment to 200 moves 100 to the third, which makes 300, 200 and 400.
  // The office paid 280 of the first, so the 20 left over are shared by the other two: 210 and
  // 410, still 900 in all. The first was paid on both devices, yet only one advance of 280 is
  // added.
  for (const device of [office, till])
    await stateOf(device.page).toEqual({
      installments: ['280 paid', '210 due', '410 due'],
      advances: [250, 280],
    })
  // Escape takes the field away before it is left.
  await typeInto(field('Amount for payment 2'), '200')
  // No blur comes from the user here, but the typed 200 has to be kept, as opening the loan again
  // shows.
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: NAME }).click()
  await expect(field('Amount for payment 2')).toHaveValue('200.00')
  await button('Cancel loan').click()
  await confirm('Cancel loan')
  await expect(page.getByText('No loans')).toBeVisible()
  // A cancelled loan leaves the open list but can still be looked up, with its one payment
  // counted.
  await page.getByText('Cancelled', { exact: true }).click()
  await expect(page.getByRole('button', { name: NAME })).toContainText('1/3 paid')
  await looksRight(page, 'loans')

  await switchTo('Advance Payments')
  await enter('Period', '01.03.2025')
  // 250 and 280 make 530. The payment stays an advance although its loan was cancelled.
  await expect(page.getByRole('region', { name: 'Totals' })).toContainText('Rs. 530.00')
  await looksRight(page, 'advances')

  await switchTo('Day Off')
  await enter('Period', '01.03.2025')
  await button('+ Add Day Off').click()
  await chooseHer()
  await enter('Start', '05.03.2025')
  await enter('End', '06.03.2025')
  await enter('Notes', 'Wedding')
  await looksRight(page, 'day-off-new')
  await button('Create pending').click()
  // Both ends count, so the 5th to the 6th is two days.
  await expect(page.getByText('05.03.2025 → 06.03.2025 · 2 day(s)')).toBeVisible()
  await looksRight(page, 'day-offs')
  await button('Approve').click()
  // A string is walked through character by character, which gives one press per digit.
  for (const digit of '4711')
    await page.getByRole('alertdialog').getByRole('button', { name: digit, exact: true }).click()
  await expect(page.getByText(`Wedding Approved by ${NAME}`)).toBeVisible()
  // An approved day off is cancelled first and deleted after that, each with its own question.
  await button('Cancel').click()
  await confirm('Cancel day off')
  await expect(page.getByText('cancelled', { exact: true })).toBeVisible()
  await button('Delete').click()
  await confirm('Delete')
  await expect(page.getByText('No day offs in range')).toBeVisible()

  // Up to a day that is still to come, since the advances were paid today.
  await switchTo('Salary Report')
  await chooseHer()
  // Its month is not chosen any more once a day of it was typed, and gives the whole month again.
  await enter('Start date', '05.03.2025')
  await page.getByRole('combobox', { name: 'Month' }).click()
  await page.getByRole('option', { name: 'March' }).click()
  await expect(field('Start date')).toHaveValue('01.03.2025')
  // With a year added, the day is still ahead even when the test runs on the last day of December.
  await enter('End date', `31.12.${new Date().getFullYear() + 1}`)
  await button('View report').click()
  // 1,600 regular, 150 overtime, 50 for candles and 200 for meals; less 140 EPF and 100 + 250 + 280 in advances.
  await expect(page.getByRole('region', { name: 'Summary' })).toContainText(
    'GrossRs.2,000.00Net payRs.1,230.00',
  )
  await looksRight(page, 'salary-report')
  await page.getByRole('table').scrollIntoViewIfNeeded()
  await looksRight(page, 'salary-report-end')
  await button('Print slip').click()
  await expect(page.getByText('Salary slip printed')).toBeVisible()
  // The commas are optional, and the `s` flag lets `.*` run across the lines of the slip. The
  // advances are 100 + 250 + 280 = 630, and 2,000 less 140 and 630 is 1,230.
  expect((await paperOf(page)).slips.at(-1)?.text).toMatch(
    /Gross Pay +2,?000\.00.*Salary Adv +630\.00.*NET PAY +Rs\.1,?230\.00/s,
  )
})
