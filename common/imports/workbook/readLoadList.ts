/*
 * Makes items out of the grids of a workbook. Below the header each row becomes a new item, a
 * further packing row of an earlier item, a component of one, or a warning. The rows are taken
 * from top to bottom, since the order number carries down and merged cells point back to items
 * that were made before. Photos are not read here: the result holds a function that unpacks one by
 * its path.
 */
import { readStoredJson } from '../../text/storedJson'
import { fieldsOf, toWorksheet } from '../catalog'
import {
  BALANCE_HEADERS,
  type LoadListRow,
  type LoadListSheet,
  type LoadListWorkbook,
  plainNumber,
  type SourceField,
  type SourceRow,
} from '../loadList'
import type { ImportProgressEntry } from '../receipts'
import { rowOfRef } from './parts'
import { readPhoto } from './photos'
import { type Grid, type GridRow, readGrids } from './readGrids'

/** The text in a column of one row, as a spreadsheet program shows it. */
type Text = (column: string | undefined) => string

/** It stands in each row below it. */
const LONGEST_ORDER = 200

/** Holds up its thread until it is done: screens and routes leave it to a worker. */
export function readLoadListWorkbook(bytes: Uint8Array): LoadListWorkbook {
  // The function keeps hold of `bytes`, so they stay in memory as long as the workbook that is
  // returned.
  return { sheets: readGrids(bytes).map(toLoadListSheet), imageFile: path => readPhoto(bytes, path) }
}

export function toLoadListSheet(grid: Grid): LoadListSheet {
  const { name, path, headerRow, columns } = grid
  const places = new Map(columns.map(([letters], place) => [letters, place]))
  const headerPlace = grid.rows.findIndex(({ row }) => row === headerRow)
  const balanceColumns: Record<string, string> = {}
  for (const header of Object.values(BALANCE_HEADERS)) {
    // A label that the header cell merely borrows from a merge above it does not make a balance
    // column.
    const [letters] =
      columns.find(([column, label]) => label === header && !grid.rows[headerPlace]?.merged[column]) ?? []
    if (letters) balanceColumns[header] = letters
  }

  const warnings: string[] = []
  /** By the cell of their item number. */
  const items = new Map<string, LoadListRow>()
  // Packing rows are entered here too, under the item they were folded into, so that a component
  // can refer to any of its rows.
  const itemOfRow = new Map<number, LoadListRow>()
  const countedTotals = new Set<string>()
  let order = ''
  for (const [place, line] of grid.rows.entries()) {
    const { row, merged, errors, values, itemImagePath } = line
    if (place <= headerPlace) continue
    // A missing column and an error cell both read as empty, so "#DIV/0!" becomes neither a code
    // nor a price.
    const text: Text = (column = '') => {
      const at = places.get(column)
      return at === undefined || errors.includes(column) ? '' : (values[at] ?? '')
    }
    const source = toSourceRow(columns, line)
    // This stands before the rows are sorted out, so an order number on a skipped row still holds
    // for the rows below it.
    order = text('A').slice(0, LONGEST_ORDER) || order
    const [code, description] = [text('B').trim(), text('D').trim()]
    if (!code && !description) continue
    // The total comes from a merge above but the item number is the row's own: with G2:G3 merged,
    // row 3 is a component of the item in row 2. It adds its source and no quantity.
    if (merged.G && !merged.B) {
      itemOfRow.get(rowOfRef(merged.G))?.sourceRows.push(source)
      warnings.push(`Row ${row}: shares total quantity with an earlier product; component row skipped.`)
      continue
    }
    if (!code || !description) {
      warnings.push(`Row ${row}: missing item number or description; component/unfinished row skipped.`)
      continue
    }

    const item = toItem(name, order, source, text, balanceColumns, itemImagePath)
    // A total that is merged over several packing rows is that of all of them.
    const totalCell = merged.G ?? `G${row}`
    // With G6:G7 merged over 100 pieces, row 6 brings 100 and row 7 is folded in with 0, so the
    // item keeps 100 instead of 200. An empty total is not shared, so each row then counts its own
    // cartons.
    const isCounted = countedTotals.has(totalCell) && cellNumber(text('G')) !== null
    countedTotals.add(totalCell)
    const codeCell = merged.B ?? `B${row}`
    const first = items.get(codeCell)
    if (first) foldInto(first, isCounted ? { ...item, quantity: 0 } : item)
    else items.set(codeCell, item)
    itemOfRow.set(row, first ?? item)
  }

  const progressColumn = balanceColumns[BALANCE_HEADERS.data] ?? null
  const rows = [...items.values()]
  return {
    name,
    path,
    headerRow,
    progressColumn,
    balanceColumns,
    rows,
    warnings,
    originalRows: () => toWorksheet(grid).rows,
  }
}

