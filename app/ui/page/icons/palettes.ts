/*
 * Assigns colours to page icons and marks those that stand for destructive actions. A page stores
 * only an index from 0 to 5, which fits both colour lists.
 */
import type { PageIconName } from './glyphs'

/**
 * Position matters: index 1, used by `settings`, pairs '#a78bfa' here with '#f472b6' below.
 * Reordering one list alone changes every pair it touches.
 */
export const ICON_PALETTE_MAIN = ['#60a5fa', '#a78bfa', '#34d399', '#fbbf24', '#fb7185', '#22d3ee'] as const
export const ICON_PALETTE_SECOND = ['#22d3ee', '#f472b6', '#a3e635', '#fb923c', '#c084fc', '#60a5fa'] as const

/** Which pair of colours is a page's own. Neighbours on the home page differ. */
export const ICON_PALETTES: Record<PageIconName, 0 | 1 | 2 | 3 | 4 | 5> = {
  pos: 0,
  products: 1,
  customers: 2,
  reports: 3,
  accounts: 4,
  chequePrintingV2: 5,
  addressPrinting: 0,
  settings: 1,
  dashboard: 2,
  removedStock: 3,
  suppliers: 4,
  cashRegistry: 5,
  expenses: 0,
  bills: 1,
  giftVouchers: 2,
  barcodePrintingV3: 3,
  shopfront: 4,
  metaShop: 5,
  metaLab: 0,
  scanId: 1,
  timecards: 2,
  employees: 3,
  help: 4,
  business_branch: 5,
  staff: 0,
  error_inbox: 1,
  profile: 4,
  customerDisplay: 5,
  printerSettings: 0,
  offline_db: 1,
  refresh: 2,
  about: 3,
  logout: 4,
  appearance: 5,
  sun: 0,
  moon: 1,
  menu: 2,
  clearCache: 3,
  clearOffline: 4,
  clearAuth: 5,
  clearAll: 0,
  productImport: 1,
  onlinePresence: 2,
}

/**
 * Kept by hand: a new clearing action counts as harmless until it is added here.
 */
const DANGEROUS: PageIconName[] = ['removedStock', 'clearCache', 'clearOffline', 'clearAuth', 'clearAll']

export const isDangerIcon = (name: PageIconName) => DANGEROUS.includes(name)
