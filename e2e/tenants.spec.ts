/*
 * Follows a shop's data from import to deletion in one long test with two devices, one for the
 * shop's till and one for the platform owner. The owner sets up his own business, then brings
 * goods into the shop's second branch from a PDF and a CSV file, loses an answer on the way, and
 * adds a ledger row that needs mending. At last he deletes that branch, and the test looks at the
 * database and at the till. Each part builds on what the one before has left, so their order
 * cannot change.
 */
import type { Page } from '@playwright/test'
import { jsPDF } from 'jspdf'
import { looksRight } from './support/look'
import { PLATFORM_OWNER, test } from './support/platform'
import { addBranch, openShop, signIn } from './support/shop'
import { expect } from './support/test'

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click()
const agree = (page: Page, name: string) =>
  page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click()

async function select(page: Page, field: string, option: string) {
  await page.getByRole('combobox', { name: field, exact: true }).click()
  await page.getByRole('option', { name: option }).click()
}

/**
 * The wait for the chooser begins before the press, or its event could pass unheard. The type
 * stays empty, so the file's name and content have to tell what it is.
 */
async function giveFile(page: Page, name: string, content: string | Buffer) {
  const chooser = page.waitForEvent('filechooser')
  await press(page, /^Choose file/i)
  await (await chooser).setFiles({ name, mimeType: '', buffer: Buffer.from(content) })
}

/**
 * Draws one row of a stock report at height 20. The name stands at 10 and the numbers at 65, 90,
 * 115, 140 and 165, from 40 + 25 * place. They agree with each other: 4 * 80 = 320 and 4 * 95 =
 * 380.
 */
function stockReportPdf(): Buffer {
  const pdf = new jsPDF()
  for (const [place, text] of ['T1 Green tea', '4.000', '80.00', '320.00', '95.00', '380.00'].entries())
    pdf.text(text, place ? 40 + 25 * place : 10, 20)
  return Buffer.from(pdf.output('arraybuffer'))
}

test('the platform owner brings in the data of a shop, and deletes a branch after its preview', async ({
  servers,
  newDevice,
}) => {
  test.slow()
  const [port] = servers.ports
  const [till, office] = await Promise.all([newDevice('till', { port }), newDevice('till', { port })])
  const [shop] = await Promise.all([openShop(till), signIn(office, PLATFORM_OWNER)])
  const { page } = office
  await page.getByLabel('Business Name *', { exact: true }).fill('Platform')
  await page.getByLabel('Phone *', { exact: true }).fill('0771234567')
  await press(page, 'Continue to Branch Setup')
  await page.getByLabel('Branch Name *', { exact: true }).fill('Office')
  await press(page, 'Finish Setup')
  await addBranch(till, 'Galle Fort')
  await press(page, 'Open menu')
  await press(page, 'Admin Panel')
  await press(page, 'Businesses & branches')
  await select(page, 'Select Business', shop.business)
  await select(page, 'Select Branch', 'Galle Fort')

  await giveFile(page, 'stock.pdf', stockReportPdf())
  await expect(page.getByRole('table', { name: 'Database preview' })).toContainText('Green tea')
  // The price stands in quotes, since its comma would otherwise begin a new column.
  const rows = Array.from({ length: 501 }, (_, n) => `P${n},Full cream milk powder ${n},"1,250.50",1000,2`)
  await giveFile(page, 'goods.csv', ['Code,Name,Price,Cost,Stock', ...rows].join('\n'))
  await expect(page.getByText('501 items', { exact: true })).toBeVisible()
  await press(page, 'Confirm mapping')
  // The server saves the first batch, and its answer is lost.
  await page.route('**/import-batch', route => route.fetch().then(() => route.abort()), { times: 1 })
  await press(page, 'Import 501 Products to Galle Fort')
  await agree(page, 'Import')
  // The page counts what the server has confirmed, so the lost answer leaves it at 0 although the
  // request got through.
  await expect(page.getByText('Confirmed: 0 / 501.')).toBeVisible()
  await looksRight(page, 'products-held')
  await press(page, 'Tenant Wipe')
  await agree(page, 'Stay')
  // The route was good for one request, so this time the answers arrive. What went out before may
  // go out again; the 501 products in the later preview show that none was doubled.
  await press(page, 'Continue import')
  await expect(page.getByText('Successfully imported 501 products!')).toBeVisible()

  await press(page, 'Import Transactions (')
  await giveFile(
    page,
    'ledger.csv',
    'Type,Date,Amount,Status,From,Supplier\nPayment,2026-08-01,many,Completed,Cash,Lanka Tea',
  )
  await press(page, 'Validate all rows')
  // The heading is row 1 of the sheet, so the payment with "many" for an amount is row 2.
  await page.getByRole('region', { name: 'Sheet row 2' }).getByLabel('Amount').fill('750')
  await looksRight(page, 'transactions-problem')
  await press(page, 'Validate all rows')
  await press(page, 'Import 1 transactions')
  await agree(page, 'Import')
  await expect(page.getByText('1 transactions added; 0 were already imported')).toBeVisible()

  await press(page, 'Tenant Wipe')
  await expect(page.getByRole('row', { name: 'products 501' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Permanently delete branch' })).toBeDisabled()
  await page.getByPlaceholder('Exact branch name').fill('Galle Fort')
  await looksRight(page, 'branch-wipe')
  await press(page, 'Permanently delete branch')
  await agree(page, 'Delete')
  await expect(
    page.getByRole('table', { name: 'Deleted' }).getByRole('row', { name: 'products 501' }),
  ).toBeVisible()
  await expect(page.getByText('Branches (1)')).toBeVisible()
  // Counts the products of the whole database, not just those of the branch.
  expect(await servers.query('select count(*)::int from products')).toEqual([{ count: 0 }])

  await till.page.getByRole('banner').getByRole('button', { name: shop.branch }).click()
  // Proves that the menu is open; without it, the missing branch below would also pass with a
  // closed menu.
  await expect(till.page.getByRole('menuitem', { name: shop.branch })).toBeVisible()
  await expect(till.page.getByRole('menuitem', { name: 'Galle Fort' })).toBeHidden()
})
