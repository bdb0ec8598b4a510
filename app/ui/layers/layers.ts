/**
 * What lies open over the page: dialogs, sheets, menus, detail views. There is one list for all of them, so that
 * Escape and Back always concern the newest layer, and only that one.
 */

/** Whether the layer closed. `blocked`: it may not close now, for example while it is saving. */
export type Dismissal = boolean | 'blocked'

export interface Layer {
  /** Keeps the focus inside this element while the layer is the newest. */
  element?: HTMLElement
  /** Asked on Escape. A layer without it leaves the key to the one below. */
  onEscape?: () => void
  /** Asked on Back. A layer with it owns one entry of the browser history. */
  onBack?: () => Dismissal
  /** Something in it is being saved. */
  isBusy?: () => boolean
  /** Written into that entry: the page it belongs to and the beginning of its `__modal` mark. */
  page?: string
  mark?: string
  /** It only waits for Back; nothing lies over the page, and the keys act as without it. */
  isUnseen?: boolean
}

const layers: Layer[] = []

export const newestLayer = () => layers.findLast(layer => !layer.isUnseen) ?? null

/** For keys that act on the page itself, such as those of the till. */
export const isLayerOpen = () => newestLayer() !== null

/** Whether somebody is at work in a dialog, which would lie over a page that opens now. */
export const isDialogOpen = () => layers.some(layer => layer.element)

/** Whether an element is, or belongs to, the newest layer. */
export const isNewestLayer = (element: Element) =>
  layers.findLast(layer => layer.onEscape)?.element === element

/** Adds a layer on top, or right over `under`; null is the page. Returns the function that takes it away again. */
export function openLayer(layer: Layer, under: Layer | null = layers.at(-1) ?? null): () => void {
  layers.splice(under ? layers.indexOf(under) + 1 : 0, 0, layer)
  addMissingEntries()
  return () => {
    const index = layers.indexOf(layer)
    if (index < 0) return
    layers.splice(index, 1)
    // Later, since a layer that opens in the same moment takes the entry over.
    queueMicrotask(dropSpareEntries)
  }
}

// --- Back -----------------------------------------------------------------------------------------------------

/** History entries that stand for layers, at the end of the history. */
let entries = 0
/** Ends our own step back through the history, while one is under way. */
let endStep: (() => void) | null = null

const layersWithEntry = () => layers.filter(layer => layer.onBack)
const isModalEntry = () => Boolean((history.state as { __modal?: string } | null)?.__modal)

function pushEntry(layer: Layer | undefined, ending: string | number) {
  const { __modal, ...state } = (history.state ?? {}) as Record<string, unknown>
  if (layer?.page) state.page = layer.page
  history.pushState({ ...state, __modal: `${layer?.mark ?? 'layer-'}${Date.now()}-${ending}` }, '')
  entries++
}

function addMissingEntries() {
  if (endStep) return
  const wanted = layersWithEntry()
  while (entries < wanted.length) pushEntry(wanted[entries], entries)
}

function dropSpareEntries() {
  if (endStep) return
  const spare = entries - layersWithEntry().length
  if (spare > 0) {
    entries -= spare
    // A page that opened meanwhile lies above: its entry must stay.
    if (isModalEntry()) return stepBack(spare)
  }
  for (const hear of closeListeners) hear()
}

const closeListeners = new Set<() => void>()

/** Calls back whenever a layer has closed and its entry has left the history: a page that opens now gets its own. */
export function onLayerClosed(hear: () => void): () => void {
  closeListeners.add(hear)
  return () => void closeListeners.delete(hear)
}

/**
 * The browser steps a moment later, from wherever it then is. A page opened in that moment (after a confirmed
 * question, say) would be left again, so that its entry waits until the step is done.
 */
function stepBack(count: number) {
  const waiting: (() => void)[] = []
  const methods = ['pushState', 'replaceState'] as const
  for (const method of methods) {
    history[method] = (...entry) => void waiting.push(() => history[method](...entry))
  }
  const giveUp = setTimeout(() => endStep?.(), 1000)
  endStep = () => {
    clearTimeout(giveUp)
    endStep = null
    for (const method of methods) Reflect.deleteProperty(history, method)
    for (const write of waiting) write()
    addMissingEntries()
    dropSpareEntries()
  }
  history.go(-count)
}

/** A step back through the history, as a closing layer takes it, would call off the way to another address. */
export async function layersSettled(): Promise<void> {
  do await new Promise(resolve => setTimeout(resolve, 20))
  while (endStep)
}

function onHistoryStep(event: PopStateEvent) {
  if (endStep) {
    // Only layers have closed. The page on screen stays, also where another one was opened meanwhile.
    event.stopImmediatePropagation()
    return endStep()
  }
  const top = layersWithEntry().at(-1)
  if (!top) {
    // Left over from a layer that closed while a page opened over it: Back means the page before.
    if (isModalEntry()) {
      event.stopImmediatePropagation()
      history.back()
    }
    return
  }
  entries = isModalEntry() ? Math.max(0, entries - 1) : 0
  const dismissal = top.onBack?.()
  if (dismissal === false) return
  event.stopImmediatePropagation()
  if (dismissal === 'blocked') pushEntry(top, 'blocked')
}

// --- Escape, Tab and Enter ------------------------------------------------------------------------------------

/** The newest layer when Enter went down. */
let enteredIn: Layer | null = null

function onKey(event: KeyboardEvent) {
  if (event.key === 'Escape' && !event.isComposing) {
    const top = layers.findLast(layer => layer.onEscape)
    if (!top) return
    event.preventDefault()
    event.stopImmediatePropagation()
    top.onEscape?.()
  } else if (event.key === 'Tab') {
    const element = layers.findLast(layer => layer.onEscape)?.element
    if (element) keepFocusInside(element, event)
  } else if (event.key === 'Enter') {
    if (!event.repeat) enteredIn = newestLayer()
    // Held down, it would answer the question that it has opened, or open the form again that it has saved.
    if (enteredIn === newestLayer()) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
}

const FOCUSABLE = 'button, input:not([type="hidden"]), select, textarea, a[href], [tabindex="0"]'

export function focusableIn(element: HTMLElement): HTMLElement[] {
  return [...element.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    found =>
      !found.matches(':disabled, [tabindex="-1"]') &&
      !found.closest('[hidden], [inert]') &&
      found.getClientRects().length > 0,
  )
}

function keepFocusInside(element: HTMLElement, event: KeyboardEvent) {
  const focusable = focusableIn(element)
  const [first, last] = [focusable[0], focusable.at(-1)]
  const isInside = element.contains(document.activeElement)
  if (
    isInside &&
    document.activeElement !== (event.shiftKey ? first : last) &&
    document.activeElement !== element
  )
    return
  event.preventDefault()
  ;(isInside && event.shiftKey ? last : first)?.focus()
}

// Heard before all others, those of the page router and of the till included.
window.addEventListener('popstate', onHistoryStep, true)
window.addEventListener('keydown', onKey, true)
