import type { BarcodeTemplateV2 } from '../../../../../common/labels/template'
import { Refusal } from '../../../../../common/refusal'
import { getCellOrigin, getTemplateCellLayout } from '../../engine/layout/cellGrid'
import { type Box, tidy } from './geometry'

/** The grid of cells, and the room in millimetres that it takes without the margins. */
export function gridOf(design: BarcodeTemplateV2) {
  const layout = getTemplateCellLayout(design)
  const { columns, rows, gap } = layout
  const width = columns * design.cell_width + (columns - 1) * (design.cell_gap || 0)
  const height = rows * design.cell_height + (rows - 1) * gap
  const [left, top] = [design.page_left_margin || 0, design.page_top_margin || 0]
  return { ...layout, width, height, left, top }
}

/** Larger than the page where the cells are, so that they stay in sight. */
export function sheetOf(design: BarcodeTemplateV2) {
  const { left, top, width, height } = gridOf(design)
  return {
    width: Math.max(1, design.page_width || 0, left + width),
    height: Math.max(1, design.page_height || 0, top + height),
  }
}

export function exceedsPage(design: BarcodeTemplateV2): boolean {
  const { left, top, width, height } = gridOf(design)
  const isBeyond = left + width > design.page_width + 0.01 || top + height > design.page_height + 0.01
  return Boolean(design.columns_per_page) && isBeyond
}

/** An emptied size would print as the usual one, and the sticker would not be what the canvas shows. */
export function requireCellSize({ cell_width, cell_height }: BarcodeTemplateV2): void {
  if (!(cell_width > 0 && cell_height > 0))
    throw new Refusal('Enter the width and height of the label in Setup.')
}

export function pageFittedToCells(design: BarcodeTemplateV2): Partial<BarcodeTemplateV2> {
  const { columns, left, top, width, height } = gridOf(design)
  const roundUp = (mm: number) => Math.ceil(tidy(mm * 10)) / 10
  return {
    columns_per_page: columns,
    page_width: roundUp(2 * left + width),
    page_height: roundUp(2 * top + height),
  }
}

/** The cells are numbered anew, so that all of them print again. */
export const gridFields = (columns: number, rows: number): Partial<BarcodeTemplateV2> => ({
  columns_per_page: columns,
  cells_per_page: columns * rows,
  print_cells: null,
})

export function cellBox(design: BarcodeTemplateV2, cell: number): Box {
  return { ...getCellOrigin(design, cell), width: design.cell_width, height: design.cell_height }
}
