import type { KeyboardEvent } from 'react'
import {
  collectEnterOrderInputs,
  type EnterField,
  type FormInput,
} from '../../../data/products/form/formSettings'
import { missingIn } from './missing'
import type { ProductFormStore } from './store'

// An input takes part in the walk of the Enter key by `data-entry="quantity"` and nothing else. One that uses a key
// for itself, as a list of suggestions does, calls `preventDefault`.

/** They stand before the costs and the quantity, which are worked out from them or with them. */
const BEFORE_COSTS = ['foreignCost', 'currencyRate', 'qtyInBill', 'qtyPerPacket'] as const

export type EntryName = EnterField | (typeof BEFORE_COSTS)[number]

const roots = new WeakMap<ProductFormStore, HTMLElement>()

/** Says in which element the inputs of this form stand. */
export function setFormRoot(form: ProductFormStore, root: HTMLElement | null): void {
  if (root) roots.set(form, root)
}

/** False once the user has gone to another page. */
export const isFormShown = (form: ProductFormStore) => roots.get(form)?.isConnected === true

export function findEntry(form: ProductFormStore, name: EntryName): FormInput | null {
  return roots.get(form)?.querySelector<HTMLElement>(`[data-entry="${name}"]`) ?? null
}

/** The inputs that can be typed in now, and the save button when it is shown, in the order of the user's choice. */
export function getEnabledFields(form: ProductFormStore): FormInput[] {
  const { fieldSettings, showAdvancedDetails } = form.getState()
  const refs = Object.fromEntries(fieldSettings.enterFieldOrder.map(name => [name, findEntry(form, name)]))
  const fields = collectEnterOrderInputs({ fieldSettings, showAdvancedDetails, refs })
  const extra = BEFORE_COSTS.flatMap(name => findEntry(form, name) ?? []).filter(input => !input.disabled)
  // Packets lock the quantity, and their fields then take its place.
  const order = fieldSettings.enterFieldOrder
  const after = order.slice(order.findIndex(name => name === 'totalCost' || name === 'quantity'))
  const place = fields.findIndex(field => after.some(name => field.dataset.entry === name))
  fields.splice(Math.max(place, 0), 0, ...extra)
  return fields
}

function focusAndSelect(input: FormInput | null | undefined): void {
  if (!input || input.disabled) return
  input.focus({ preventScroll: true })
  // The focus alone would leave a field where it is, also half under the save bar.
  input.scrollIntoView({ block: 'nearest' })
  if ((input instanceof HTMLInputElement || input instanceof HTMLTextAreaElement) && !input.readOnly)
    input.select()
}

/** At once, not by a timer: a scanner or a fast hand has sent the next key by then. */
export function focusEntry(form: ProductFormStore, name: EntryName): void {
  focusAndSelect(findEntry(form, name))
}

/** For the next product: what is left of the bill comes into sight again, and the old name is typed over. */
export function returnToTop(form: ProductFormStore): void {
  roots.get(form)?.querySelector('[data-top]')?.scrollIntoView({ block: 'nearest' })
  focusEntry(form, 'productName')
}

export function focusNextEntryField(form: ProductFormStore, name: EntryName): void {
  const fields = getEnabledFields(form)
  const place = fields.findIndex(field => field.dataset.entry === name)
  if (place >= 0) focusAndSelect(fields[place + 1])
}

/** A day that was typed and is none, such as the 31st of February. */
export function findUnreadDate(form: ProductFormStore): HTMLInputElement | undefined {
  return [...(roots.get(form)?.querySelectorAll('input') ?? [])].find(input => input.validity.customError)
}

/** Names the Enter key of a device's own keyboard, for the field that has just got the focus. */
export function hintEnterKey(form: ProductFormStore, field: HTMLElement): void {
  const fields = getEnabledFields(form).filter(one => one.dataset.entry !== 'save')
  if (fields.includes(field)) field.enterKeyHint = field === fields.at(-1) ? 'done' : 'next'
}

/** Alt and a letter press what names them in `aria-keyshortcuts`. By the key's place, which holds for every script. */
function pressByShortcut(form: ProductFormStore, event: KeyboardEvent): void {
  const letter = /^Key([A-Z])$/.exec(event.code)?.[1]
  const control = letter && roots.get(form)?.querySelector<HTMLElement>(`[aria-keyshortcuts="Alt+${letter}"]`)
  if (!control) return
  event.preventDefault()
  control.click()
}

/** Enter and Tab lead on, the Up arrow back. Reaching the save button saves. */
export function walkByKey(form: ProductFormStore, event: KeyboardEvent, save: () => void): void {
  const { key, target, shiftKey, ctrlKey, altKey, metaKey } = event
  // The keys of a dialog arrive here too, though it lies elsewhere in the page.
  if (!(target instanceof Node && event.currentTarget.contains(target))) return
  // The first keys for the next product must not change this one while it is being saved.
  if (form.getState().saving) event.preventDefault()
  else if (altKey && !ctrlKey && !metaKey) pressByShortcut(form, event)
  if (event.defaultPrevented || event.nativeEvent.isComposing || shiftKey || ctrlKey || altKey || metaKey)
    return
  const isAdvance = key === 'Enter' || (key === 'Tab' && !(target instanceof HTMLTextAreaElement))
  if (!isAdvance && key !== 'ArrowUp') return
  const fields = getEnabledFields(form)
  const field = fields.find(one => one === target)
  if (!field) return
  event.preventDefault()
  const next = fields[fields.indexOf(field) + (isAdvance ? 1 : -1)]
  if (!isAdvance) focusAndSelect(next)
  else if (field.dataset.entry === 'save' || next?.dataset.entry === 'save') {
    // A key that is held runs through the fields, and stops here.
    if (!event.repeat) save()
  } else if (next) focusAndSelect(next)
  else if (!event.repeat) {
    form.setState({ moneyPadField: null })
    const [missing] = missingIn(form.getState())
    if (missing) focusEntry(form, missing.entry)
    else field.blur()
  }
}
