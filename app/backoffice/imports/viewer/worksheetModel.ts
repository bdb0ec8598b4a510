/*
 * Turns the rows of a worksheet into what a table needs to draw them: labelled columns, cells with
 * their row spans, and blocks of rows. The columns are gathered from all rows first, because a row
 * may lack fields that others have. Then each row is compared with the last cell of every column
 * above it, and joins the current block or begins a new one.
 */
import { BALANCE_HEADERS, type WorksheetRow } from '../../../../common/imports/loadList'

interface Cell {
  column: string
  ref: string
  value: string
  /** The rows it covers. */
  span: number
  imagePath: string
}

export interface ModelRow {
  row: number
  cells: Cell[]
}

export interface WorksheetModel {
  columns: [letters: string, label: string][]
  /** Runs of rows that can be drawn by themselves: no merged cell reaches out of one. */
  blocks: ModelRow[][]
}

const PHOTO_COLUMN = 'C'
const ROWS_OF_BLOCK = 40

export function buildWorksheetModel(rows: readonly WorksheetRow[]): WorksheetModel {
  const labels = new Map<string, string>()
  for (const { fields } of rows)
    for (const { column, label } of fields) if (label !== BALANCE_HEADERS.data) labels.set(column, label)

  const above = new Map<string, Cell>()
  const blocks: ModelRow[][] = []
  for (const { row, fields, imagePath } of rows) {
    const byColumn = new Map(fields.map(field => [field.column, field]))
    const cells: Cell[] = []
    for (const column of labels.keys()) {
      const { ref = '', value = '' } = byColumn.get(column) ?? {}
      const merged = above.get(column)
      // Rows that share a ref belong to one merged cell. The cell already stored in an earlier row
      // grows, so three rows of B2:B4 give one cell with span 3.
      if (ref && merged?.ref === ref) {
        merged.span++
        continue
      }
      const cell = { column, ref, value, span: 1, imagePath: column === PHOTO_COLUMN ? imagePath : '' }
      above.set(column, cell)
      cells.push(cell)
    }
    const block = blocks.at(-1)
    // A full block still takes rows that a merged cell reaches into: with a merge over the 39th to
    // 42nd row, the block ends after 42.
    if (block && (block.length < ROWS_OF_BLOCK || cells.length < labels.size)) block.push({ row, cells })
    else blocks.push([{ row, cells }])
  }
  return { columns: [...labels], blocks }
}
