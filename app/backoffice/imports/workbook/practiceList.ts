/*
 * Builds a workbook in memory, with a header row and 300 rows of 19 cells, and zips it. The XML is
 * put together as text, so the cell references and shared string numbers must fit each other.
 */
import { strToU8, zipSync } from 'fflate'

const ROWS = 300
const LETTERS = [...'ABCDEFGHIJKLMNOPQRS']

/**
 * Places 1, 5, 9, 13 and 17 point to shared string 0 or 1, by even or odd row. The others are
 * numbers: C3 has place 2 and holds 6.5.
 */
const cell = (letter: string, row: number, place: number) =>
  place % 4 === 1
    ? `<c r="${letter}${row}" t="s"><v>${row % 2}</v></c>`
    : `<c r="${letter}${row}"><v>${row * place}.5</v></c>`

/** A small load list, as spreadsheet programs write them. */
export function practiceList(): Uint8Array {
  const rows = Array.from(
    { length: ROWS },
    (_, at) =>
      `<row r="${at + 2}">${LETTERS.map((letter, place) => cell(letter, at + 2, place)).join('')}</row>`,
  )
  const headers = '<row r="1"><c r="B1" t="s"><v>0</v></c><c r="D1" t="s"><v>1</v></c></row>'
  const parts = {
    'xl/workbook.xml': '<workbook><sheets><sheet name="Load" r:id="a"/></sheets></workbook>',
    'xl/_rels/workbook.xml.rels': '<Relationships><Relationship Id="a" Target="sheet.xml"/></Relationships>',
    'xl/sharedStrings.xml': '<sst><si><t>ITEM NO</t></si><si><t>DESCRIPTION</t></si></sst>',
    'xl/sheet.xml': `<worksheet><sheetData>${headers}${rows.join('')}</sheetData></worksheet>`,
  }
  return zipSync(Object.fromEntries(Object.entries(parts).map(([path, xml]) => [path, strToU8(xml)])))
}
