import { findPage } from './pages'
import type { Viewer } from './workspace'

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
  'employees',
  'help',
  'productImport',
  // What a new shop sets up before anything else.
  'printerSettings',
  'businessBranch',
]

export function tilesFor(viewer: Viewer) {
  return TILES.flatMap(id => findPage(id) ?? []).filter(({ isOffered }) => isOffered?.(viewer) ?? true)
}
