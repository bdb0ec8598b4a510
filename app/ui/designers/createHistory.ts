export interface History<Design> {
  /**
   * Call it with the design as it is before a change. Changes that follow each other under one `gesture` (the moves of
   * a drag, the letters typed into one field) are a single step.
   */
  remember(before: Design, gesture?: unknown): void
  /** Each takes the design as it is and gives the one to show: the same where there is no step. */
  undo(now: Design): Design
  redo(now: Design): Design
  canUndo(): boolean
  canRedo(): boolean
  clear(): void
}

/** The last `steps` states of a design. They are kept, not copied: a design is replaced and never changed in place. */
export function createHistory<Design>(steps: number): History<Design> {
  const past: Design[] = []
  const future: Design[] = []
  let lastGesture: unknown

  function step(from: Design[], to: Design[], now: Design): Design {
    lastGesture = undefined
    if (from.length > 0) to.push(now)
    return from.pop() ?? now
  }

  return {
    remember(before, gesture) {
      if (gesture !== undefined && gesture === lastGesture) return
      lastGesture = gesture
      future.length = 0
      if (past.push(before) > steps) past.shift()
    },
    undo: now => step(past, future, now),
    redo: now => step(future, past, now),
    canUndo: () => past.length > 0,
    canRedo: () => future.length > 0,
    clear() {
      past.length = 0
      future.length = 0
      lastGesture = undefined
    },
  }
}
