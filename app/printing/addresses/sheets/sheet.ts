/*
 * Turns a sheet into A4 pages, with CSS for paper, grid and scale and HTML for the cells in their
 * places. The preview asks for single pages and printing for all of them; both go through
 * pageHtml, so a cell stands in the same place in each.
 */
import { PAGE_SCRIPTS } from '../../../documents/scriptFonts'
import type { Cell } from './cells'
import labelStyles from './label.css?raw'
import type { AddressLabelLayout, ColorMode } from './layouts'
import noteStyles from './noteAndSticker.css?raw'

/** Cells on A4 pages. */
export interface Sheet {
  title: string
  cells: readonly Cell[]
  layout: AddressLabelLayout
  /** Of what stands in the cells. */
  styles: string
}

const IN_COLOR =
  '--ink:#000;--accent:#000;--word:#64748b;--tag:#94a3b8;--quiet:#475569;--rule:#999;--divider:#333;--fragile:#e10600;--dispatch:#d00'
/**
 * In save_black the second --ink replaces the one from IN_COLOR, because the later declaration
 * wins; it must stay behind it.
 */
const COLORS: Record<ColorMode, string> = {
  color: IN_COLOR,
  // A printer mixes anything but pure black from its colour inks.
  save_black: `${IN_COLOR};--ink:#1b140e`,
  bw: `--ink:#000;--fragile:#000;--dispatch:#000;${['accent', 'word', 'tag', 'quiet', 'rule', 'divider'].map(role => `--${role}:#bfbfbf`).join(';')}`,
}

export const labelStylesIn = (colorMode: ColorMode) =>
  `:root{${COLORS[colorMode]}}${labelStyles}${noteStyles}`

export function generateLabelPageCSS({ layout, styles }: Sheet): string {
  const { orientation, widthMm, heightMm, columns, cells, scale } = layout
  // The frame is half an A4 sheet before scaling. With 4 cells on landscape paper a column is 297
  // / 2 = 148.5 mm wide, and 210 mm times 0.7071 fits it.
  return `@page{size:A4 ${orientation};margin:0}
    *{box-sizing:border-box;margin:0;print-color-adjust:exact;-webkit-print-color-adjust:exact}
    body{background:#fff;font-family:${PAGE_SCRIPTS},Arial,Helvetica,sans-serif}
    .page{display:grid;grid-template:repeat(${cells / columns},1fr)/repeat(${columns},1fr);width:${widthMm}mm;height:${heightMm}mm;contain:strict;background:#fff}
    .page+.page{break-before:page}
    .cell{position:relative;contain:strict}
    .frame{position:absolute;width:210mm;height:148.5mm;transform:scale(${scale});transform-origin:0 0}
    ${styles}`
}

/**
 * A sheet without cells still has one page; 9 cells in the layout of 8 make 2.
 */
export const pageCountOf = ({ cells, layout }: Sheet) => Math.max(1, Math.ceil(cells.length / layout.cells))

/** The last page keeps its full grid. */
export function pageHtml({ cells, layout }: Sheet, page: number): string {
  const places = Array.from({ length: layout.cells }, (_, place) => {
    // Page 1, place 2 in the layout of 4 cells is cell 6. Past the end there is none, and the
    // place stays as an empty cell without a frame.
    const cell = cells[page * layout.cells + place]
    return `<div class="cell">${cell ? `<div class="frame" data-shape="${cell.shape}">${cell.html()}</div>` : ''}</div>`
  })
  return `<div class="page">${places.join('')}</div>`
}

export const pagesHtml = (sheet: Sheet) =>
  Array.from({ length: pageCountOf(sheet) }, (_, page) => pageHtml(sheet, page)).join('')
