/*
 * Follows what one till does in the activity bar of another device that nobody reloads. The till
 * sells, receives a supplier's bill and opens its register; the office waits for each to arrive,
 * then opens lines of the panel and checks the record or page behind them.
 */
import { looksRight } from './support/look'
import { openShop, signIn } from './support/shop'
import { expect, test } from './support/test'
import { billFrom, registerOf, sell, stockProduct } from './support/till'

const SOAP = 'Sandalwood and Turmeric Herbal Bathing Soap, Family Pack'
const PATIENT = { timeout: 60_000 }

test('a sale at another till appears in the activity bar by itself, and the lines open their records', async ({
  newDevice,
}) => {
  test.slow()
  const [till, office] = [await newDevice(), await newDevice()]
  const { page } = office
  page.setDefaultTimeout(PATIENT.timeout)
  const bar = page.getByRole('button', { name: /^View activity/ })
  const panel = page.getByRole('region', { name: 'Recent activity' })
  const dialog = page.getByRole('dialog')
  // Several lines may carry the same title, so the first is taken. The panel has to close by
  // itself when a line is chosen.
  async function open(title: string) {
    await bar.click()
    await panel.getByTitle(title).first().click()
    await expect(panel).toBeHidden()
  }

  await signIn(office, await openShop(till))
  // Any text that does not begin with "Loading" will do. The till starts only after that, so the
  // bar is ready before there is news.
  await expect(bar).toHaveAccessibleDescription(/^(?!Loading)./, PATIENT)
  const soap = await stockProduct(till.page, SOAP, 20_000)
  await billFrom(till.page, 'Wickramasinghe and Sons', 1_250_000)
  await sell(till.page, soap, 12_345)
  // 12,345 pieces for Rs. 1,234,500 come to Rs. 100 each. The bill number differs from run to run,
  // so any will do.
  await expect(bar).toHaveAccessibleDescription(/^Sale Rs. 1,234,500 #\S+ · Cash$/, PATIENT)
  await expect(bar).toHaveAccessibleName(/^View activity, \d+ new$/, PATIENT)
  await looksRight(page, 'activity-bar')

  await bar.click()
  // Opening the panel marks everything as seen: the count of new entries leaves the name.
  await expect(bar).toHaveAccessibleName('View activity')
  await expect(panel).toContainText(`Stock out · ${SOAP} · 12345`, PATIENT)
  await looksRight(page, 'activity-panel')
  await panel.getByRole('button', { name: 'Refund', exact: true }).click()
  await expect(panel).toContainText('No refund activity yet')
  await panel.getByRole('button', { name: 'All', exact: true }).click()
  await page.keyboard.press('Escape')
  await expect(panel).toBeHidden()
  await expect(bar).toBeFocused()

  for (const [title, text] of [
    ['Open bill', 'Bill qty: 12,345'],
    ['Open stock movement', SOAP],
    ['Open supplier bill', '1,250,000'],
  ] as const) {
    await open(title)
    await expect(dialog).toContainText(text, PATIENT)
    // The dialog must be gone before the next round, which clicks the bar again.
    await page.keyboard.press('Escape')
    await expect(dialog).toBeHidden()
  }

  await registerOf(till.page).open(5_000)
  await open('Open cash registry')
  await expect(page.getByRole('heading', { level: 1 })).toHaveText(/cash regist/i, PATIENT)
  await looksRight(page, 'activity-on-a-page')
  // This comes last because the product page hides the bar, and nothing more could be opened from
  // it.
  await open('Open product')
  await expect(page.getByRole('heading', { level: 1 })).toHaveText(/edit product/i, PATIENT)
  await expect(bar).toBeHidden()
})
