import { isRuntimePerfDebugEnabled } from '../../foundation/perfDebug'

const SLOW_MS = 500

/** Names slow reads on the console while a developer asks for it (`?perfDebug=1`, or the device's own setting). */
export async function traced<T extends unknown[]>(label: string, read: () => Promise<T>): Promise<T> {
  const startedAt = performance.now()
  const rows = await read()
  const elapsedMs = performance.now() - startedAt
  if (elapsedMs > SLOW_MS && isRuntimePerfDebugEnabled()) {
    console.warn(`[offlineDB] SLOW ${label}: ${elapsedMs.toFixed(0)}ms (${rows.length} rows)`)
  }
  return rows
}
