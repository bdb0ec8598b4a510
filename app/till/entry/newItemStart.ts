import type { LayerData } from '../screen/layerNames'
import type { TillState } from '../screen/tillStore'

export const mayAddItems = ({ rights }: Pick<TillState, 'rights'>) =>
  rights.isOwnerOrAdmin || rights.hasPermission('pos', 'add_items')

/**
 * What was looked for in vain begins the new item. Names have digits too ("7UP"): what a hand has typed is a code only
 * without letters.
 */
export function newItemFrom(text: string, isScanned = false): LayerData['newItem'] {
  const isCode = isScanned || /^[^\s\p{L}\p{M}]*\d[^\s\p{L}\p{M}]*$/u.test(text)
  return isCode ? { barcode: text, add_to_inventory: true } : { product_name: text }
}
