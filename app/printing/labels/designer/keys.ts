/*
 * Maps key presses in the label designer to editor actions. `handleDesignerKey` asks `actionOf`
 * for the action that fits the key, the focus and the selection, and runs it; with no action the
 * event is left untouched for the browser.
 */
import type { Editor } from './model/editor'
import type { Point } from './model/geometry'

/**
 * One step in each direction, scaled later; y grows downwards. The names are in lower case because
 * `actionOf` lowers the key first.
 */
const NUDGES = new Map<string, Point>([
  ['arrowleft', { x: -1, y: 0 }],
  ['arrowright', { x: 1, y: 0 }],
  ['arrowup', { x: 0, y: -1 }],
  ['arrowdown', { x: 0, y: 1 }],
])

export const addsToSelection = (event: Pick<MouseEvent, 'ctrlKey' | 'metaKey' | 'shiftKey'>) =>
  event.ctrlKey || event.metaKey || event.shiftKey

/** There the keys keep their own meaning, the field's own undo included. In a question they have none. */
export const isInField = () =>
  Boolean(
    document.activeElement?.closest(
      'input, textarea, [role="combobox"], [role="listbox"], [role="tab"], [role="alertdialog"]',
    ),
  )

/**
 * The order of the tests is the rule: saving works everywhere, undo and select-all need the focus
 * outside a field, and the rest also needs a selection.
 */
function actionOf(event: KeyboardEvent, editor: Editor, save: () => void): (() => void) | undefined {
  // Ctrl and Cmd count as the same. Shift is not part of the name: Cmd+Shift+Z becomes "ctrl+z",
  // and `shiftKey` then picks redo.
  const key = `${event.ctrlKey || event.metaKey ? 'ctrl+' : ''}${event.key.toLowerCase()}`
  if (key === 'ctrl+s') return save
  if (isInField()) return
  if (key === 'ctrl+z') return event.shiftKey ? editor.redo : editor.undo
  if (key === 'ctrl+y') return editor.redo
  if (key === 'ctrl+a') return editor.selectAll
  const { selection } = editor.store.getState()
  if (selection.length === 0) return
  if (key === 'ctrl+d') return editor.duplicateSelected
  if (key === 'delete' || key === 'backspace') return () => editor.remove(selection)
  const nudge = NUDGES.get(key)
  // An arrow moves by 0.1 mm, or by 1 mm with Shift. With Ctrl the name becomes "ctrl+arrowleft",
  // which is not in the map, so nothing moves.
  const mm = event.shiftKey ? 1 : 0.1
  return nudge && (() => editor.moveElements(editor.selected(), { x: nudge.x * mm, y: nudge.y * mm }))
}

export function handleDesignerKey(event: KeyboardEvent, editor: Editor, save: () => void): void {
  const action = actionOf(event, editor, save)
  if (!action) return
  event.preventDefault()
  action()
}
