import type { KeyboardEvent } from 'react'

/** For `onKeyDown`. A key that is held down presses a button or submits a form some thirty times a second. */
export function ignoreHeldEnter(event: KeyboardEvent): void {
  if (event.key === 'Enter' && event.repeat) event.preventDefault()
}
