export interface PushRunResult {
  /** How many changes the server took. */
  applied: number
  conflicts: Record<string, unknown>[]
  errors: Record<string, unknown>[]
}

/** Sends what waits in the outbox. Whoever asks while a push runs gets its result, and one more push follows. */
export async function pushOutbox(): Promise<PushRunResult> {
  throw new Error('not built yet')
}
