/*
 * Unpacks a workbook and offers its worksheet names along with a reader that turns one sheet into
 * rows of text. Opening finds the sheet parts and the day from which dates are counted; styles,
 * shared strings and cells are parsed only when `rowsOf` is called. Each stored number then passes
 * through the format of its style, which decides whether it becomes a day, a padded code or a
 * plain number.
 */
import { readCells, readSharedStrings } from '../../../../common/imports/workbook/cells'
import {
  MIB,
  NO_WORKBOOK,
  prefixed,
  readRelationships,
  readXml,
  unpack,
} from '../../../../common/imports/workbook/parts'
import { Refusal } from '../../../../common/refusal'

const DAY_MS = 86_400_000
/** Built-in formats are named by their number only. */
const BUILT_IN_DAYS = ['14', '15', '16', '17', '22']

/** The number format of each style, without the words and colours in it. */
function readFormats(styles: Uint8Array | undefined): string[] {
  const codes = new Map(BUILT_IN_DAYS.map(id => [id, 'd']))
  const formats: string[] = []
  // `xf` elements also occur outside `cellXfs`, but a cell's style number counts only those inside
  // it. Collecting others would shift every format.
  let isInCellStyles = false
  readXml(styles, {
    open(name, { numFmtId = '', formatCode = '' }) {
      // The format is later searched for the letters d and y, so other text must go first: the "d"
      // in `[Red]0.00` would otherwise make an amount a date.
      if (name === 'numFmt') codes.set(numFmtId, formatCode.replace(/"[^"]*"|\[[^[\]]*]|[\\_*]./g, ''))
      else if (name === 'cellXfs') isInCellStyles = true
      else if (name === 'xf' && isInCellStyles) formats.push(codes.get(numFmtId) ?? '')
    },
    close(name) {
      if (name === 'cellXfs') isInCellStyles = false
    },
  })
  return formats
}

const FIFTEEN_DIGITS = new Intl.NumberFormat('en-US', { useGrouping: false, maximumSignificantDigits: 15 })

/** Days as YYYY-MM-DD, codes with their leading zeros, other numbers without exponent or binary noise. */
function numberText(stored: string, format: string, dayZero: number): string {
  const number = Number(stored)
  // With 30 December 1899 as day zero, 45000.75 becomes 2023-03-15: the fraction is the time of
  // day and is dropped. The upper bound keeps the year at four digits, which the slice to ten
  // characters relies on.
  if (/[dy]/i.test(format) && number >= 0 && number < 2_900_000)
    return new Date(dayZero + Math.floor(number) * DAY_MS).toISOString().slice(0, 10)
  // A format of "00000" turns 123 into "00123".
  if (/^0{2,50}$/.test(format) && /^\d+$/.test(stored)) return stored.padStart(format.length, '0')
  // 0.30000000000000004 has seven or more decimals and comes out as 0.3; a short number such as
  // 12.5 stays as it was stored.
  return /e|\.\d{7}/i.test(stored) && Number.isFinite(number) ? FIFTEEN_DIGITS.format(number) : stored
}

export function openWorkbook(bytes: Uint8Array) {
  const parts = unpack(bytes, {
    wanted: path => /^xl\/.*\.(xml|rels)$/.test(path),
    mostEach: 200 * MIB,
    tooLarge: 'This workbook is too large when unpacked. Please save the sheet as CSV.',
  })
  const targets = readRelationships(parts, 'xl/workbook.xml')
  const sheets = new Map<string, Uint8Array>()
  let dayZero = Date.UTC(1899, 11, 30)
  readXml(parts['xl/workbook.xml'], {
    open(name, attributes) {
      // Workbooks marked this way count their days from 1904, so the same number means a later
      // date.
      if (['1', 'true'].includes(attributes.date1904 ?? '')) dayZero = Date.UTC(1904, 0, 1)
      const path = name === 'sheet' && targets.get(prefixed(attributes, 'id'))
      // Only a part that was really unpacked counts. `Object.hasOwn` keeps a path from matching an
      // inherited property of the object.
      const part = path && Object.hasOwn(parts, path) && parts[path]
      if (part) sheets.set(attributes.name ?? '', part)
    },
  })
  if (sheets.size === 0) throw new Refusal(NO_WORKBOOK)

  return {
    sheets: [...sheets.keys()],
    /** By their number, with their cells from place 1 on. */
    rowsOf(sheet: string): Map<number, string[]> {
      const part = sheets.get(sheet)
      if (!part) throw new Refusal('This workbook has no worksheet of that name.')
      const formats = readFormats(parts['xl/styles.xml'])
      const strings = readSharedStrings(parts['xl/sharedStrings.xml'])
      return readCells(part, strings, (stored, style) => numberText(stored, formats[style] ?? '', dayZero))
        .texts
    },
  }
}
