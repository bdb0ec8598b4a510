/**
 * Reports when nobody has touched the window for 15 seconds, and again at the first sign of life.
 * Activity just notes the time; the one running timer works out for itself whether it has to wait
 * on.
 */
const IDLE_AFTER_MS = 15_000
const ACTIVITY = ['pointermove', 'pointerdown', 'keydown', 'wheel'] as const

/** A screen that nobody touches is not worth any power: its picture stands until somebody comes back. */
export function watchIdle(onChange: (isIdle: boolean) => void): () => void {
  let activeAt = performance.now()
  let timer = setTimeout(check, IDLE_AFTER_MS)
  let isIdle = false
  function change(next: boolean) {
    isIdle = next
    onChange(next)
  }

  function check() {
    // Touched 10 s after the start, the timer fires at 15 s, finds 10 s left and waits for those.
    const restMs = activeAt + IDLE_AFTER_MS - performance.now()
    if (restMs > 0) timer = setTimeout(check, restMs)
    else change(true)
  }
  function note() {
    activeAt = performance.now()
    if (!isIdle) return
    // Once idle, no timer is running, so coming back has to start one.
    timer = setTimeout(check, IDLE_AFTER_MS)
    change(false)
  }
  for (const name of ACTIVITY) addEventListener(name, note, { passive: true })
  return () => {
    clearTimeout(timer)
    for (const name of ACTIVITY) removeEventListener(name, note)
  }
}
