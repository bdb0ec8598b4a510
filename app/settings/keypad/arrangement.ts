import type { CustomButton } from '../../data/customButtons'
import { customKeyId, defaultLayout, isKeyOf, type KeypadKey } from '../../till/keypad/keypadLayout'

/** A layout while it is edited. A row may be shorter than `columns`, or longer: its further keys are out of sight. */
export interface Arrangement {
  rows: readonly (readonly (KeypadKey | null)[])[]
  columns: number
}

export interface Slot {
  row: number
  column: number
}

/** A key that is being placed, and the slot that it leaves. */
export interface Pick {
  key: KeypadKey
  from?: Slot
}

const POOLED_ACTIONS = [
  ['enter', 'Enter', 'Enter'],
  ['backspace', '⌫', 'Backspace'],
  ['clear', 'Clear', 'Clear'],
  ['cash-drawer', '💰', 'Cash Drawer'],
  ['print-last', '🖨️', 'Print Last'],
  ['hold-bill', '📌', 'Hold Bill'],
  ['add-expense', '💸', 'Add Expense'],
  ['fullscreen', '⛶', 'Fullscreen'],
] as const

const POOL: readonly KeypadKey[] = [
  ...[...'0123456789+-%.'].map(id => {
    const value = id === '-' ? '−' : id
    return { id, type: /[\d.]/.test(id) ? 'number' : 'operator', value, label: value }
  }),
  ...POOLED_ACTIONS.map(([id, value, label]) => ({ id, type: 'action', value, label })),
]

/** These enter a layout with the default one only. */
const OTHER_ACTIONS: Record<string, string> = {
  'barcode-scanner': '📷',
  'close-register': '🔒',
  'show-all-items': '📦',
  'bill-history': '📋',
}

const ACTION_ROW = [
  ...['clear', 'cash-drawer', 'print-last', 'hold-bill', 'add-expense'],
  ...Object.keys(OTHER_ACTIONS),
  'fullscreen',
]

const ownKey = (button: CustomButton): KeypadKey => ({
  id: customKeyId(button),
  type: 'custom',
  value: button.icon || button.label || '',
  label: button.label ?? '',
})

export function getDefaultKeyboardLayout(buttons: readonly CustomButton[]): KeypadKey[][] {
  const faceOf = (id: string) => POOL.find(key => key.id === id)?.value ?? OTHER_ACTIONS[id]
  const own = buttons.map(ownKey)
  return defaultLayout(ACTION_ROW, buttons).map(row =>
    row.map(key => own.find(({ id }) => id === key.id) ?? { ...key, value: faceOf(key.id) }),
  )
}

/** The keys that stand nowhere in the layout. */
export function unusedKeys({ rows }: Arrangement, buttons: readonly CustomButton[]): KeypadKey[] {
  const used = keysOnly(rows).flat()
  return [
    ...POOL.filter(({ id }) => !used.some(key => key.id === id)),
    ...buttons
      .filter(button => !used.some(key => isKeyOf(key, button)))
      .map(button => ({ ...ownKey(button), customData: button })),
  ]
}

/** As it is stored: without empty slots and rows. */
export const keysOnly = (rows: Arrangement['rows']) =>
  rows.map(row => row.filter(key => key !== null)).filter(row => row.length > 0)

/** A layout without rows shows one, so that there is a place for the first key. */
export const shownRows = ({ rows }: Arrangement) => (rows.length > 0 ? rows : [[]])

export function setSlot(arrangement: Arrangement, { row, column }: Slot, key: KeypadKey | null): Arrangement {
  const filled = (keys: Arrangement['rows'][number]) =>
    Array.from({ length: Math.max(keys.length, column + 1) }, (_, at) =>
      at === column ? key : (keys[at] ?? null),
    )
  return {
    ...arrangement,
    rows: shownRows(arrangement).map((keys, at) => (at === row ? filled(keys) : keys)),
  }
}

/** The key that was there takes the slot that is left, or goes back to the pool. */
export function place(arrangement: Arrangement, { key, from }: Pick, to: Slot): Arrangement {
  const displaced = arrangement.rows[to.row]?.[to.column] ?? null
  return setSlot(from ? setSlot(arrangement, from, displaced) : arrangement, to, key)
}

export const withFewerColumns = ({ rows, columns }: Arrangement): Arrangement => ({
  rows: rows.map(row => row.slice(0, columns - 1)),
  columns: columns - 1,
})
