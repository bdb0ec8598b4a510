import { type FocusEvent, type FormEvent, type KeyboardEvent, type MouseEvent, useRef } from 'react'

/**
 * For an input whose text is replaced, not added to: a figure, a day. A dialog may have given it the focus before anybody
 * clicks into it, and that click must not put the new figure inside the old one. Clicks place the caret only in what was
 * just typed, and no longer once a refusal or a button has put another figure there. One beside the digits marks them all:
 * the caret would stand before them, where 42 after 24 gives 4224.
 */
export function useTypeOver() {
  const typed = useRef<string | null>(null)
  const reading = useRef<ReturnType<typeof setTimeout>>(undefined)
  return {
    onFocus({ currentTarget: input }: FocusEvent<HTMLInputElement>) {
      typed.current = null
      input.select()
    },
    onInput({ currentTarget: input, nativeEvent }: FormEvent<HTMLInputElement>) {
      // On a busy device several digits wait to be read.
      clearTimeout(reading.current)
      typed.current = null
      if (nativeEvent instanceof InputEvent && nativeEvent.inputType === 'historyUndo') return
      // Once the form has taken it over, without what does not fit.
      reading.current = setTimeout(() => {
        typed.current = input.value
      })
    },
    onKeyUp({ key }: KeyboardEvent) {
      // With it the figure was given. Should it be refused, the next one takes its place.
      if (key !== 'Enter') return
      // On a busy device Enter comes before the last digit was read.
      clearTimeout(reading.current)
      typed.current = null
    },
    onMouseDown({ currentTarget: input, button }: MouseEvent<HTMLInputElement>) {
      if (button !== 0) return
      input.focus()
      // Browsers unmark what a click falls on, and only after the click was told.
      const isMarked = input.selectionStart === 0 && input.selectionEnd === input.value.length
      if (isMarked || typed.current !== input.value) input.setSelectionRange(0, 0)
    },
    onClick({ currentTarget: input }: MouseEvent<HTMLInputElement>) {
      // What was marked by dragging stays marked.
      if (input.selectionStart !== input.selectionEnd) return
      if (typed.current !== input.value || input.selectionEnd === 0) input.select()
    },
  }
}
