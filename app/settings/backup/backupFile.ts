import { sumOf } from '../../../common/money'
import { Refusal } from '../../../common/refusal'
import type { Portion } from '../../data/reports/worker/readPortions'
import { IDB_NAMES } from '../../foundation/slot'
import { yieldToMain } from '../../storage/database/pacing'
import { isRecord } from '../../storage/outbox/payloadTimes'

export const BACKUP_TYPE = 'varnella-pos-offline-backup'
const OFFLINE_BACKUP_SCHEMA_VERSION = 1
const OFFLINE_BACKUP_FILE_PREFIX = 'pos-local-backup'

/** The rows of each store in portions, every record exactly as it is stored. */
export type StoreTexts = Record<string, readonly Pick<Portion, 'text' | 'rows'>[]>

export interface BackupSteps {
  /** Ends the work, and nothing has changed. */
  signal?: AbortSignal
  /** From 0 to 1. */
  onProgress?: (share: number) => void
}

/** A file that somebody has chosen, read through once. */
export interface ChosenBackup {
  file: Blob
  outbox: readonly unknown[]
}

export const offlineBackupFileName = (now = new Date()) =>
  `${OFFLINE_BACKUP_FILE_PREFIX}-${now.toISOString().replace(/[:.]/g, '-')}.json`

const indented = (value: unknown, spaces: number) =>
  JSON.stringify(value, null, 2).replaceAll('\n', `\n${' '.repeat(spaces)}`)

export const countRows = (stores: StoreTexts): Record<string, number> =>
  Object.fromEntries(
    Object.entries(stores).map(([name, portions]) => [name, sumOf(portions, ({ rows }) => rows)]),
  )

/** The page stands still while a blob takes up thousands of others. */
const PARTS_AT_ONCE = 100

/** The whole offline database as JSON, put together of parts: a large shop is longer than a browser's longest text. */
export async function backupBlob(stores: StoreTexts): Promise<Blob> {
  const head = {
    type: BACKUP_TYPE,
    schemaVersion: OFFLINE_BACKUP_SCHEMA_VERSION,
    dbName: IDB_NAMES.offline,
    createdAt: new Date().toISOString(),
  }
  const parts: BlobPart[] = [`${indented(head, 0).slice(0, -2)},\n  "stores": {`]
  for (const [index, [name, portions]] of Object.entries(stores).entries()) {
    const texts = portions.filter(({ rows }) => rows > 0).map(({ text }) => text)
    parts.push(`${index > 0 ? ',' : ''}\n    ${JSON.stringify(name)}: [`)
    parts.push(...texts.flatMap((text, place) => (place > 0 ? [',', text] : [text])))
    parts.push(texts.length > 0 ? '\n    ]' : ']')
  }
  parts.push(`\n  },\n  "counts": ${indented(countRows(stores), 2)}\n}`)
  const pieces: Blob[] = []
  for (let start = 0; start < parts.length; start += PARTS_AT_ONCE) {
    pieces.push(new Blob(parts.slice(start, start + PARTS_AT_ONCE)))
    await yieldToMain()
  }
  return new Blob(pieces, { type: 'application/json' })
}

/** The page stands still while one is read and stored: with a megabyte, for seconds on a slow till. */
const PORTION_BYTES = 50_000
/** Each access to a file takes long by itself. */
const READ_AT_ONCE = 20 * PORTION_BYTES

/**
 * The rows of a chosen file, a portion at a time with the store that they belong to: that of a shop's second year is
 * longer than a browser's longest text. Every row begins and ends on lines of its own, as `backupBlob` writes them, and
 * is parsed by itself; what remains of the file is short, and is checked at the end.
 */
export async function* rowsIn(
  file: Blob,
  { signal, onProgress }: BackupSteps = {},
): AsyncGenerator<[store: string, rows: unknown[]]> {
  const others: string[] = []
  let name: string | undefined
  const rows: unknown[] = []
  let row = ''
  const decoder = new TextDecoder()
  let rest = ''
  let read = new ArrayBuffer()
  for (let start = 0; start < file.size; start += PORTION_BYTES) {
    signal?.throwIfAborted()
    onProgress?.(start / file.size)
    const place = start % READ_AT_ONCE
    if (place === 0) read = await file.slice(start, start + READ_AT_ONCE).arrayBuffer()
    const bytes = read.slice(place, place + PORTION_BYTES)
    const lines = (rest + decoder.decode(bytes, { stream: true })).split('\n')
    rest = lines.pop() ?? ''
    for (const line of lines) {
      if (name && (row || line.startsWith('      {'))) {
        row += line
        if (!/^ {6}\{?\},?$/.test(line)) continue
        rows.push(parseJson(row.replace(/,$/, '')))
        row = ''
      } else {
        others.push(line)
        if (name && rows.length > 0) yield [name, rows.splice(0)]
        name = /^ {4}"(\w+)": \[$/.exec(line)?.[1]
      }
    }
    if (name && rows.length > 0) yield [name, rows.splice(0)]
  }
  const backup = parseJson([...others, row + rest].join('\n'))
  if (!isRecord(backup) || backup.type !== BACKUP_TYPE) throw new Refusal('Invalid backup file type')
  if (!isRecord(backup.stores)) throw new Refusal('Backup file does not contain stores data')
  for (const [store, left] of Object.entries(backup.stores))
    if (Array.isArray(left) && left.length > 0) yield [store, left]
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new Refusal('Backup file is not valid JSON')
  }
}

export async function readOfflineBackup(file: Blob, steps?: BackupSteps): Promise<ChosenBackup> {
  const outbox: unknown[] = []
  for await (const [store, rows] of rowsIn(file, steps)) {
    if (store === 'outbox') outbox.push(...rows)
    await yieldToMain()
  }
  return { file, outbox }
}
