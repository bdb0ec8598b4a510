/*
 * Fills in page layout and last-cell mark fields that a template lacks, from a fallback template
 * and, for the mark alone, from fixed defaults.
 */
import type { BarcodeTemplateV2 } from './template'

export const PAGE_LAYOUT_FIELDS = [
  'columns_per_page',
  'row_gap',
  'print_cells',
  'cell_border_enabled',
  'cell_border_width_mm',
  'cell_border_inset_mm',
] as const

/**
 * Each name here needs its value in `LAST_CELL_MARKER_DEFAULTS`, where it is looked up.
 */
const LAST_CELL_MARKER_FIELDS = [
  'last_cell_marker_enabled',
  'last_cell_marker_shape',
  'last_cell_marker_style',
  'last_cell_marker_size_mm',
  'last_cell_marker_offset_right_mm',
  'last_cell_marker_offset_bottom_mm',
] as const

export const LAST_CELL_MARKER_DEFAULTS = {
  last_cell_marker_enabled: true,
  last_cell_marker_shape: 'square',
  last_cell_marker_style: 'filled',
  last_cell_marker_size_mm: 0.9,
  last_cell_marker_offset_right_mm: 0.6,
  last_cell_marker_offset_bottom_mm: 0.6,
} as const

/**
 * False and 0 count as given, so a mark that is switched off stays off.
 */
const isGiven = (value: unknown) => value !== undefined && value !== null && value !== ''

/** Completes a template that lacks its layout or its mark. A null layout field stays: null cells means all cells. */
export function applyTemplateLayoutDefaults<T extends Partial<BarcodeTemplateV2>>(
  template: T,
  fallback?: Partial<BarcodeTemplateV2>,
): T {
  const added: Record<string, unknown> = {}
  for (const field of PAGE_LAYOUT_FIELDS) {
    // A field missing from both stays absent.
    if (template[field] === undefined && fallback?.[field] !== undefined) added[field] = fallback[field]
  }
  for (const field of LAST_CELL_MARKER_FIELDS) {
    // The first given value wins: null in the template and 0.5 in the fallback give 0.5.
    added[field] = [template[field], fallback?.[field], LAST_CELL_MARKER_DEFAULTS[field]].find(isGiven)
  }
  return { ...template, ...added }
}
