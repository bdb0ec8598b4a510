/*
 * Takes workbooks through reading, writing the import columns, compressing and copying, all in
 * memory. One list, built once, serves many of the tests, and a test that needs a variant makes
 * new bytes from it by editing the sheet's XML. What was written is checked with ExcelJS as well
 * as with our own reader, so a mistake that our reader and writer share would still show.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import type { ImportProgress } from '../receipts'
import { compressWorkbookPhotos } from './compressPhotos'
import { copyWithoutPhotos } from './copyWithoutPhotos'
import { columnLettersToNumber } from './parts'
import { readLoadListWorkbook } from './readLoadList'
import { addPhoto, openSheet, saveWorkbook, supplierWorkbook } from './testing'
import { writeImportColumns } from './writeBalance'

const SHEET = 'xl/worksheets/sheet1.xml'
const rowsOf = (bytes: Uint8Array) => readLoadListWorkbook(bytes).sheets.flatMap(sheet => sheet.rows)
/**
 * The sheets are read from the very bytes that are written to, so that rows and columns agree.
 */
const write = (bytes: Uint8Array, progress: ImportProgress) =>
  writeImportColumns(bytes, readLoadListWorkbook(bytes).sheets, progress)
/**
 * `Load:2` is the id of an item: the name of its sheet and its row.
 */
const receipt = (id: string, quantity: number, more = {}) => ({ id, row_id: 'Load:2', quantity, ...more })
const sheetText = (bytes: Uint8Array) => strFromU8(unzipSync(bytes)[SHEET] ?? new Uint8Array())
const editSheet = (bytes: Uint8Array, edit: (xml: string) => string) =>
  zipSync({ ...unzipSync(bytes), [SHEET]: strToU8(edit(sheetText(bytes))) })

/**
 * Items start in row 2: the kettle and its lid take rows 2 and 3, the lamp 4 and 5, the mug 6 and
 * 7, the pan 8, and the last two 9 and 10.
 */
const LIST = await supplierWorkbook(
  [
    { A: 'PO-7', B: 'K1', D: 'Kettle & <lid>', G: 100, I: 10 },
    { B: 'K1-lid', D: 'Spare lid' },
    { B: 'L1', D: 'Lamp', G: 30, I: 10 },
    { G: 10, I: 30 },
    { B: 'M1', D: 'Mug', G: 100, I: 2 },
    { I: 2 },
    { B: 'P1', D: 'Pan', E: 10, F: 12, I: { error: '#DIV/0!' } },
    { B: 'Q1', D: 'Nothing' },
    { D: 'Total' },
  ],
  sheet => {
    // G2:G3 makes row 3 a component. The merges in B and D make rows 5 and 7 packing rows, G6:G7
    // is a shared total, and C6:C8 spreads one photo over two items.
    for (const range of ['G2:G3', 'B4:B5', 'D4:D5', 'B6:B7', 'D6:D7', 'G6:G7', 'C6:C8', 'J10:L10'])
      sheet.mergeCells(range)
    addPhoto(sheet, 2)
    // A second picture in the same row: the first one has to win.
    addPhoto(sheet, 2)
    addPhoto(sheet, 7)
    for (let column = 1; column <= 30; column++) sheet.getColumn(column).width = 15
  },
)

test('packing rows fold into their item, components join theirs, and photos follow merged cells', () => {
  const workbook = readLoadListWorkbook(LIST)
  const rows = rowsOf(LIST)
  // The lamp has 30 + 10 = 40 pieces at (30 × 10 + 10 × 30) / 40 = 15. The mug stays at 100, as
  // its rows share one total. The pan has no total, so 10 × 12 = 120 is used, and the error in its
  // price gives a null cost.
  expect(
    rows.map(one => [
      one.id,
      one.quantity,
      one.costs.foreign,
      one.sourceRows.length,
      one.imagePath,
      one.selected,
    ]),
  ).toEqual([
    ['Load:2', 100, 10, 2, 'xl/media/image1.png', true],
    ['Load:4', 40, 15, 2, '', true],
    ['Load:6', 100, 2, 2, 'xl/media/image3.png', true],
    ['Load:8', 120, null, 1, 'xl/media/image3.png', true],
    ['Load:9', 0, null, 1, '', false],
  ])
  expect(rows[3]?.notes).toContain(
    'Order: PO-7\nItem no: P1\nCartons: 10; quantity/carton: 12; unit: \nSource unit price: ;',
  )
  // The source row still shows the error text that the cost leaves out.
  expect(rows[3]?.sourceRows[0]?.fields[8]).toEqual({
    column: 'I',
    ref: 'I8',
    label: 'PRICE',
    value: '#DIV/0!',
  })
  expect(workbook.sheets[0]?.warnings.map(text => text.slice(0, 15))).toEqual([
    'Row 3: shares t',
    'Row 10: missing',
  ])
  expect(workbook.imageFile('xl/media/image1.png')?.type).toBe('image/png')
  expect(workbook.imageFile('xl/media/../workbook.xml')).toBeNull()
})

