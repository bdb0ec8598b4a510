import type { FocusEvent } from 'react'
import type { KeypadTarget, Till } from '../screen/tillStore'

const FIGURE = '.ui-input--number input'

/**
 * A field of a form has got the focus. The keypad types into it when it is a figure, and otherwise into the first one:
 * never into the search bar behind the form, where digits become money and "-" takes goods off the bill.
 */
export function aimKeypad(till: Till, { target, currentTarget: form }: FocusEvent<HTMLFormElement>): void {
  const field = target.matches(FIGURE) ? target : form.querySelector(FIGURE)
  if (!target.matches('input') || !(field instanceof HTMLInputElement)) return
  till.setState(({ entry }) => ({ entry: { ...entry, keypadTarget: fieldTarget(field) } }))
}

/** Lets the keypad type into a field just as a keyboard does, with the field's own rules and keys. */
function fieldTarget(field: HTMLInputElement): KeypadTarget {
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
