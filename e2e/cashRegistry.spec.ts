/*
 * Follows one drawer through a single long test: opened in the office, closed short, corrected,
 * recalled to the till, partly emptied and closed even. Each stage starts from the sums of the one
 * before, so an amount changed early shifts the expectations after it. The outcome is read from
 * the page, from the slips the printer received and finally from the server's record of the
 * register. The printer is plugged in before the shop is opened and chosen before the first sale.
 */
import { typeInto } from './support/keys'
import { looksRight } from './support/look'
import { choosePrinter, paperOf, plugInPrinter } from './support/printer'
import { openShop } from './support/shop'
import { expect, test } from './support/test'
import { sell, serverRecords, stockProduct } from './support/till'

test('a drawer is opened and closed in the office, corrected, recalled to the till and closed again', async ({
  newDevice,
}) => {
  const device = await newDevice()
  const { page } = device
  const dialog = (name: string) => page.getByRole('dialog', { name })
  // The last match is taken because a dialog can repeat the name of the button that opened it, as
  // Open Register does, and the dialog's own button comes later in the page.
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().press('Enter')
  const figure = (name: string) => page.locator(`dt:text-is("${name}") + dd`).first()
  // Runs of spaces become one, so the expectations don't depend on how a slip pads its columns.
  const papers = async () => (await paperOf(page)).slips.map(({ text }) => text.replace(/ +/g, ' '))
  const saved = () => expect(page.getByRole('dialog')).toHaveCount(0)
  const choose = async (name: string) => {
    // A dialog still open from the step before would stand in front of the Actions menu.
    await saved()
    await press('Actions')
    await page.getByRole('menuitem', { name }).click()
  }
  await plugInPrinter(page)
  const { username } = await openShop(device)
  await choosePrinter(page)
  const soap = await stockProduct(page, 'Soap', 50)

  await press('Open Cash Registry')
  await expect(page.getByText('No register history yet')).toBeVisible()
  await press('Open Register')
  await typeInto(page.getByLabel('Opening Cash Balance'), '1000')
  await press('Open Register')
  await expect(figure('Expected Balance')).toHaveText('Rs. 1,000')
  await sell(page, soap, 6)
  await choose('Cash In')
  await expect(dialog('Cash In')).toContainText(`· ${username}`)
  await typeInto(page.getByLabel('Amount *'), '50.50')
  // The amount alone is refused. The dialog stays open with the 50.50 in it, so picking a reason
  // is enough for the second try.
  await press('Add Cash')
  await expect(page.getByText('Please enter a reason')).toBeVisible()
  await press('Change refill')
  await looksRight(page, 'registry-movement')
  await press('Add Cash')
  // 1,000 at the opening + 600 for six soaps + 50.50 put in.
  await expect(figure('Expected Balance')).toHaveText('Rs. 1,650.50')
  await saved()
  await looksRight(page, 'registry-open')

  await choose('Close Register')
  await typeInto(page.getByLabel('Actual Cash Count'), '1600')
  // The closed form keeps the count, and only as long as its page is there.
  await page.keyboard.press('Escape')
  await press('Home')
  await press('Stay')
  await choose('Close Register')
  // The count of 1,600 is still there after Escape and Stay: 1,600 − 1,650.50 = −50.50.
  await expect(dialog('Close Register')).toContainText('Difference: −Rs. 50.50 (Short)')
  await looksRight(page, 'registry-close')
  await press('Close Register')
  await expect(figure('Short')).toHaveText('Rs. 50.50')
  await expect.poll(papers).toEqual([expect.stringContaining('Short Rs.50.50')])
  await saved()
  await looksRight(page, 'registry-report')
  await page.getByTitle('Click to view sales').first().click()
  await expect(dialog('Sales for Register')).toContainText('Rs. 600')
  await press('Close sales')
  await saved()

  await press('Edit cash count')
  await typeInto(page.getByLabel('Counted cash (Rs.)'), '1660')
  await press('Save report')
  await saved()
  // The expected balance stays 1,650.50 and only the count changes: 1,660 − 1,650.50 = 9.50.
  await expect(figure('Excess')).toHaveText('Rs. 9.50')
  await expect(page.getByText(`was Rs. 1,600 · changed by ${username}`)).toBeVisible()
  await press('Back')
  await expect(page.getByText('Register is Closed')).toBeVisible()
  await looksRight(page, 'registry-history')
  await press('View report')
  await press('Recall to POS')
  // The drawer goes on from this count. The server keeps 1,700 − 1,650.50 = 49.50 as the recall
  // adjustment checked at the end.
  await typeInto(page.getByLabel('Counted cash (Rs.)'), '1700')
  await press('Recall & open POS')
  await saved()

  // The key that closes the register takes cash out when it is held.
  await expect(page.getByText('Register open')).toBeVisible()
  await page
    .getByRole('button', { name: 'Close register', exact: true })
    .dispatchEvent('pointerdown', { button: 0 })
  // The limit is the 600 from the sale. The opening 1,000, the 50.50 put in and the 49.50 of the
  // recall don't count towards it.
  await expect(dialog('Cash Out')).toContainText('You can take out Rs. 600.')
  // 2 × 500 = 1,000 is above the limit, so the dialog refuses it and stays open for the correction
  // to one note.
  await typeInto(page.getByLabel('How many Rs. 500 notes'), '2')
  await press('Bank deposit')
  await press('Cash Out')
  await expect(dialog('Cash Out')).toContainText('You can only take out Rs. 600.')
  await looksRight(page, 'cash-out')
  await typeInto(page.getByLabel('How many Rs. 500 notes'), '1')
  await press('Cash Out')
  await expect(dialog('Cash Out')).toBeHidden()

  // Sooner it would be the second Enter of a scanner.
  await page.waitForTimeout(250)
  await press('Close register')
  // 1,700 − 500 taken out = 1,200, which is 12 × 100, so the difference is zero.
  await typeInto(page.getByLabel('Rs. 100', { exact: true }), '12')
  await press('Close Register')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Close Register' }).press('Enter')
  await expect(dialog('X-REPORT')).toContainText('ExcessRs. 0')
  await looksRight(page, 'x-report')
  // The first slip is that of the office close and was checked above. Exactly two more may follow,
  // the cash-out and the second close, so neither the correction nor the recall prints one.
  await expect
    .poll(async () => (await papers()).slice(1))
    .toEqual([
      expect.stringMatching(/^PERERA STORES.*Amount Rs.500.00/s),
      expect.stringContaining('Expected Balance Rs.1,200.00'),
    ])
  await expect
    .poll(() => serverRecords(page, 'cash_registers'))
    .toMatchObject([{ status: 'closed', closing_cash: 1200, difference: 0, recall_cash_adjustment: 49.5 }])
})
