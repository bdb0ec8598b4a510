/** One changed record, as the change stream, another till, an answer or a repair brings it. */
export interface ServerRow {
  /** The kind, by its table or in the singular. */
  entity: string
  /** The server's id, or the local id of a record that the server does not know yet. */
  entity_id: number | string
  /** "create", "update" or "delete". */
  action: string
  data?: Readonly<Record<string, unknown>> | null
  timestamp?: string | null
  relay_id?: unknown
}

export interface ApplyOptions {
  /** A relay comes from another till, which may know less than the server; everything else is the server's word. */
  road: 'server' | 'relay'
  /** Asked before each write; false ends the work with an error. */
  isCurrent?: () => boolean
}

export interface AppliedRows {
  /** The tables in which something may have changed. */
  tables: Set<string>
}

/**
 * Stores rows that were changed elsewhere. Once it resolves all of them are stored and the screens know; when it
 * fails, some may be, and the same rows can be applied again.
 */
export async function applyServerRows(
  _rows: readonly ServerRow[],
  _options: ApplyOptions,
): Promise<AppliedRows> {
  throw new Error('not built yet')
}
