/*
 * Builds a supplier's workbook in memory and takes a page through its import. `addLoadList`
 * uploads the buffer and picks the price column, `beginImport` then starts an action from one
 * item's card, and `fillProduct` or `fillStock` fills in the form. These two save nothing
 * themselves: they give a locator for the button, which the caller has to click.
 */
import type { Page } from '@playwright/test'
import ExcelJS from 'exceljs'
import { PNG } from 'pngjs'
import { expect } from './test'

export const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
export const cardOf = (page: Page, code: string) => page.getByRole('article', { name: code })

function photo(shade: number): string {
  const picture = new PNG({ width: 120, height: 90 })
  // A pixel has four bytes and a row 480, so green rises from 0 at the top to nearly 180 at the
  // bottom, while `shade` sets the red.
  for (let at = 0; at < picture.data.length; at += 4) picture.data.set([shade, (at / 480) * 2, 160, 255], at)
  return PNG.sync.write(picture).toString('base64')
}

/**
 * A supplier's list, written by a program that is not ours. The kettles fill two packing rows under merged cells, and
 * the price is not in its usual column.
 */
export async function supplierWorkbook(code = 'KT-2'): Promise<Buffer> {
  const book = new ExcelJS.Workbook()
  const sheet = book.addWorksheet('Container 7')
  const kettle = 'Stainless steel electric kettle with a whistling lid, 1.8 litres'
  const lines = [
    'Harbour Trading load list',
    'ORDER|ITEM NO.|PHOTO|DESCRIPTION|CTN|QTY|T.QTY|UNIT|MARK|RMB|CBM|T.CBM|GW|T.GW|||TOTAL|CLEARING CHARGES|BASIS',
    `PO-19|${code}||${kettle}|2|12|24|PCS|HT|12.5|0.125|0.5|9|18|||45000|90000|P/CBM`,
    '||||2|8|16|PCS|HT|12.5|0.125||6|12||||90000|P/CBM',
    '|MG-10||Mug|1|12|12|PCS|HT|1.1|0.02|0.02|4|4|||1800|90000|P/CBM',
  ]
  // Figures become numbers, other words stay text and empty cells become null: "12.5" gives 12.5
  // and "PCS" stays. A "0" would stay text too.
  sheet.addRows(lines.map(line => line.split('|').map(cell => Number(cell) || cell || null)))
  // Rows 3 and 4 are the kettle's two packings; the second leaves exactly these columns empty, so
  // the merge loses nothing.
  for (const column of 'BCDLQ') sheet.mergeCells(`${column}3:${column}4`)
  // Image anchors count from 0: column 2 is C, and rows 2 and 4 are the sheet's rows 3 and 5, the
  // first kettle row and the mug.
  for (const row of [2, 4]) {
    const image = book.addImage({ base64: photo(row * 60), extension: 'png' })
    sheet.addImage(image, { tl: { col: 2, row }, ext: { width: 60, height: 45 } })
  }
  return Buffer.from(await book.xlsx.writeBuffer())
}

export async function addLoadList(page: Page, buffer: Buffer): Promise<void> {
  await button(page, 'Open Import Products').click()
  await button(page, 'Add file').click()
  // This text shows only while nothing has been imported, so the shop must have no earlier list.
  await expect(page.getByText('No uploaded import sheets were found.')).toBeVisible()
  await page.getByLabel('Choose Excel files').setInputFiles({ name: 'Harbour.xlsx', mimeType: '', buffer })
  await page.getByRole('combobox', { name: 'Price (RMB)' }).click()
  await page.getByRole('option', { name: 'J · RMB · 12.5' }).click()
  await expect(page.getByText('Shared Excel updated.')).toBeVisible()
}

export async function beginImport(page: Page, code: string, action: string | RegExp): Promise<void> {
  await cardOf(page, code).getByRole('button', { name: 'View details' }).click()
  await button(page, action).click()
}

/** Gives the button that saves it. */
export async function fillProduct(page: Page, quantity: number) {
  await page.getByRole('combobox', { name: 'Category' }).fill('Kitchen')
  await page.getByLabel('Stock quantity').fill(String(quantity))
  await page.getByLabel('Sale Price', { exact: true }).fill('9000')
  // The name repeats the quantity, so the button is found only once the form has taken the figure;
  // `\d+` accepts any number after the shop's name.
  return button(page, new RegExp(`^Save ${quantity} to Perera Stores \\d+ · Kandy`))
}

export async function fillStock(page: Page, quantity: number) {
  await page.getByRole('textbox', { name: 'Quantity *' }).fill(String(quantity))
  return button(page, 'Add Stock')
}
