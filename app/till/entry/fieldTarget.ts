import type { KeypadTarget } from '../screen/tillStore'

/** Lets the keypad type into a field just as a keyboard does, with the field's own rules and keys. */
export function fieldTarget(field: HTMLInputElement): KeypadTarget {
  const press = (key: string) =>
    field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))

  function replace(start: number, end: number, text: string) {
    field.setRangeText(text, start, end, 'end')
    field.dispatchEvent(new InputEvent('input', { bubbles: true }))
  }

  const selection = () => [field.selectionStart ?? 0, field.selectionEnd ?? field.value.length] as const

  return {
    type(key) {
      field.focus()
      if (press(key)) replace(...selection(), key)
    },
    backspace() {
      field.focus()
      const [start, end] = selection()
      replace(start === end ? Math.max(0, start - 1) : start, end, '')
    },
    clear: () => replace(0, field.value.length, ''),
    submit() {
      // Dispatched keys send no form off.
      if (press('Enter')) field.form?.requestSubmit()
    },
  }
}
