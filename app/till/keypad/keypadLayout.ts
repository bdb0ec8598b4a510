import type { CustomButton } from '../../data/customButtons'
import { keyOf } from '../../data/records/links'
import { emitAppEvent } from '../../foundation/events'
import { readJsonSetting } from '../../foundation/settingsStore'

/** A key as the keyboard settings store it. */
export interface KeypadKey {
  /** A character, "enter", "backspace", the id of an action, or "custom-" and the id of somebody's own key. */
  id: string
  type: string
  value?: string
  label?: string
  /** Somebody's own key, as it was when it was placed. */
  customData?: CustomButton
}

const LAYOUT_KEY = 'numeric_keyboard_layout'
const COLUMNS_KEY = 'numeric_keyboard_columns'

type KeypadRow = readonly KeypadKey[]

const character = (id: string): KeypadKey => ({ id, type: /[\d.]/.test(id) ? 'number' : 'operator' })

const DIGITS: readonly KeypadRow[] = [
  ['1', '2', '3', '+'].map(character),
  ['4', '5', '6', '-'].map(character),
  ['7', '8', '9', '%'].map(character),
  [character('0'), character('.'), { id: 'enter', type: 'action' }, { id: 'backspace', type: 'action' }],
]

/** It stays the same when the server's id arrives. */
export const customKeyId = (button: CustomButton) => `custom-${keyOf(button)}`

export const isKeyOf = (key: KeypadKey, { id, server_id, local_id }: CustomButton) =>
  [id, server_id, local_id].some(one => one != null && key.id === `custom-${one}`)

/** The button as it is now. All who use a device share its layout, so the key of another person works from its copy. */
export function buttonOfKey(
  key: KeypadKey,
  own: readonly CustomButton[],
  userId: unknown,
): CustomButton | undefined {
  const current = own.find(button => isKeyOf(key, button))
  const copy = key.customData
  if (current || !copy) return current ?? own.find(button => key.label && button.label === key.label)
  return Number(copy.user_id) === Number(userId) ? undefined : copy
}

/** Digits, the action keys in one row, and a person's own keys, four to a row. */
export function defaultLayout(actions: readonly string[], buttons: readonly CustomButton[]): KeypadRow[] {
  const own = buttons.map(button => ({ id: customKeyId(button), type: 'custom' }))
  const ownRows = own.flatMap((_, index) => (index % 4 === 0 ? [own.slice(index, index + 4)] : []))
  return [...DIGITS, actions.map(id => ({ id, type: 'action' })), ...ownRows]
}

const isKey = (key: Partial<KeypadKey> | null): key is KeypadKey =>
  Boolean(key?.id && key.type && key.type !== 'empty')

/** The layout that somebody arranged for this device, or null. One key of the settings serves all slots. */
export function readSavedLayout(): KeypadRow[] | null {
  const stored = readJsonSetting(LAYOUT_KEY)
  const rows: unknown[] = Array.isArray(stored) ? stored : []
  const filled = rows.map(row => (Array.isArray(row) ? row.filter(isKey) : [])).filter(row => row.length > 0)
  return filled.length > 0 ? filled : null
}

/** How many keys of a row the editor shows. The till shows all. */
export const readSavedColumns = () => Math.max(0, Math.trunc(Number(readJsonSetting(COLUMNS_KEY)))) || 4

/** Throws when the device does not take it. */
export function saveLayout(rows: readonly KeypadRow[], columns: number): void {
  localStorage.setItem(LAYOUT_KEY, JSON.stringify(rows))
  localStorage.setItem(COLUMNS_KEY, String(columns))
  emitAppEvent('keyboardLayoutUpdated')
}

/** What a key does. Older layouts may say it only by what stands on the key. */
export function meaningOf({ id, type, value = '' }: KeypadKey): string {
  if (type === 'number' && /^[\d.]$/.test(value)) return value
  if (type === 'operator' && /^[+%−-]$/.test(value)) return value.replace('−', '-')
  if (value === '⌫') return 'backspace'
  return id === 'add-expense' ? 'open-tokens' : id
}
