/**
 * Describes the A4 layouts for labels by paper size, grid and scale, and finds one by its id. The
 * page CSS divides cells by columns to get the rows, so cells must be a multiple of columns. The
 * layout types are drawn from the list itself and follow its entries.
 */
const portrait = { orientation: 'portrait', widthMm: 210, heightMm: 297 } as const
const landscape = { orientation: 'landscape', widthMm: 297, heightMm: 210 } as const

/** Every label is designed once, on half an A4 sheet, and scaled to its cell. */
export const ADDRESS_LABEL_LAYOUTS = [
  {
    id: '2',
    label: '2 cells',
    hint: 'A4 Portrait · 2 large per page',
    ...portrait,
    columns: 1,
    cells: 2,
    scale: 1,
  },
  {
    id: '4',
    label: '4 cells',
    hint: 'A4 Landscape · 4 per page',
    ...landscape,
    columns: 2,
    cells: 4,
    scale: Math.SQRT1_2,
  },
  {
    id: '8',
    label: '8 cells',
    hint: 'A4 Portrait · 8 compact per page',
    ...portrait,
    columns: 2,
    cells: 8,
    scale: 0.5,
  },
] as const

export type AddressLabelLayout = (typeof ADDRESS_LABEL_LAYOUTS)[number]
export type LayoutId = AddressLabelLayout['id']
export type ColorMode = 'color' | 'bw' | 'save_black'

/**
 * Compares as text, so a stored number 4 finds '4'. Null or an unknown id gives the first layout,
 * with 2 cells.
 */
export const getAddressLabelLayout = (id: unknown): AddressLabelLayout =>
  ADDRESS_LABEL_LAYOUTS.find(layout => layout.id === String(id)) ?? ADDRESS_LABEL_LAYOUTS[0]
