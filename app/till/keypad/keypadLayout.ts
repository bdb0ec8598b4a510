import type { CustomButton } from '../../data/customButtons'
import { readJsonSetting } from '../../foundation/settingsStore'

/** A key as the keyboard settings store it. */
export interface KeypadKey {
  /** A character, "enter", "backspace", the id of an action, or "custom-" and the id of somebody's own key. */
  id: string
  type: string
  value?: string
  label?: string
}

export type KeypadRow = readonly KeypadKey[]

const character = (id: string): KeypadKey => ({ id, type: /[\d.]/.test(id) ? 'number' : 'operator' })

const DIGITS: readonly KeypadRow[] = [
  ['1', '2', '3', '+'].map(character),
  ['4', '5', '6', '-'].map(character),
  ['7', '8', '9', '%'].map(character),
  [character('0'), character('.'), { id: 'enter', type: 'action' }, { id: 'backspace', type: 'action' }],
]

export const customKeyId = (button: CustomButton) =>
  `custom-${button.id ?? button.server_id ?? button.local_id}`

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
  const stored = readJsonSetting('numeric_keyboard_layout')
  const rows: unknown[] = Array.isArray(stored) ? stored : []
  const filled = rows.map(row => (Array.isArray(row) ? row.filter(isKey) : [])).filter(row => row.length > 0)
  return filled.length > 0 ? filled : null
}

/** What a key does. Older layouts may say it only by what stands on the key. */
export function meaningOf({ id, type, value = '' }: KeypadKey): string {
  if (type === 'number' && /^[\d.]$/.test(value)) return value
  if (type === 'operator' && /^[+%−-]$/.test(value)) return value.replace('−', '-')
  if (value === '⌫') return 'backspace'
  return id === 'add-expense' ? 'open-tokens' : id
}
