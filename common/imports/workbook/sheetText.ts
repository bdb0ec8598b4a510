import { columnLettersToNumber, columnNumberToLetters } from './parts'

// A sheet is edited as text, so that every byte that we do not understand stays as it was.

/** No such element lies in another one. Whatever has no end is left where the next one begins, or it would take minutes. */
function element(name: string): RegExp {
  const inner = `[^<]*(?:<(?!/?(?:[\\w.-]+:)?${name}[\\s/>])[^<]*)*`
  return new RegExp(`<((?:[\\w.-]+:)?)${name}(\\s[^<>]*?)?(?:/>|>(${inner})</\\1${name}\\s*>)`, 'g')
}
const [ROW, CELL, COLUMN_LIST, COLUMN] = [element('row'), element('c'), element('cols'), element('col')]

const attribute = (attributes: string, name: string) =>
  new RegExp(`\\s${name}\\s*=\\s*["']([^"']*)`).exec(attributes)?.[1] ?? ''
const without = (attributes: string, names: string) =>
  attributes.replace(new RegExp(`\\s(${names})\\s*=\\s*("[^"]*"|'[^']*')`, 'g'), '')
const PLACE = /\sr\s*=\s*["']([^"']*)/

/** Null empties the cell. */
export type CellValue = number | string | null

function mapRows(
  xml: string,
  edit: (row: number, prefix: string, attributes: string, inner: string) => string | null,
) {
  let row = 0
  return xml.replace(ROW, (whole, prefix: string, attributes = '', inner = '') => {
    row = Number(PLACE.exec(attributes)?.[1]) || row + 1
    return edit(row, prefix, attributes, inner) ?? whole
  })
}

function cellsOf(rowInner: string): { column: number; xml: string }[] {
  let column = 0
  return Array.from(rowInner.matchAll(CELL), ([xml, , attributes = '']) => {
    column = columnLettersToNumber(PLACE.exec(attributes)?.[1] ?? '') || column + 1
    return { column, xml }
  })
}

/** The last column with a cell, and the columns of the header row by the text that stands in the sheet itself. */
export function surveySheet(xml: string, headerRow: number) {
  const survey = { lastColumn: 0, headers: new Map<string, number>() }
  mapRows(xml, (row, _prefix, _attributes, inner) => {
    for (const cell of cellsOf(inner)) {
      survey.lastColumn = Math.max(survey.lastColumn, cell.column)
      const text = row === headerRow && cell.xml.replace(/<[^<>]*>/g, '')
      if (text && !survey.headers.has(text)) survey.headers.set(text, cell.column)
    }
    return null
  })
  return survey
}

const ESCAPED: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

function cellXml(p: string, ref: string, value: CellValue): string {
  if (value === null) return `<${p}c r="${ref}"/>`
  if (typeof value === 'number') return `<${p}c r="${ref}"><${p}v>${value}</${p}v></${p}c>`
  // XML has no way to hold most control characters.
  const text = value.replace(/[&<>"\p{Cc}\ufffe\uffff]/gu, sign => ESCAPED[sign] ?? '')
  return `<${p}c r="${ref}" t="inlineStr"><${p}is><${p}t xml:space="preserve">${text}</${p}t></${p}is></${p}c>`
}

/** By row and column number. Cells stay in column order: Excel drops those that are not. */
export function writeCells(xml: string, values: Map<number, Map<number, CellValue>>): string {
  return mapRows(xml, (row, prefix, attributes, inner) => {
    const written = values.get(row)
    if (!written) return null
    const cells = cellsOf(inner).filter(({ column }) => !written.has(column))
    for (const [column, value] of written)
      cells.push({ column, xml: cellXml(prefix, columnNumberToLetters(column) + row, value) })
    const ordered = cells.sort((a, b) => a.column - b.column).map(cell => cell.xml)
    return `<${prefix}row${without(attributes, 'spans')}>${ordered.join('')}${inner.replace(CELL, '')}</${prefix}row>`
  })
}

/** Some programs show nothing that lies outside it. */
export function widenDimension(xml: string, lastColumn: number, lastRow: number): string {
  return xml.replace(
    /(<(?:[\w.-]+:)?dimension\s[^>]*?ref\s*=\s*["'])([^"']*)/,
    (_, start: string, range: string) => {
      const oldLastRow = Number(/(?<!\d)\d+$/.exec(range)?.[0] ?? 0)
      return `${start}A1:${columnNumberToLetters(lastColumn)}${Math.max(oldLastRow, lastRow)}`
    },
  )
}

/** Definitions may neither overlap nor descend, so one that covers a range is cut around ours. */
export function defineColumns(xml: string, ours: { column: number; attributes: string }[]): string {
  const [list] = xml.matchAll(COLUMN_LIST)
  const data = /<((?:[\w.-]+:)?)sheetData\b/.exec(xml)
  if (!data) return xml
  let ranges = Array.from((list?.[3] ?? '').matchAll(COLUMN), ([, , attributes = '']) => ({
    min: Number(attribute(attributes, 'min')),
    max: Number(attribute(attributes, 'max')),
    attributes: without(attributes, 'min|max'),
  }))
  for (const { column, attributes } of ours)
    ranges = ranges
      .flatMap(range => [
        { ...range, max: Math.min(range.max, column - 1) },
        { ...range, min: Math.max(range.min, column + 1) },
      ])
      .filter(({ min, max }) => min <= max)
      .concat({ min: column, max: column, attributes })

  const prefix = data[1]
  const definitions = ranges
    .sort((a, b) => a.min - b.min)
    .map(({ min, max, attributes }) => `<${prefix}col min="${min}" max="${max}"${attributes}/>`)
  const start = list?.index ?? data.index
  const end = start + (list?.[0].length ?? 0)
  return `${xml.slice(0, start)}<${prefix}cols>${definitions.join('')}</${prefix}cols>${xml.slice(end)}`
}
