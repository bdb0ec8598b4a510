/*
 * Follows one employee's month through the pages that show or change her pay and expects the same
 * figures in each. Functions run inside the page create the employee, most of her days, an advance
 * and a loan; the second day is entered by hand, the third is edited and the fifth deleted. The
 * totals, the printed slip and the salary report are then compared with the table below. Last, her
 * rates go up and the saved days are recalculated, so each part depends on the records left by the
 * one before.
 */
import type { Page } from '@playwright/test'
import { formatDisplayDate } from '../common/payroll/display'
import { businessMonthRangeYmd, formatBusinessDateYmd } from '../common/time/time'
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { choosePrinter, paperOf, plugInPrinter } from './support/printer'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { useService } from './support/till'

const MONTH = { file: 'e2e/inPage/monthOfWork.ts', name: 'monthOfWorkServices' }
const PATIENT = { timeout: 60_000 }
const NAME = 'Asha Wickramasinghe Perera'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true })

async function choose(page: Page, action: string) {
  await button(page, 'Actions').click()
  await page.getByRole('menuitem', { name: action }).click()
}

/**
 * The digits are the PIN that Asha is hired with below, and she is made an employees admin there.
 * Waiting for the question to go keeps the next click from landing while it is still open.
 */
async function approve(page: Page) {
  const question = page.getByRole('alertdialog', { name: 'approval required' })
  for (const digit of '4711') await question.getByRole('button', { name: digit, exact: true }).click()
  await expect(question).toBeHidden(PATIENT)
}

