import type { LauncherTile } from '../ui/page/Launcher'
import { findPage } from './pages'
import { isOfferedTo, type Viewer } from './workspace'

/** The tiles of the home page in their order. A page that is not in the list has no tile. */
const TILES = [
  'pos',
  'productsView',
  'removedStock',
  'customers',
  'suppliers',
  'accounts',
  'reports',
  'cashRegistry',
  'expenses',
  'bills',
  'chequePrintingV2',
  'addressPrinting',
  'giftVouchers',
  'barcodePrintingV3',
  'settings',
  'shopfront',
  'metaShop',
  'metaLab',
  'scanId',
  'employees',
  'help',
  'productImport',
  // What a new shop sets up before anything else.
  'printerSettings',
  'businessBranch',
]

/** Opens the camera over the home page, and no page. */
export const SCAN_ID = {
  id: 'scanId',
  title: 'Scan ID',
  icon: 'scanId',
  about: 'Clock in and out with an ID card',
} as const

/** Where the page's own title is too long under an icon. */
const SHORT_TITLES: Record<string, string> = { help: 'Help' }

export function tilesFor(viewer: Viewer) {
  return TILES.flatMap((id): LauncherTile[] => {
    if (id === SCAN_ID.id) return [SCAN_ID]
    const page = findPage(id)
    if (!page || !isOfferedTo(viewer, page)) return []
    return [{ ...page, title: SHORT_TITLES[id] ?? page.title }]
  })
}