test('cells read the same where a comment sends each of them through the parser', () => {
  // Any `<!` in the sheet turns off the shortcut around the parser. The cell inside the comment
  // must not be read as B2.
  const comment = '<!-- <c r="B2"><v>7</v></c> --><sheetData>'
  expect(rowsOf(editSheet(LIST, xml => xml.replace('<sheetData>', comment)))).toEqual(rowsOf(LIST))
})

// The list has 10 rows with its header, so 4,991 more make 5,001, one above the limit.
test.each([
  ['No load list found.', (xml: string) => xml.replace('r="B1"', 'r="Z1"')],
  ['invalid XML', (xml: string) => xml.slice(0, -5)],
  ['Merged range is too large.', (xml: string) => xml.replace('G2:G3', 'G2:G2003')],
  ['more than 5,000 rows', (xml: string) => xml.replace('</sheetData>', `${'<row/>'.repeat(4991)}$&`)],
])('a sheet is refused with "%s"', (sentence, edit) => {
  expect(() => readLoadListWorkbook(editSheet(LIST, edit))).toThrow(sentence)
})

test('another program finds the balance, and every other cell, merge, width and photo as it was', async () => {
  const progress = {
    'Load:2': {
      receipts: [receipt('a', 30, { item_code: '<7>' }), receipt('b', 20, { product_local_id: 'p' })],
    },
  }
  const written = write(LIST, progress)
  const [before, after] = [await openSheet(LIST), await openSheet(written)]
  // Of 100 kettles 30 + 20 = 50 are imported and 50 remain. The receipt without an item code shows
  // as pending, and the lamp, which has no receipts, stays empty.
  expect(['T2', 'U2', 'V2', 'T4'].map(ref => after.getCell(ref).value)).toEqual([
    50,
    50,
    '<7>, Pending code (p)',
    null,
  ])
  before.eachRow(row => row.eachCell(cell => expect(after.getCell(cell.address).value).toEqual(cell.value)))
  expect(after.model.merges).toEqual(before.model.merges)
  expect(after.getImages()).toHaveLength(3)
  // The list gives columns 1 to 30 one common width. S and X on either side of ours must keep it
  // when that definition is cut.
  expect(['S', 'T', 'V', 'X'].map(column => after.getColumn(column).width)).toEqual([15, 22, 28, 15])
  expect(after.getColumn('W').hidden).toBe(true)
  // The sheet is blanked on both sides, so this compares all other parts byte for byte.
  expect({ ...unzipSync(written), [SHEET]: null }).toEqual({ ...unzipSync(LIST), [SHEET]: null })

  expect(rowsOf(written)[0]).toMatchObject({
    importProgress: progress['Load:2'],
    importSummary: { imported: 50 },
  })
  // Writing the same progress a second time must change nothing.
  expect(sheetText(write(written, progress))).toBe(sheetText(written))
})

test('after somebody deleted one of our columns and added his own, each value goes under its header', async () => {
  const sheet = await openSheet(
    await supplierWorkbook([{ B: 'K1', D: 'Kettle', G: 100, S: 'P/CBM', W: 'mine' }]),
  )
  // The header for the balance is left out, and W already holds a value of somebody else. The
  // balance, 100 - 30 = 70, therefore has to go into X, the first column after the last used one.
  for (const [ref, text] of Object.entries({
    T1: 'Tavro Imported Units',
    U1: 'Tavro Product Code',
    V1: 'Tavro Import Data',
  }))
    sheet.getCell(ref).value = text
  const written = write(await saveWorkbook(sheet.workbook), {
    'Load:2': { receipts: [receipt('a', 30, { item_code: 'C7' })] },
  })
  const after = await openSheet(written)
  expect(['S2', 'T2', 'U2', 'W2', 'X2'].map(ref => after.getCell(ref).value)).toEqual([
    'P/CBM',
    30,
    'C7',
    'mine',
    70,
  ])
  // The letters become numbers because as text AA would sort before B.
  const order = Array.from(sheetText(written).matchAll(/<c r="([A-Z]+)2"/g), ([, letters = '']) =>
    columnLettersToNumber(letters),
  )
  expect(order).toEqual(order.toSorted((a, b) => a - b))
})

