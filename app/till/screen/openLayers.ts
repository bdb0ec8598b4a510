import { isLayerOpen } from '../../ui/layers/layers'
import type { LayerData, LayerName, OpenLayer } from './layerNames'
import { type KeypadTarget, setSearchText, type Till } from './tillStore'

/** Opens a layer over the till, or brings an open one to the top with its new data. */
export function openLayer<Name extends LayerName>(
  till: Till,
  name: Name,
  ...[data]: LayerData[Name] extends undefined ? [] : [data: LayerData[Name]]
): void {
  const layer = { name, data } as OpenLayer // The types of the arguments pair them.
  till.setState(({ layers }) => ({ layers: [...layers.filter(other => other.name !== name), layer] }))
}

export function closeLayer(till: Till, name: LayerName): void {
  till.setState(({ layers }) =>
    layers.some(layer => layer.name === name) ? { layers: layers.filter(layer => layer.name !== name) } : {},
  )
}

/** What was typed is done with. `handled`: unless something else was typed meanwhile, such as the next code. */
export function clearSearch(till: Till, handled?: string): void {
  if (handled !== undefined && till.getState().entry.searchText !== handled) return
  setSearchText(till, '')
  closeLayer(till, 'searchResults')
  // It lies over the bill, and a scan does not go through the field that would close it.
  closeLayer(till, 'searchHistory')
}

/** The finished sale lies over the till without keeping its keys: the next customer's goods come through it. */
export function hasDialogTheKeys(till: Till): boolean {
  return isLayerOpen() && till.getState().layers.at(-1)?.name !== 'saleComplete'
}

/** The keypad types here until the returned function is called. */
export function takeKeypad(till: Till, target: KeypadTarget): () => void {
  const set = (keypadTarget: KeypadTarget | null) =>
    till.setState(({ entry }) => ({ entry: { ...entry, keypadTarget } }))
  set(target)
  return () => {
    if (till.getState().entry.keypadTarget === target) set(null)
  }
}
