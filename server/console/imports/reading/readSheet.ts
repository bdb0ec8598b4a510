import { readFileSync } from 'node:fs'
import type { ImportRow, SheetImportColumn } from '../../../../common/console/sheets'
import { columnNumberToLetters, MIB } from '../../../../common/imports/workbook/parts'
import { Refusal } from '../../../../common/refusal'
import { openWorkbook } from './openWorkbook'
import { readDelimited } from './readDelimited'

const MOST_COLUMNS = 128
/** One long text of a workbook may stand in every cell. */
const MOST_CHARACTERS = 80 * MIB

interface Asked {
  path: string
  name: string
  sheet?: string
  headerRow: number
  mostRows: number
}

/**
 * Runs in a thread. The answer is JSON text already, which passes to the server far quicker than 100,000 objects. One
 * that is refused still names the worksheets, so that another can be chosen.
 */
export function readSheet(asked: Asked): { isRead: boolean; json: string } {
  const bytes = readFileSync(asked.path)
  const workbook = /\.xlsx$/i.test(asked.name) ? openWorkbook(bytes) : undefined
  const sheets = workbook?.sheets ?? []
  const sheet = (workbook && (asked.sheet || sheets[0])) ?? ''
  try {
    const lines = workbook?.rowsOf(sheet) ?? readDelimited(bytes, /\.tsv$/i.test(asked.name), asked.headerRow)
    return { isRead: true, json: JSON.stringify({ sheets, sheet, ...layOut(lines, asked) }) }
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    return { isRead: false, json: JSON.stringify({ sheets, sheet, detail: error.message }) }
  }
}

function layOut(lines: Iterable<[number, string[]]>, { headerRow, mostRows }: Asked) {
  const labels = new Map<number, string>()
  const rows: ImportRow[] = []
  let characters = 0
  for (const [number, cells] of lines) {
    if (number < headerRow) continue
    const row: ImportRow = {}
    cells.forEach((cell, place) => {
      const text = cell.replaceAll('\0', '').trim()
      if (!text) return
      if (place > MOST_COLUMNS) throw new Refusal(`Maximum ${MOST_COLUMNS} columns per import.`)
      characters += text.length
      if (number === headerRow) labels.set(place, text)
      else row[`c${place}`] = text
      if (!labels.has(place)) labels.set(place, `Column ${columnNumberToLetters(place)}`)
    })
    if (number === headerRow && labels.size === 0) break
    if (Object.keys(row).length > 0) rows.push(Object.assign(row, { __sourceRow: number }))
    if (rows.length > mostRows)
      throw new Refusal(`Maximum ${mostRows.toLocaleString('en-US')} rows per import.`)
    if (characters > MOST_CHARACTERS) throw new Refusal('This sheet holds too much text. Please split it.')
  }
  const [first] = rows
  if (!first) throw new Refusal(`No headings with rows below them were found on row ${headerRow}.`)
  const columns = [...labels]
    .sort(([a], [b]) => a - b)
    .map(([place, label]): SheetImportColumn => ({ id: `c${place}`, label }))
  // Empty cells are left out, but a column that is empty throughout is a column all the same.
  for (const { id } of columns) first[id] ??= ''
  return { columns, rows }
}
