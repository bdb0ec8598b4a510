/*
 * Draws page icons as blocks: each is stored as a readable grid of ones and zeros, which is turned
 * into SVG path data on request. The `Record` type makes the compiler demand a grid for every page
 * name, but it does not check the number of rows or cells.
 */
import type { PageIconName } from './glyphs'

/** Five rows of five squares, the top row first. */
const PIXEL_ICON_GRIDS: Record<PageIconName, string> = {
  pos: '01110 01010 11111 10101 11111',
  products: '11111 10101 11111 10001 11111',
  customers: '01010 01010 00000 11111 11111',
  reports: '00001 00101 00101 10101 10101',
  accounts: '11110 10110 10110 10110 11110',
  chequePrintingV2: '00000 11111 10001 10111 11111',
  addressPrinting: '01110 11011 11011 01110 00100',
  settings: '10101 01110 11011 01110 10101',
  dashboard: '00100 01110 11111 11011 11011',
  removedStock: '11111 00000 11111 10001 11111',
  suppliers: '11100 11111 11111 11111 01010',
  cashRegistry: '01110 01010 11111 11011 11111',
  expenses: '11110 11111 11100 11111 11111',
  bills: '11111 10001 11111 10011 10101',
  giftVouchers: '01010 11111 00100 11111 11111',
  barcodePrintingV3: '10101 10101 10101 10101 10101',
  shopfront: '11111 10101 11111 11001 11001',
  metaShop: '01110 01010 11111 11111 11111',
  metaLab: '01110 00100 01110 11011 11111',
  scanId: '11011 10001 00100 10001 11011',
  timecards: '01110 10101 10111 10001 01110',
  employees: '00100 01110 00100 11111 11011',
  help: '01110 00010 00110 00000 00100',
  business_branch: '11100 10100 11111 10101 11111',
  staff: '01100 01100 00000 11101 11111',
  error_inbox: '11111 10001 11111 00100 01110',
  profile: '01110 01110 00100 11111 11111',
  customerDisplay: '11111 11111 11111 00100 11111',
  printerSettings: '01110 11111 10101 11111 01110',
  offline_db: '11111 00000 11111 00000 11111',
  refresh: '11101 10001 10101 10001 10111',
  about: '00100 00000 01100 00100 01110',
  logout: '11000 10010 10111 10010 11000',
  appearance: '01110 10101 11111 10110 01100',
  sun: '00100 01110 11111 01110 00100',
  moon: '01100 11000 11000 11101 01110',
  menu: '11111 00000 11111 00000 11111',
  clearCache: '11110 10011 11011 10101 11111',
  clearOffline: '10001 01010 00100 01010 10001',
  clearAuth: '01110 01010 11111 11011 11111',
  clearAll: '01110 11111 00000 11111 01110',
  productImport: '00100 00100 11111 01110 10101',
  onlinePresence: '01101 01100 00000 11110 11110',
}

/**
 * Relative steps, so the same text closes a square of 3 by 3 wherever the preceding `M` has put
 * the pen.
 */
const SQUARE = 'h3v3h-3z'

/**
 * Takes any string, and the cast below only quiets the compiler, so a name without a grid has to
 * be caught at run time.
 */
export function pixelIconPath(name: string): string {
  const grid = PIXEL_ICON_GRIDS[name as PageIconName] ?? '' // An unknown name has no grid.
  // Cells lie 4 apart and squares are 3 wide, which leaves a gap of 1. The first row of `about`,
  // '00100', has its mark in column 2 and gives 'M10 2h3v3h-3z'. Five cells reach from 2 to 21.
  return grid
    .split(' ')
    .flatMap((cells, row) =>
      [...cells].map((cell, column) => (cell === '1' ? `M${column * 4 + 2} ${row * 4 + 2}${SQUARE}` : '')),
    )
    .join('')
}
