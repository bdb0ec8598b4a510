import { createHash } from 'node:crypto'
import type { Queries } from '../../database/database'
import { type Change, isInBranch, type Place, type Portion, positionText } from './changes'
import { storeFile } from './files'
import { grantChange } from './grants'

/** Longer batches travel as a compressed file, where the device takes one. */
const MAX_INLINE_BYTES = 64_000

/** What the device shows of its way to the present. */
export interface Progress {
  live: boolean
  catchup_sent: number
  catchup_total: number
}

/** One portion of changes for the devices of one branch, written once for all of them. */
export class Batch {
  readonly count: number
  /** The message `changes_batch`. */
  readonly message: Buffer
  private readonly watermark: object
  private readonly checksum: string
  private announcement?: Promise<string>

  constructor(
    private readonly place: Place,
    portion: Portion,
    progress: Progress,
  ) {
    const rows = portion.changes
      .filter(change => isInBranch(change, place.branchId))
      .map(change => changeRow(change, portion.start.no))
    const position = {
      since: positionText(portion.start.time),
      next_since: positionText(portion.end.time),
      next_cursor_id: portion.end.no,
    }
    // Every copy of a large text holds everybody up.
    const text = Buffer.from(`[${rows.join(',')}]`)
    this.count = rows.length
    this.watermark = { phase: 'changes', ...position }
    this.checksum = sha256(text)
    const rest = {
      type: 'changes_batch',
      ...progress,
      ...position,
      tip_wm: position.next_since,
      wm: this.watermark,
      checksum: this.checksum,
    }
    const tail = Buffer.from(`,${JSON.stringify(rest).slice(1)}`)
    this.message = Buffer.concat([Buffer.from('{"rows":'), text, tail])
  }

  /** The text to send: the batch, or for a long one the message that names its file. */
  async textFor(queries: Queries, takesFiles: boolean): Promise<Buffer | string> {
    if (!takesFiles || this.message.length <= MAX_INLINE_BYTES) return this.message
    this.announcement ??= this.storeAsFile(queries).catch(error => {
      this.announcement = undefined
      throw error
    })
    return this.announcement
  }

  private async storeAsFile(queries: Queries): Promise<string> {
    const file = await storeFile(queries, this.place, [this.message], '1 hour')
    return JSON.stringify({
      type: 'changes_batch_download',
      ...file,
      content_sha256: sha256(this.message),
      wm: this.watermark,
      checksum: this.checksum,
      batch_rows: this.count,
    })
  }
}

export function changeRow(change: Change, after: number): string {
  const { no, kind, id, json } = change
  const isSet = kind === 'user_permissions'
  const action = isSet
    ? 'update'
    : change.is_deleted
      ? 'delete'
      : change.created_no > after
        ? 'create'
        : 'update'
  const data = isSet ? JSON.stringify(grantChange(json)) : json
  // Names of kinds and actions need no escaping.
  return `{"id":${no},"sync_log_id":${no},"entity":"${kind}","action":"${action}","entity_id":${id},"timestamp":"${change.time.toISOString()}","data":${data}}`
}

export const sha256 = (content: string | Buffer) => createHash('sha256').update(content).digest('hex')
