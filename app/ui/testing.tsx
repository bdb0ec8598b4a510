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
