/*
 * Draws the worksheet model as a table whose blocks of rows are filled in only as they come near.
 * Column widths are computed from the whole model beforehand, and undrawn blocks hold the height
 * of their rows, so that scrolling does not shift the sheet. Blocks with highlighted rows are
 * drawn at once, because the viewer has to measure them.
 */
import './worksheet.css'
import { memo, type Ref } from 'react'
import { type PhotoLoader, RowPhotoViewer } from './RowPhoto'
import { useIsNear } from './useIsNear'
import type { ModelRow, WorksheetModel } from './worksheetModel'

interface WorksheetTableProps {
  model: WorksheetModel
  highlighted: readonly number[]
  sheetName: string
  loadPhoto: PhotoLoader
  isHidden: boolean
  ref: Ref<HTMLTableElement>
}

/**
 * Rows and placeholders share this height: a block of 10 undrawn rows takes 640 pixels.
 */
const ROW_HEIGHT = 64
const NUMBER_WIDTH = 64

/** Known before the rows are drawn, so that no column moves while somebody scrolls. */
function widthsOf({ columns, blocks }: WorksheetModel): number[] {
  // Headers are mostly in capitals, which are wider.
  const letters = new Map(columns.map(([column, label]) => [column, Math.min(label.length * 1.2, 12)]))
  // The longest value or the header decides, whichever is wider. A photo counts as 8 letters,
  // whatever its path.
  for (const { cells } of blocks.flat())
    for (const { column, value, imagePath } of cells)
      letters.set(column, Math.max(letters.get(column) ?? 0, imagePath ? 8 : value.length))
  // Counts are held between 3 and 20, which gives 52 to 222 pixels; a header of 5 letters counts
  // as 6 and gives 82. The map keeps the order of `columns`, on which the lookup by index relies.
  return [...letters.values()].map(count => 22 + 10 * Math.min(Math.max(count, 3), 20))
}

/**
 * Hidden by visibility and not removed, so that it has a layout to measure before it is shown.
 */
export const WorksheetTable = memo(function WorksheetTable(props: WorksheetTableProps) {
  const { model, sheetName, isHidden, ref } = props
  const widths = widthsOf(model)
  const width = widths.reduce((sum, one) => sum + one, NUMBER_WIDTH)
  return (
    <table ref={ref} className="worksheet" style={{ width, visibility: isHidden ? 'hidden' : undefined }}>
      <caption>{sheetName} · Full original worksheet</caption>
      <thead>
        <tr>
          <th scope="col" style={{ width: NUMBER_WIDTH }}>
            Row
          </th>
          {model.columns.map(([column, label], index) => (
            <th key={column} scope="col" style={{ width: widths[index] }}>
              <b className="block">{column}</b> {label}
            </th>
          ))}
        </tr>
      </thead>
      {model.blocks.map(rows => (
        <Block key={rows[0]?.row} rows={rows} {...props} ref={null} />
      ))}
    </table>
  )
})

/** Only keeps its room until it comes near: a long sheet has a hundred thousand cells. */
function Block({ rows, model, highlighted, loadPhoto }: WorksheetTableProps & { rows: ModelRow[] }) {
  const [isNear, place] = useIsNear('600px')
  // `isNear` does not go back to false, so a block once drawn stays, and an anchor cell in it
  // remains in the document.
  if (!isNear && !rows.some(({ row }) => highlighted.includes(row))) {
    return (
      <tbody>
        <tr ref={place} style={{ height: rows.length * ROW_HEIGHT }}>
          <td colSpan={model.columns.length + 1} />
        </tr>
      </tbody>
    )
  }
  // A `rowSpan` ends with its `tbody`, so rows joined by a merged cell have to be in the same
  // block.
  return (
    <tbody>
      {rows.map(({ row, cells }) => (
        <tr
          key={row}
          data-row={row}
          aria-selected={highlighted.includes(row) || undefined}
          style={{ height: ROW_HEIGHT }}
        >
          <th scope="row">{row}</th>
          {cells.map(({ column, ref, value, span, imagePath }) => (
            <td key={column} rowSpan={span} title={ref || `${column}${row}`}>
              {imagePath ? (
                <RowPhotoViewer
                  imagePath={imagePath}
                  name={`Row ${row} original Excel image`}
                  load={loadPhoto}
                  className="h-13 w-full"
                />
              ) : (
                value || '—'
              )}
            </td>
          ))}
        </tr>
      ))}
    </tbody>
  )
}
