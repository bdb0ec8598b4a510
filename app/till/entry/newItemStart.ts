import type { LayerData } from '../screen/layerNames'
import type { TillState } from '../screen/tillStore'

export const mayAddItems = ({ rights }: Pick<TillState, 'rights'>) =>
  rights.isOwnerOrAdmin || rights.hasPermission('pos', 'add_items')

/** What was looked for in vain begins the new item: codes have digits and no small letters, anything else is a name. */
export function newItemFrom(text: string): LayerData['newItem'] {
  const isCode = /^[^\sa-z]*\d[^\sa-z]*$/.test(text)
  return isCode ? { barcode: text, add_to_inventory: true } : { product_name: text }
}
