import { type MouseEvent, useState } from 'react'

/** For a text that nobody has typed here: the first click marks it, so that it is typed over. The next one places the caret. */
export function useKeptText(isKept: boolean) {
  const [isClicked, setClicked] = useState(false)
  const isTypedOver = isKept && !isClicked
  return {
    onMouseDown({ currentTarget: input }: MouseEvent<HTMLInputElement>) {
      if (!isTypedOver) return
      input.focus()
      // Browsers unmark what a click falls on, and only after the click was told.
      input.setSelectionRange(0, 0)
    },
    onClick({ currentTarget: input }: MouseEvent<HTMLInputElement>) {
      if (isTypedOver && input.selectionStart === input.selectionEnd) input.select()
      setClicked(true)
    },
    onBlur: () => setClicked(false),
  }
}