// Rs 100 an hour, 150 for overtime, a break of 1 h in 9, EPF 8 %, Rs 100 a day for transport.
//        on the clock   regular    OT   pieces   EPF   advance   balance
//   1st  day off
//   2nd  10 h               800   150    76.50    76              950.50
//   3rd  4 h 30             400                   32              368.00
//   4th  9 h                800                   64       100    636.00
// Paid out beside: an advance of 300, and 250 of a loan. 1,954.50 - 550 = 1,404.50; with transport 1,704.50.
test('a month of work comes to the same pay on the page, in the report, on the slip and on the server', async ({
  newDevice,
}) => {
  test.slow()
  // Nobody enters hours that are still to come.
  const daysAhead = Math.max(0, 6 - Number(formatBusinessDateYmd().slice(8)))
  const office = await newDevice('till', { clockAheadInMs: daysAhead * 86_400_000 })
  const { page } = office
  // Calls a function of the MONTH file by its name. `Result` is the caller's word for what comes
  // back; nothing checks it.
  const use = <Result>(service: string, ...given: unknown[]) =>
    useService<Result>(page, MONTH, service, ...given)
  const isInStep = () => expect.poll(() => use('isInStep'), PATIENT).toBe(true)
  // The zero is put in front as it stands, so this works for the days 1 to 9 only.
  const day = (date: number) => `${formatBusinessDateYmd().slice(0, 8)}0${date}`
  const shown = (date: number) => formatDisplayDate(day(date))
  const dialog = (name: string) => page.getByRole('dialog', { name })
  const totals = page.getByRole('region', { name: 'Period totals' })
  await plugInPrinter(page)
  await openShop(office)
  await choosePrinter(page)

  const terms = { rate: 100, ot_rate: 150, break_hours: 1, epf_etf_enabled: 1, leave_per_month: 4 }
  const extras = { pay_for_products: 1, allowances: [{ name: 'Transport', amount: 2600 }] }
  const asha = await use<string>('hire', { name: NAME, is_employees_admin: 1, ...terms, ...extras }, '4711')
  await use('addPieceWork', 'Gift basket', 25.5)
  await use('takeDayOff', asha, day(1))
  // Starts as a full day of nine hours and is cut to 4 h 30 by the edit further down.
  await use('work', asha, day(3), '08:00', '17:00')
  await use('work', asha, day(4), '08:00', '17:00', 100)
  // This day is there to be deleted, so it must not show in any of the totals.
  await use('work', asha, day(5), '08:00', '15:00')
  await use('payAdvance', asha, 300)
  // A loan of 1,000 in four parts: the one collected is the 250 in the sum above.
  await use('lendAndCollectOnce', asha, 1000, 4)
  await isInStep()

  await button(page, 'Open Employees').click()
  await button(page, 'Open Manual Entry').click()
  await approve(page)
  await page.getByRole('combobox', { name: 'Employee' }).click()
  await page.getByRole('option', { name: NAME }).click()
  await typeInto(page.getByRole('textbox', { name: 'Date' }), shown(2))
  // Earlier than the clock in, so the entry is refused and the dialog stays open for the
  // correction.
  await field(page, 'Clock out').fill('06:00')
  await button(page, 'Save entry').click()
  await expect(page.getByText('Clock out must be after clock in')).toBeVisible()
  await field(page, 'Clock out').fill('18:00')
  // Three baskets at 25.50 make 76.50. Ten hours less the break leave 8 regular and 1 of overtime,
  // 800 + 150; EPF is 8 % of those 950 without the pieces, 76. So 950 + 76.50 - 76 = 950.50.
  await typeInto(field(page, 'Count of Gift basket'), '3')
  await expect(dialog('Manual attendance entry')).toContainText('Pay balanceRs. 950.50')
  await looksRight(page, 'attendance-manual')
  await button(page, 'Save entry').click()
  await expect(dialog('Manual attendance entry')).toBeHidden()

  await button(page, 'Open Attendance').click()
  await expect(button(page, NAME)).toBeVisible()
  await looksRight(page, 'attendance-list')
  await button(page, NAME).click()
  await button(page, `View attendance ${shown(3)}`).click()
  await expect(dialog('Attendance details')).toContainText('Completed · 100%')
  await looksRight(page, 'attendance-details')
  await button(page, 'Edit attendance').click()
  await approve(page)
  await field(page, 'Clock out').fill(`${day(3)}T12:30`)
  await looksRight(page, 'attendance-edit')
  await button(page, 'Save changes').click()
  // 4 h 30 is half of nine hours, and the break shrinks with it to 30 minutes, which leaves 4 paid
  // hours: 400 - 32 = 368.
  await expect(page.getByRole('row', { name: shown(3) })).toContainText(/Rs. 368.00.*Half day · 50%/)
  await expect(page.getByRole('row', { name: shown(1) })).toContainText('Day off')
  await button(page, `View attendance ${shown(5)}`).click()
  await button(page, 'Delete').click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await approve(page)
  // Hours on the clock are 10 + 4.5 + 9 = 23.5, breaks included. The advance of 100 given on the
  // 4th is already in that day's balance, so 550 holds just the 300 and the 250.
  await expect(totals).toContainText(/23h 30m.*1h 00m.*Rs. 150.00.*Rs. 1,404.50.*Advance: Rs. 550.00/)
  await button(page, 'Print slip').scrollIntoViewIfNeeded()
  await looksRight(page, 'attendance-month')

  await button(page, 'Print slip').click()
  // The slip counts differently from the page: gross includes the pieces and 300 for transport,
  // and all advances stand together, 100 + 300 + 250 = 650. 2,526.50 - 172 - 650 = 1,704.50.
  await expect
    .poll(async () => (await paperOf(page)).slips.at(-1)?.text, PATIENT)
    .toMatch(/Transport +300.*Gross Pay +2,?526.50.*\(8%\) +172.*Adv +650.*NET PAY +Rs.1,?704.50/s)

  await page.goBack()
  // The list must be back before the second step back, or the two navigations could run into each
  // other.
  await expect(button(page, NAME)).toBeVisible()
  await page.goBack()
  await button(page, 'Open Salary Report').click()
  await page.getByRole('combobox', { name: 'Employee' }).click()
  await page.getByRole('option', { name: NAME }).click()
  await typeInto(
    page.getByRole('textbox', { name: 'End date' }),
    formatDisplayDate(businessMonthRangeYmd().end),
  )
  await typeInto(page.getByRole('textbox', { name: 'Start date' }), shown(1))
  await button(page, 'View report').click()
  await expect(page.getByRole('region', { name: 'Summary' })).toContainText(
    /Days worked3.*Gross.*2,526.50.*Net pay.*1,704.50/,
  )

  await isInStep()
  await page.goBack()
  await button(page, 'Open Attendance').click()
  await button(page, NAME).click()
  await choose(page, 'Recalculate pay')
  await button(page, 'Preview calculation').click()
  // With unchanged terms the calculation has to reproduce what is saved, before the 550 and the
  // transport come in.
  await expect(dialog('Recalculate pay')).toContainText('Saved Rs. 1,954.50New Rs. 1,954.50', PATIENT)
  // A raise to 120 and 180: 2,400 + 180 + 76.50 - 206.40 - 100 = 2,350.10.
  await use('changeTerms', asha, { rate: 120, ot_rate: 180 })
  await isInStep()
  // This preview was made before the raise, so applying it must be refused. The three records are
  // the 2nd, 3rd and 4th.
  await button(page, 'Recalculate 3 records').click()
  await expect(page.getByText('Attendance or pay settings changed. Preview again.')).toBeVisible(PATIENT)
  await button(page, 'Preview calculation').click()
  // The saved sum is still the old one, so the refused attempt wrote nothing.
  await expect(dialog('Recalculate pay')).toContainText('Saved Rs. 1,954.50New Rs. 2,350.10', PATIENT)
  await looksRight(page, 'attendance-recalculation')
  await button(page, 'Recalculate 3 records').click()
  // The recalculated 2,350.10 less the same 550 paid out beside.
  await expect(totals).toContainText('Rs. 1,800.10', PATIENT)
})
