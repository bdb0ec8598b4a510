/*
 * Checks the stock check from stored settings to finished PDF: which columns are on, how the rows
 * are ordered, and what text a reader finds on the pages. The first two tables of cases need no
 * PDF. The last two tests share readPages, which renders sixty products, opens the file with
 * pdf.js and returns the text of each page as one string.
 */
import { GlobalWorkerOptions, getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import readerAddress from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'
import { expect, test } from 'vitest'
import { buildStockCheckRows } from './rows'
import { normalizeStockCheckPdfSettings as normalize } from './settings'
import { renderStockCheckPdf } from './stockCheckPdf'

GlobalWorkerOptions.workerSrc = readerAddress

const USUAL = 'code name barcode supplier stock counted'

// In the second case the stock value stays off because no version is stored with it, while the
// cost stays on because 'no' is not false.
test.each([
  [undefined, `${USUAL} cost price`],
  [{ columns: { stockValue: true, cost: 'no' } }, `${USUAL} cost price`],
  [{ columns: { stockValue: true, cost: false }, columnsVersion: 2 }, `${USUAL} price stockValue`],
  [{ showCostSale: false, showCountedColumn: false }, 'code name barcode supplier stock'],
])('the stored choices %j print %s', (stored, columns) => {
  const chosen = Object.entries(normalize(stored).columns).filter(([, isOn]) => isOn)
  expect(chosen.map(([id]) => id).join(' ')).toBe(columns)
})

// The numbers inside codes count as numbers, so A2 comes before A10. In the last case A2 and B1
// tie at 5 and still stand in rising order of code, although the stock falls.
test.each([
  [{}, 'A2 A10 B1'],
  [{ sortDir: 'desc' }, 'B1 A10 A2'],
  [{ sortBy: 'stock', sortDir: 'desc' }, 'A2 B1 A10'],
])('%j orders the rows %s', (order, codes) => {
  const products = Object.entries({ B1: 5, A10: 1, A2: 5 }).map(([item_code, stock]) => ({
    item_code,
    stock,
  }))
  const rows = buildStockCheckRows(products, new Map(), normalize(order))
  expect(rows.map(row => row.code).join(' ')).toBe(codes)
})

async function readPages(includeCostSale: boolean): Promise<string[]> {
  // The figures are chosen for their sums: 1200 × 98,765 is 118,518,000 a row, and sixty rows make
  // 7,111,080,000. The first variant repeats the product name apart from its case, and is expected
  // to be left out.
  const products = Array.from({ length: 60 }, (_, n) => ({
    item_code: String(n + 1),
    product_name: 'Tea',
    variant_name: n ? 'Green' : 'tea',
    stock: 1200,
    average_cost: 1234.5,
    selling_price: 98_765,
  }))
  const extraLines = 'one\n\ntwo\nthree\nfour\nfive'
  const settings = normalize({ extraLines, columns: { saleValue: true }, columnsVersion: 2 })
  const rows = buildStockCheckRows(products, new Map(), settings)
  const shop = { name: 'Perera Stores' }
  const file = await renderStockCheckPdf({ rows, settings, shop, filterLabel: '', includeCostSale })
  const pdf = await getDocument(await file.arrayBuffer()).promise
  return Promise.all(
    Array.from({ length: pdf.numPages }, async (_, n) => {
      const { items } = await (await pdf.getPage(n + 1)).getTextContent()
      return items.flatMap(item => ('str' in item && item.str.trim()) || []).join(' ')
    }),
  )
}

test('every product stands on the sheet once, no figure is broken, and the totals end it', async () => {
  const [first = '', second = '', ...more] = await readPages(true)
  expect(more).toEqual([])
  // The empty extra line leaves no gap, and the fifth one is dropped.
  expect(first).toMatch(/^Stock check Perera Stores one two three four (?!five)/)
  expect(first).toContain('1 1 Tea — No supplier 1200 1,235 98,765 118,518,000 2 2 Tea — Green')
  expect(`${first} ${second}`.match(/No supplier/g)).toHaveLength(60)
  expect(second).toMatch(
    /^Stock check Page 2 # Code Product .* Items 60 Stock 72000 Sale value 7,111,080,000$/,
  )
})

test('without the right no amount is printed, whatever was chosen', async () => {
  // A comma between digits gives away an amount, since the stock is printed as 1200 without one.
  expect((await readPages(false)).join(' ')).not.toMatch(/Cost|Sale|\d,\d/)
})
