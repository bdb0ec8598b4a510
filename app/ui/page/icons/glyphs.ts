/*
 * Holds the outlines as SVG path data, keyed by the names that the rest of the icon code uses.
 * `DesignedIcon` strokes an entry without filling it and scales it into a frame, so a new one has
 * to read as lines alone and keep within the grid. Each value is a single string, whether written
 * here or taken from the control icons, and may hold several subpaths. That is why
 * `onlinePresence` can append a dot to `user`: its absolute `M` starts afresh wherever the first
 * outline ended. Such a dot is a line of .01, made visible by the round caps that `PageIcon` sets.
 */
import { box, gift, pin, print, refresh, truck, user, users } from '../../controls/icons'

/** One outline for each page or action, on a grid of 24. Four styles draw it, each with its own frame. */
export const PAGE_ICON_GLYPHS = {
  pos: 'M4 12.5h16V20H4zM7 12.5V5h6.5v7.5M17.5 12.5V9M9.5 16.3h5',
  products: box,
  customers: users,
  reports: 'M4 20h16M7.5 16v-4M12 16V5M16.5 16V9',
  accounts: 'M6 3.5h13v17H6a2 2 0 0 1-2-2v-13a2 2 0 0 1 2-2zM8.5 3.5v17M12 8.5h3.5M12 12.5h3.5',
  chequePrintingV2: 'M3 6h18v12H3zM6.5 10h5M6.5 14h2.5M13 14.5c1-3.4 2.2-3.4 2.2-.4s1.3.8 2.6-.8',
  addressPrinting: pin,
  settings:
    'M12 14.5a2.5 2.5 0 1 0 0-5 2.5 2.5 0 0 0 0 5zM12 18a6 6 0 1 0 0-12 6 6 0 0 0 0 12zM12 3v3M12 18v3M3 12h3M18 12h3M5.6 5.6l2.2 2.2M16.2 16.2l2.2 2.2M5.6 18.4l2.2-2.2M16.2 7.8l2.2-2.2',
  dashboard: 'M3 11.5 12 4l9 7.5M5.5 9.5V20h13V9.5M10 20v-5.5h4V20',
  removedStock: 'M5 9h14v11H5zM3.5 4.5h17V9h-17zM9 14.5h6',
  suppliers: truck,
  cashRegistry: 'M3.5 13h17v7h-17zM6 13V5h12v8M12 10.5a1.5 1.5 0 1 0 0-3 1.5 1.5 0 0 0 0 3zM10 16.5h4',
  expenses: 'M4 7.5h16V20H4zM4.5 7.5 15 4l1.5 3.5M20 11.5h-4a2.2 2.2 0 0 0 0 4.5h4',
  bills: 'M6 3.5h12v17l-3-2-3 2-3-2-3 2zM9 8h6M9 12h6',
  giftVouchers: gift,
  barcodePrintingV3: 'M4 6v12M8.5 6v12M12.5 6v12M16 6v12M20 6v12',
  shopfront:
    'M5 11v9h14v-9M3.5 8.5 5 4h14l1.5 4.5a2.8 2.8 0 0 1-5.6 0 2.9 2.9 0 0 1-5.8 0 2.8 2.8 0 0 1-5.6 0zM10 20v-5h4v5',
  metaShop:
    'M5.5 8h13l1 12.5h-15zM9 10.5V7a3 3 0 0 1 6 0v3.5M12 17.5l-2.3-2.2a1.5 1.5 0 0 1 2.3-1.8 1.5 1.5 0 0 1 2.3 1.8z',
  metaLab: 'M9 3.5h6M10 3.5V9l-5.5 9.5a1.4 1.4 0 0 0 1.2 2h12.6a1.4 1.4 0 0 0 1.2-2L14 9V3.5M7.7 14.5h8.6',
  scanId:
    'M3.5 7.5v-4h4M16.5 3.5h4v4M20.5 16.5v4h-4M7.5 20.5h-4v-4M12 11.5a2.2 2.2 0 1 0 0-4.4 2.2 2.2 0 0 0 0 4.4zM7.8 16.8c.6-2 2.2-3 4.2-3s3.6 1 4.2 3',
  timecards: 'M12 20.5a8.5 8.5 0 1 0 0-17 8.5 8.5 0 0 0 0 17zM12 7.5V12l3.2 2',
  employees:
    'M12 10.5a3.5 3.5 0 1 0 0-7 3.5 3.5 0 0 0 0 7zM4.5 20.5c0-4.3 3-7 7.5-7s7.5 2.7 7.5 7zM12 13.5v4',
  help: 'M12 20.5a8.5 8.5 0 1 0 0-17 8.5 8.5 0 0 0 0 17zM9.7 9.7a2.4 2.4 0 1 1 3.5 2.1c-.8.4-1.2.9-1.2 1.7M12 16.3h.01',
  business_branch: 'M4.5 20.5v-17h9v17M13.5 9.5h6v11M3 20.5h18M8 8h2M8 12h2M8 16h2',
  staff:
    'M9.5 11a3.5 3.5 0 1 0 0-7 3.5 3.5 0 0 0 0 7zM3 20c.4-3.8 2.7-6 6-6M16.5 12l4 1.5v2.7c0 2.2-1.6 3.8-4 4.8-2.4-1-4-2.6-4-4.8v-2.7z',
  error_inbox: 'M3.5 4.5h17v12h-17zM7 8.5l2.3 2L7 12.5M12 13h4M9 20h6',
  profile:
    'M12 20.5a8.5 8.5 0 1 0 0-17 8.5 8.5 0 0 0 0 17zM12 12.5a2.8 2.8 0 1 0 0-5.6 2.8 2.8 0 0 0 0 5.6zM6.5 18.3c1-2.2 3-3.3 5.5-3.3s4.5 1.1 5.5 3.3',
  customerDisplay: 'M3.5 4.5h17v11.5h-17zM12 16v4M8 20h8M9 9.5c1.2 2.4 4.8 2.4 6 0',
  printerSettings: print,
  offline_db:
    'M12 9c4.1 0 7.5-1.2 7.5-2.8S16.1 3.5 12 3.5 4.5 4.7 4.5 6.2 7.9 9 12 9zM4.5 6.2v11.6c0 1.5 3.4 2.7 7.5 2.7s7.5-1.2 7.5-2.7V6.2M4.5 12c0 1.5 3.4 2.7 7.5 2.7s7.5-1.2 7.5-2.7',
  refresh,
  about: 'M4 4h16v16H4zM12 11v5M12 8h.01',
  logout: 'M13 4H5v16h8M15 8l4.5 4-4.5 4M19 12h-9',
  appearance:
    'M12 3.5c4.8 0 8.5 3 8.5 7 0 2.7-2 4.2-4.3 4.2h-1.9c-1.5 0-2 1-1.4 2.2.8 1.6 0 3.6-1.9 3.6-4.4 0-7.5-3.7-7.5-8.2 0-5 3.7-8.8 8.5-8.8zM8 11.5h.01M10.5 7.8h.01M15 8h.01',
  sun: 'M12 16a4 4 0 1 0 0-8 4 4 0 0 0 0 8zM12 3v2M12 19v2M3 12h2M19 12h2M5.6 5.6 7 7M17 17l1.4 1.4M5.6 18.4 7 17M17 7l1.4-1.4',
  moon: 'M20 14.2A8.5 8.5 0 1 1 9.8 4a6.8 6.8 0 0 0 10.2 10.2z',
  menu: 'M4 6.5h16M4 12h16M4 17.5h16',
  clearCache: 'M6 3.5h8l4.5 4.5v12.5H6zM14 3.5V8h4.5M10 12l4.5 4.5M14.5 12 10 16.5',
  clearOffline:
    'M12 8.5c4.1 0 7.5-1.1 7.5-2.5S16.1 3.5 12 3.5 4.5 4.6 4.5 6s3.4 2.5 7.5 2.5zM4.5 6v12c0 1.4 3.4 2.5 7.5 2.5s7.5-1.1 7.5-2.5V6M9.8 12l4.4 4.4M14.2 12l-4.4 4.4',
  clearAuth: 'M5 10.5h14v10H5zM8 10.5V7.5a4 4 0 0 1 8 0v3M10 13.5l4 4M14 13.5l-4 4',
  clearAll: 'M4 7h16M9.5 7V4h5v3M6 7l1 13.5h10L18 7M10.3 11v5.5M13.7 11v5.5',
  productImport: 'M12 3.5V14M8 10l4 4 4-4M4 14v6.5h16V14',
  onlinePresence: `${user}M19.5 3.5h.01`,
} as const

/**
 * Taken from the keys, so adding an outline above also adds its name to the type, and removing one
 * makes typed uses of the name fail to compile. The type does not cover names read at run time:
 * there `PageIcon` draws nothing when it finds no palette for the name. A circle in the table is
 * two half arcs: in `timecards` the path starts at (12, 20.5), goes 17 up to (12, 3.5) and comes
 * back, which gives a radius of 8.5 around (12, 12).
 */
export type PageIconName = keyof typeof PAGE_ICON_GLYPHS
