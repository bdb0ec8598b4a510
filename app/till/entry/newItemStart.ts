import type { LayerData } from '../screen/layerNames'
import type { TillState } from '../screen/tillStore'

export const mayAddItems = ({ rights }: Pick<TillState, 'rights'>) =>
  rights.isOwnerOrAdmin || rights.hasPermission('pos', 'add_items')

/**
 * What was looked for in vain begins the new item. A name may have digits too ("7UP"): only a text that stood for a code
 * may be one with letters, in capitals.
 */
export function newItemFrom(text: string, { wasCode = false } = {}): LayerData['newItem'] {
  const isCode = (wasCode ? /^[^\sa-z]*\d[^\sa-z]*$/ : /^[^\s\p{L}\p{M}]*\d[^\s\p{L}\p{M}]*$/u).test(text)
  return isCode ? { barcode: text, add_to_inventory: true } : { product_name: text }
}
