import { sumOf } from '../../../../../common/money'
import { type ColumnId, offeredColumns, type StockCheckPdfSettings } from './settings'

export interface Column {
  id: ColumnId | 'number'
  label: string
  align: 'left' | 'center' | 'right'
  /** Millimetres. */
  left: number
  width: number
}

const NUMBER = { id: 'number', label: '#', align: 'right', widths: [6.5, 8] } as const

/** The chosen columns side by side. The name takes the room that the others leave, and all of them together fit. */
export function placeColumns(
  { columns, orientation }: StockCheckPdfSettings,
  includeCostSale: boolean,
  { left, width }: { left: number; width: number },
): Column[] {
  const chosen = [NUMBER, ...offeredColumns(includeCostSale).filter(({ id }) => columns[id])]
  const side = orientation === 'portrait' ? 0 : 1
  const rest = width - sumOf(chosen, ({ widths }) => widths[side])
  let next = left
  return chosen.map(({ id, label, align, widths }) => {
    const column = { id, label, align, left: next, width: widths[side] || rest }
    next += column.width
    return column
  })
}
