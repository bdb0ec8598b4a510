/** While anyone holds quiet mode, the background stands still and nothing asks for attention. */
let holders = 0
const listeners = new Set<() => void>()

export const isQuietMode = () => holders > 0

export function subscribeQuietMode(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Raises it until the returned function is called. */
export function holdQuietMode(): () => void {
  let isHeld = true
  change(1)
  return () => {
    if (isHeld) change(-1)
    isHeld = false
  }
}

function change(by: number) {
  const wasQuiet = isQuietMode()
  holders += by
  if (wasQuiet !== isQuietMode()) for (const listener of listeners) listener()
}
