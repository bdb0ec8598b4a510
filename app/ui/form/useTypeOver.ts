import { type FocusEvent, type MouseEvent, useRef } from 'react'

/**
 * For an input whose text is replaced, not added to: a figure, a day. A dialog may have given it the focus before anybody
 * clicks into it, and that click must not put the new figure inside the old one. Once something is typed, clicks place
 * the caret.
 */
export function useTypeOver() {
  const isTyped = useRef(false)
  return {
    onFocus({ currentTarget: input }: FocusEvent<HTMLInputElement>) {
      isTyped.current = false
      input.select()
    },
    onInput() {
      isTyped.current = true
    },
    onMouseDown({ currentTarget: input, button }: MouseEvent<HTMLInputElement>) {
      if (button !== 0) return
      input.focus()
      // Browsers unmark what a click falls on, and only after the click was told.
      if (!isTyped.current) input.setSelectionRange(0, 0)
    },
    onClick({ currentTarget: input }: MouseEvent<HTMLInputElement>) {
      // What was marked by dragging stays marked.
      if (!isTyped.current && input.selectionStart === input.selectionEnd) input.select()
    },
  }
}
