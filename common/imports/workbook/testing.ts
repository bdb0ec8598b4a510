/*
 * Builds small load lists with ExcelJS for the tests and opens results with it again, so that
 * neither side depends on our own reader or writer. A list is filled first, then shaped by the
 * caller, then saved to bytes.
 */
import ExcelJS from 'exceljs'

type Cell = string | number | null | { error: '#DIV/0!' }

const HEADERS =
  'ORDER,ITEM NO.,PHOTO,DESCRIPTION,CTN,QTY,T.QTY,UNIT,PRICE,AMOUNT,CBM,T.CBM,GW,T.GW,SHIP,COST,TOTAL,CLEARING CHARGES'

/** One pixel. */
export const PHOTO =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg=='

/** Written by a program that is not ours. The header is row 1, and each item names its cells by their letters. */
export function supplierWorkbook(items: Record<string, Cell>[], shape?: (sheet: ExcelJS.Worksheet) => void) {
  const book = new ExcelJS.Workbook()
  const sheet = book.addWorksheet('Load')
  sheet.addRow(HEADERS.split(','))
  // The first item goes to row 2, right below the header.
  for (const [place, item] of items.entries())
    for (const [column, value] of Object.entries(item)) sheet.getCell(column + (place + 2)).value = value
  // Merges and photos come after the values, when all cells are in place.
  shape?.(sheet)
  return saveWorkbook(book)
}

export function addPhoto(sheet: ExcelJS.Worksheet, row: number, base64 = PHOTO): void {
  const picture = sheet.workbook.addImage({ base64, extension: 'png' })
  // Positions count from 0, so `col: 2` is column C, the photo column.
  sheet.addImage(picture, { tl: { col: 2, row: row - 1 }, ext: { width: 40, height: 40 } })
}

export const saveWorkbook = async (book: ExcelJS.Workbook) => new Uint8Array(await book.xlsx.writeBuffer())

export async function openSheet(bytes: Uint8Array): Promise<ExcelJS.Worksheet> {
  const sheet = (await new ExcelJS.Workbook().xlsx.load(new Uint8Array(bytes).buffer)).getWorksheet('Load')
  if (!sheet) throw new Error('The sheet is gone.')
  return sheet
}