test('prefixed elements and cells without a place are read and written, and many receipts fit their cell', async () => {
  // Columns A to F are filled without a gap, since a cell that states no place is taken to follow
  // the one before it.
  const plain = await supplierWorkbook([{ A: 1, B: 'K1', C: 1, D: 'Kettle', E: 20, F: 10 }])
  const odd = editSheet(plain, xml =>
    xml
      .replace(/ r="\w+"/g, '')
      .replace(/<(\/?)(\w)/g, '<$1x:$2')
      .replace('xmlns=', 'xmlns:x='),
  )
  // The emails alone come to 120 × 400 = 48,000 characters, more than the 32,767 that an Excel
  // cell holds, so the receipts must be shortened without losing one.
  const receipts = Array.from({ length: 120 }, (_, id) => receipt(`r${id}`, 1, { email: 'x'.repeat(400) }))
  const [row] = rowsOf(write(odd, { 'Load:2': { receipts } }))
  expect(row).toMatchObject({ quantity: 200, importSummary: { imported: 120 } })
  expect(row?.importProgress?.receipts).toHaveLength(120)
  expect(JSON.stringify(row?.importProgress).length).toBeLessThan(32_767)
})

test('smaller photos take the place of the large ones, and one that cannot be read stays', async () => {
  // Nothing decodes these bytes, so random ones will do. A single call to `getRandomValues` fills
  // at most 65,536.
  const photo = (size: number) => crypto.getRandomValues(new Uint8Array(size))
  const bytes = zipSync({
    ...unzipSync(LIST),
    'xl/media/image1.png': photo(60_000),
    'xl/media/image3.png': photo(500),
  })
  const small = await compressWorkbookPhotos(bytes, async ({ length }) => {
    if (length === 500) throw new Error('unreadable')
    return photo(300)
  })
  const [kettle, , mug] = rowsOf(small)
  expect(readLoadListWorkbook(small).imageFile(kettle?.imagePath ?? '')).toMatchObject({
    size: 300,
    type: 'image/jpeg',
  })
  expect(mug?.imagePath).toBe('xl/media/image3.png')
  // When nothing shrinks, the very same array must come back, not an equal copy.
  expect(await compressWorkbookPhotos(LIST, async same => same)).toBe(LIST)
})

test('a copy without the photos reads the same, and what is no workbook is copied as it is', async () => {
  const bytes = await supplierWorkbook([{ B: 'K1', D: 'Kettle', G: 10 }], sheet => addPhoto(sheet, 2))
  const copy = copyWithoutPhotos(bytes)
  // The copies must differ, or the photos were not left out at all.
  expect(copy).not.toEqual(bytes)
  expect(rowsOf(copy)).toEqual(rowsOf(bytes))
  // The first is too short for an end record, the second has its record shifted by a byte, and the
  // third has a record whose directory lies outside the bytes.
  for (const broken of [bytes.slice(0, 5), bytes.slice(0, -1), bytes.slice(-40)])
    expect(copyWithoutPhotos(broken)).toEqual(broken)
})

test('a sheet of rows that never end takes no longer than others', () => {
  // These are 400,000 openings without an end, put in a comment so that the sheet remains valid
  // XML while the patterns still run over them.
  const junk = ['<row>', '<x:row>', '<row ', '<c>'].map(start => start.repeat(100_000)).join('')
  const workbook = editSheet(LIST, xml => xml.replace('</worksheet>', `<!--${junk}--></worksheet>`))
  const started = performance.now()
  write(workbook, { 'Load:2': { receipts: [receipt('1', 4)] } })
  expect(performance.now() - started).toBeLessThan(5000)
})
