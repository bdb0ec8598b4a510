import { Refusal } from '../../../common/refusal'
import { isRecord } from '../../storage/outbox/payloadTimes'

export const BACKUP_TYPE = 'varnella-pos-offline-backup'
export const OFFLINE_BACKUP_SCHEMA_VERSION = 1
const OFFLINE_BACKUP_FILE_PREFIX = 'pos-local-backup'
const ROWS_IN_A_PART = 500

/** The whole offline database, each record exactly as it is stored. */
export interface OfflineBackupFile {
  type: typeof BACKUP_TYPE
  schemaVersion: number
  dbName: string
  createdAt: string
  stores: Record<string, unknown[]>
  counts: Record<string, number>
}

/** All that is believed of a file that somebody has chosen. */
export interface ChosenBackup {
  stores: Record<string, unknown>
}

export const offlineBackupFileName = (now = new Date()) =>
  `${OFFLINE_BACKUP_FILE_PREFIX}-${now.toISOString().replace(/[:.]/g, '-')}.json`

const indented = (value: unknown, spaces: number) =>
  JSON.stringify(value, null, 2).replaceAll('\n', `\n${' '.repeat(spaces)}`)

/** The bytes of `JSON.stringify(file, null, 2)`, in parts: a large shop is longer than a browser's longest text. */
export function backupBlob({ stores, counts, ...head }: OfflineBackupFile): Blob {
  const parts: BlobPart[] = [`${indented(head, 0).slice(0, -2)},\n  "stores": {`]
  for (const [index, [name, rows]] of Object.entries(stores).entries()) {
    parts.push(`${index > 0 ? ',' : ''}\n    ${JSON.stringify(name)}: [`)
    for (let start = 0; start < rows.length; start += ROWS_IN_A_PART) {
      const list = indented(rows.slice(start, start + ROWS_IN_A_PART), 4)
      parts.push(new Blob([start > 0 ? ',' : '', list.slice('['.length, -'\n    ]'.length)]))
    }
    parts.push(rows.length > 0 ? '\n    ]' : ']')
  }
  parts.push(`\n  },\n  "counts": ${indented(counts, 2)}\n}`)
  return new Blob(parts, { type: 'application/json' })
}

const PORTION_BYTES = 8_000_000

/**
 * A chosen file of any length: that of a shop's second year is longer than a browser's longest text. Every row begins
 * and ends on lines of its own, as `backupBlob` writes them, and is parsed by itself; what remains of the file is short.
 */
export async function readOfflineBackup(file: Blob): Promise<ChosenBackup> {
  const lists = new Map<string, unknown[]>()
  const others: string[] = []
  let list: unknown[] | undefined
  let row = ''
  function take(line: string): void {
    if (list && (row || line.startsWith('      {'))) {
      row += line
      if (!/^ {6}\{?\},?$/.test(line)) return
      list.push(parseJson(row.replace(/,$/, '')))
      row = ''
    } else {
      others.push(line)
      const name = /^ {4}"(\w+)": \[$/.exec(line)?.[1]
      if (name) lists.set(name, [])
      list = lists.get(name ?? '')
    }
  }

  const decoder = new TextDecoder()
  let rest = ''
  for (let start = 0; start < file.size; start += PORTION_BYTES) {
    const bytes = await file.slice(start, start + PORTION_BYTES).arrayBuffer()
    const lines = (rest + decoder.decode(bytes, { stream: true })).split('\n')
    rest = lines.pop() ?? ''
    for (const line of lines) take(line)
  }
  take(rest)
  const backup = parseOfflineBackup(others.join('\n'))
  for (const [name, rows] of lists) backup.stores[name] = [...rowsOf(backup, name), ...rows]
  return backup
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    throw new Refusal('Backup file is not valid JSON')
  }
}

export function parseOfflineBackup(text: string): ChosenBackup {
  const file = parseJson(text)
  if (!isRecord(file) || file.type !== BACKUP_TYPE) throw new Refusal('Invalid backup file type')
  if (!isRecord(file.stores)) throw new Refusal('Backup file does not contain stores data')
  return { stores: file.stores }
}

/** A store that the file lacks is an empty one. */
export function rowsOf({ stores }: ChosenBackup, name: string): unknown[] {
  const rows = stores[name]
  return Array.isArray(rows) ? rows : []
}
