import { readIncoming, type ServerRow } from './readIncoming'
import { type ApplyOptions, rememberWord, storeIncoming } from './storeIncoming'

export type { ServerRow } from './readIncoming'

/**
 * Stores rows that were changed elsewhere. Once it resolves all of them are stored and the screens know; when it
 * fails, some may be, and the same rows can be applied again.
 */
export async function applyServerRows(rows: readonly ServerRow[], options: ApplyOptions): Promise<void> {
  await storeIncoming(
    rows.flatMap(row => readIncoming(row, options.road)),
    options,
  )
}

/** Another window of this device has stored them: what peers have told here before is old news all the same. */
export function noteServerRows(rows: readonly ServerRow[]): void {
  rememberWord(rows.flatMap(row => readIncoming(row, 'server')))
}
