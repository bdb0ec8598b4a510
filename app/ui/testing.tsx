import { type ReactNode, StrictMode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { onTestFinished } from 'vitest'

/** Draws a screen for one test; the returned function draws it again with something else. */
export function show(screen: ReactNode): (screen: ReactNode) => void {
  const place = document.createElement('main')
  document.body.append(place)
  const root = createRoot(place)
  const draw = (next: ReactNode) => flushSync(() => root.render(<StrictMode>{next}</StrictMode>))
  draw(screen)
  onTestFinished(() => {
    root.unmount()
    place.remove()
  })
  return draw
}

/** What a keyboard does to a field, and to the form around it. `at`: when the key went down, in milliseconds. */
export function press(field: HTMLInputElement | HTMLTextAreaElement, key: string, at: number) {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
  Object.defineProperty(event, 'timeStamp', { value: at })
  if (!field.dispatchEvent(event)) return
  if (key === 'Enter') return field.form?.requestSubmit()
  const end = field.value.length
  const isMarked = field.selectionStart === 0 && field.selectionEnd === end
  field.setRangeText(key, isMarked ? 0 : end, end, 'end')
  field.dispatchEvent(new InputEvent('input', { bubbles: true }))
}
