/*
 * Keeps a short list of the items last entered at the till, newest first, in a device setting
 * named after the till's scope. Reading rebuilds each stored entry field by field, so callers get
 * complete records whatever was stored.
 */
import { readNumber } from '../../../common/text/numbers'
import { posScopeKey } from '../../data/tillScope'
import { deviceSetting } from '../../foundation/deviceSetting'
import { lsColon } from '../../foundation/slot'
import type { Till } from '../screen/tillStore'

/** An item entered at the till before, as it is stored: figures are texts. */
export interface RecentNewItem {
  product_name: string
  selling_price: string
  average_cost: string
  barcode: string
  add_to_inventory: boolean
}

const MOST_KEPT = 5

/** Each person has his own list in each branch. */
const recentItems = (till: Till) =>
  deviceSetting(lsColon(`pos:new-items:${posScopeKey(till.scope)}`), (stored): RecentNewItem[] => {
    // Stored data may have another shape: what is not a list counts as empty, and entries without
    // a name go before the cut, so they take no place among the five.
    const items: Partial<RecentNewItem>[] = Array.isArray(stored) ? stored : []
    return items
      .filter(item => item?.product_name?.trim())
      .slice(0, MOST_KEPT)
      .map(item => ({
        product_name: String(item.product_name),
        selling_price: String(readNumber(item.selling_price) ?? ''),
        average_cost: String(item.average_cost ?? ''),
        barcode: String(item.barcode ?? '').trim(),
        add_to_inventory: item.add_to_inventory === true,
      }))
  })

export const readRecentNewItems = (till: Till) => recentItems(till).read()

/**
 * The cost is left out: the same item entered again with a new cost replaces the old entry. "Soap"
 * and " soap" are one item if price, barcode and stock choice agree.
 */
const identityOf = ({ product_name, selling_price, add_to_inventory, barcode }: RecentNewItem) =>
  [product_name.trim().toLowerCase(), selling_price, add_to_inventory, barcode].join('|')

export function rememberNewItem(till: Till, item: RecentNewItem): void {
  const others = readRecentNewItems(till).filter(known => identityOf(known) !== identityOf(item))
  recentItems(till).write([item, ...others].slice(0, MOST_KEPT))
}