/** A long list has 100,000 cells. Made all at once, their objects would halt the screen. */
function toSourceRow(columns: Grid['columns'], line: GridRow): SourceRow {
  let fields: SourceField[] | undefined
  return {
    row: line.row,
    get fields() {
      fields ??= fieldsOf(columns, line)
      return fields
    },
  }
}

/**
 * Blanks alone count as 0, whereas an empty text is left to `plainNumber`. In a total cell that 0
 * stands, and the cartons are not multiplied.
 */
const cellNumber = (text: string) => (text !== '' && text.trim() === '' ? 0 : plainNumber(text))

function toItem(
  sheetName: string,
  order: string,
  source: SourceRow,
  text: Text,
  balanceColumns: Record<string, string>,
  imagePath: string,
): LoadListRow {
  const number = (column: string | undefined) => cellNumber(text(column))
  const code = text('B').trim()
  // A total in the sheet wins, even when it is 0. Without one, 10 cartons of 12 make 120.
  const quantity = number('G') ?? (number('E') ?? 0) * (number('F') ?? 0)
  return {
    id: `${sheetName}:${source.row}`,
    row: source.row,
    code,
    product_name: text('D').trim(),
    variant_name: code,
    order_number: order,
    importProgress: readProgress(text(balanceColumns[BALANCE_HEADERS.data])),
    importSummary: {
      imported: number(balanceColumns[BALANCE_HEADERS.imported]) ?? 0,
      productCode: text(balanceColumns[BALANCE_HEADERS.productCode]).trim(),
    },
    quantity,
    costs: { landed: number('O'), foreign: number('I'), converted: number('P') },
    selling_price: '',
    selected: quantity > 0,
    sourceRows: [source],
    imagePath,
    errors: quantity > 0 ? [] : ['Total quantity must be greater than zero'],
    notes:
      `Load list: ${sheetName}, row ${source.row}\n` +
      `Order: ${order}\n` +
      `Item no: ${code}\n` +
      `Cartons: ${text('E')}; quantity/carton: ${text('F')}; unit: ${text('H')}\n` +
      `Source unit price: ${text('I')}; amount: ${text('J')}\n` +
      `Unit CBM: ${text('K')}; total CBM: ${text('L')}\n` +
      `Gross weight: ${text('M')}; total weight: ${text('N')}\n` +
      `Shipping/unit cost: ${text('O')}; converted cost: ${text('P')}; clearing total: ${text('Q')}; clearing rate: ${text('R')}`,
  }
}

/** Anybody can type into that cell. */
function readProgress(text: string): ImportProgressEntry | null {
  const entry = readStoredJson(text)
  if (typeof entry !== 'object' || entry === null || Array.isArray(entry)) return null
  // An object without receipts is accepted, but receipts that are no list void the whole entry, as
  // later code may walk through them.
  return 'receipts' in entry && !Array.isArray(entry.receipts) ? null : entry
}

/**
 * Merges a packing row into its item and averages the costs by quantity: 30 pieces at 10 and 10
 * pieces at 30 give 600 / 40 = 15. A cost that is unknown on either side becomes null.
 */
function foldInto(item: LoadListRow, packing: LoadListRow): void {
  const quantity = item.quantity + packing.quantity
  for (const cost of ['landed', 'foreign', 'converted'] as const) {
    const [first, second] = [item.costs[cost], packing.costs[cost]]
    if (first === null || second === null || quantity === 0) item.costs[cost] = null
    else if (first !== second)
      item.costs[cost] = (first * item.quantity + second * packing.quantity) / quantity
  }
  // This must follow the loop, which weighs the first cost by the old quantity.
  item.quantity = quantity
  item.sourceRows.push(...packing.sourceRows)
  item.notes += `\nAdditional packing row:\n${packing.notes}`
  item.errors.push(...packing.errors)
  // One faulty packing row is enough to leave the whole item unselected.
  item.selected = item.errors.length === 0
}
