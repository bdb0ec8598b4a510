import { createRoot, type Root } from 'react-dom/client'
import type { ClockResult } from '../../data/timecards/toggleClock'
import { ClockOutcome } from './clock/ClockOutcome'

const SHOWN_MS = 4200
const BORDERS = { clock_in: 'border-good', clock_out: 'border-info' }

let root: Root | undefined
let timer: ReturnType<typeof setTimeout> | undefined

function makeRoot(): Root {
  const place = document.body.appendChild(document.createElement('div'))
  place.role = 'status'
  place.className = 'pointer-events-none fixed inset-x-3 top-20 z-300 grid justify-items-center'
  return createRoot(place)
}

/** Large enough to be read from the door. It takes the place of the one before; a scan that did not count shows nothing. */
export function showClockToast(result: ClockResult | null): void {
  if (!result) return
  const close = () => root?.render(null)
  clearTimeout(timer)
  timer = setTimeout(close, SHOWN_MS)
  root ??= makeRoot()
  root.render(
    <button
      type="button"
      title="Dismiss"
      className={`pointer-events-auto w-full max-w-96 rounded-card border-2 bg-surface p-4 shadow-lg ${result.ok ? BORDERS[result.action] : 'border-bad'}`}
      // The till's search bar keeps the caret.
      onMouseDown={event => event.preventDefault()}
      onClick={close}
    >
      <ClockOutcome result={result} />
    </button>,
  )
}
