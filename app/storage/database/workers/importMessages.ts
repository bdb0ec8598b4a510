/** One portion of rows for one store, as JSON in UTF-8: the buffer changes hands without being copied. */
export interface WriteMessage {
  type: 'write'
  id: number
  database: string
  store: string
  buffer: ArrayBuffer
  preserveNewer: boolean
}

export type WriteReply = { id: number; ok: true } | { id: number; ok: false; error: string; name: string }
