/*
 * Works out where the cells of a label page lie and which of them print, and refuses templates
 * that do not fit their paper. The grid and the cell size come first; origins, page checks and the
 * comparison of layouts are built on them. Positions stay in millimetres, while pages, borders and
 * markers are given in printer dots. Missing measures get defaults here, so callers may pass a
 * partial template.
 */
import type { BarcodeTemplateV2 } from '../../../../../common/labels/template'
import { Refusal } from '../../../../../common/refusal'
import { mmToDots, numberOf, within } from './units'

type Template = Partial<BarcodeTemplateV2>

/**
 * Sums of decimal millimetres can end a hair past the edge, so an overrun of up to a hundredth
 * passes.
 */
const TOLERANCE_MM = 0.01

export const getCellSize = (template: Template) => ({
  width: numberOf(template.cell_width) || 31,
  height: numberOf(template.cell_height) || 17,
})

/**
 * At least one dot each way, so that a tiny cell never rounds away to nothing.
 */
export function getCellDots(template: Template) {
  const { width, height } = getCellSize(template)
  return { width: Math.max(1, mmToDots(width)), height: Math.max(1, mmToDots(height)) }
}

/**
 * Without a column count the cells form one row. A last row may be partly filled: 10 cells in 3
 * columns make 4 rows.
 */
function getGrid(template: Template) {
  // A missing or zero count means 3 cells; 400 is the most.
  const total = within(1, Math.trunc(numberOf(template.cells_per_page)) || 3, 400)
  const columns = within(1, Math.trunc(numberOf(template.columns_per_page)) || total, total)
  return { total, columns, rows: Math.ceil(total / columns), gap: Math.max(0, numberOf(template.row_gap)) }
}

/** `slots` are the cells that print, numbered from 0 along each row. */
export function getTemplateCellLayout(template: Template) {
  const grid = getGrid(template)
  const chosen = template.print_cells
  const all = Array.from({ length: grid.total }, (_, slot) => slot)
  return { ...grid, slots: Array.isArray(chosen) ? all.filter(slot => chosen.includes(slot)) : all }
}

/**
 * An absent choice of cells prints them all, but an empty one, or one that names no cell of the
 * grid, is refused here.
 */
export function getPrintableSlots(template: Template): number[] {
  const { slots } = getTemplateCellLayout(template)
  if (slots.length === 0) throw new Refusal('Select at least one cell to print in template Setup.')
  return slots
}

/** The cell's top-left corner on the page, in millimetres. */
export function getCellOrigin(template: Template, slot: number) {
  const { columns, gap } = getGrid(template)
  const { width, height } = getCellSize(template)
  // The top margin counts only in templates that state their columns; the others have a single row
  // at height 0.
  const top = template.columns_per_page ? numberOf(template.page_top_margin) : 0
  // Slot 4 in 3 columns is column 1 of row 1. With cells 31 wide and a gap of 2, its x is the left
  // margin plus 33.
  return {
    x: numberOf(template.page_left_margin) + (slot % columns) * (width + numberOf(template.cell_gap)),
    y: top + Math.floor(slot / columns) * (height + gap),
  }
}

/** Refuses a template of which any cell, printed or not, lies beyond the page. */
export function validateTemplatePageFit(template: Template): void {
  // Called for its refusal alone: a template with no cell to print stops before its size is looked
  // at.
  getPrintableSlots(template)
  const { total, columns } = getGrid(template)
  // The last cell of the first row reaches furthest right, and the very last cell furthest down,
  // so these two stand for the whole grid.
  const left = getCellOrigin(template, columns - 1).x
  const pageWidth = Number(template.page_width)
  // A template without columns is checked for width alone, and passes where its page width is
  // missing or not above 0.
  if (!template.columns_per_page) {
    if (!(pageWidth > 0 && left + getCellSize(template).width > pageWidth + TOLERANCE_MM)) return
    throw new Refusal(
      'Saved template has no row layout and its cells exceed the page width. Open template Setup, set Columns / Row and Rows / Page, check the page size, and save again.',
    )
  }
  const bottom = getCellOrigin(template, total - 1).y + Number(template.cell_height)
  if (
    left + Number(template.cell_width) > pageWidth + TOLERANCE_MM ||
    bottom > Number(template.page_height) + TOLERANCE_MM
  ) {
    throw new Refusal('Cells extend beyond the page. Use Fit page to cells in template Setup.')
  }
}

export const getPageDots = (template: Template) => ({
  width: mmToDots(numberOf(template.page_width) || 99),
  height: mmToDots(numberOf(template.page_height) || 17),
})

/** The stickers of several templates share their pages, so all must be made for the same paper. */
export function requireOnePageLayout(templates: readonly Template[]): void {
  // Compared in dots, so differences too small to print do not count. The text form lets the set
  // compare by content, and the origins cover the printing cells only.
  const layouts = templates.map(template =>
    JSON.stringify([
      getPageDots(template),
      getCellDots(template),
      getPrintableSlots(template).map(slot => Object.values(getCellOrigin(template, slot)).map(mmToDots)),
    ]),
  )
  if (new Set(layouts).size > 1) {
    throw new Refusal('Selected templates use different page layouts. Print one layout at a time.')
  }
}

/** In dots; `width` and `height` include the line. */
export function getCellBorderGeometry(template: Template) {
  // A border needs an explicit true, whereas the last-cell marker below is on unless it is set to
  // false.
  if (template.cell_border_enabled !== true) return null
  const { width, height } = getCellDots(template)
  const shorter = Math.min(width, height)
  // Less than half the shorter side, so that the insets from both edges leave at least one dot
  // between them.
  const inset = within(0, mmToDots(template.cell_border_inset_mm), Math.floor((shorter - 1) / 2))
  const wanted = mmToDots(numberOf(template.cell_border_width_mm) || 0.25)
  // At half of what is left, opposite lines meet and the cell is full: a shorter side of 136 with
  // an inset of 8 allows 60.
  const thickness = within(1, wanted, Math.floor((shorter - 2 * inset) / 2))
  return { inset, thickness, width: width - 2 * inset, height: height - 2 * inset }
}

/** The mark on a product's last sticker, in dots from the cell's corner. */
export function getLastCellMarkerGeometry(template: Template) {
  if (template.last_cell_marker_enabled === false) return null
  const { width, height } = getCellDots(template)
  const size = Math.max(1, mmToDots(numberOf(template.last_cell_marker_size_mm, 0.9)))
  // Measured back from the far edge: a width of 248, a size of 7 and a gap of 5 give 236. A marker
  // too large for its cell starts at 0.
  const before = (edge: number, gapMm: unknown) =>
    Math.max(0, edge - size - Math.max(0, mmToDots(numberOf(gapMm, 0.6))))
  // Without a style the mark is solid, its line being as thick as the mark itself; an outline
  // takes a quarter of the size.
  const isOutline = String(template.last_cell_marker_style).toLowerCase() === 'outline'
  return {
    x: before(width, template.last_cell_marker_offset_right_mm),
    y: before(height, template.last_cell_marker_offset_bottom_mm),
    size,
    line: isOutline ? Math.max(1, Math.floor(size / 4)) : size,
    isCircle: String(template.last_cell_marker_shape).toLowerCase() === 'circle',
  }
}
