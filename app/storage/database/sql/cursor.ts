/*
 * Walks rows in key order and answers in the manner of a browser's cursor. Each step is queued as
 * a read on one and the same request, takes a row from a page held in memory, and fires success
 * again with a new cursor object, or with null at the end. The place of the walk (last, ahead,
 * bounds) is shared by steps, updates and deletions, and the transaction's count of writes decides
 * whether the page is still good.
 */
import { NativeSqliteRequest } from './events'
import { PAGE } from './host'
import { type Bounds, encodeKey, valueAt } from './keys'
import type { RequestQueue } from './queue'
import { type Row, readRecordValue, type Source, selectRows } from './reads'
import { fromJson } from './values'
import { buildWriteStatements, deleteRecords } from './writes'

const DIRECTIONS = ['next', 'prev', 'nextunique', 'prevunique']

interface Walk {
  bounds: Bounds
  direction: IDBCursorDirection
  keysOnly: boolean
}

/** One request for the whole walk, which reads a page ahead. */
export function startCursor(transaction: RequestQueue, reader: object, source: Source, walk: Walk) {
  const { direction, keysOnly } = walk
  if (!DIRECTIONS.includes(direction)) throw new TypeError('Invalid cursor direction')
  const isBackwards = direction.startsWith('prev')
  const isBeyond = (key: string, other: string) => (isBackwards ? key < other : key > other)
  const request = new NativeSqliteRequest(reader, transaction)
  let { bounds } = walk
  let last: Row | undefined
  let ahead: Row[] = []
  let isAtEnd = false
  let knownWrites = 0

  async function nextRow(): Promise<Row | undefined> {
    if (direction.endsWith('unique')) ahead = ahead.filter(({ k }) => k !== last?.k)
    if (knownWrites !== transaction.writes || (!ahead.length && !isAtEnd)) {
      const reading = { bounds, direction, keysOnly, after: last, limit: PAGE }
      ahead = await transaction.host.select<Row>(selectRows(source, reading))
      // Only a short page proves the end. When exactly 128 rows match, one more read follows and
      // comes back empty.
      isAtEnd = ahead.length < PAGE
      knownWrites = transaction.writes
    }
    last = ahead.shift()
    return last
  }

  function skipTo(target: string): void {
    if (last && !isBeyond(target, last.k)) throw new DOMException('Cursor key must advance', 'DataError')
    // Forwards, with 3, 5 and 8 ahead and 5 as the target, 5 and 8 stay. If none stays before the
    // end is known, the next read begins at the new bounds.
    ahead = ahead.filter(({ k }) => !isBeyond(target, k))
    const start = isBackwards ? { upper: target, upperOpen: false } : { lower: target, lowerOpen: false }
    bounds = { ...bounds, ...start }
    last = undefined
  }

  function step(count: number, target?: string): NativeSqliteRequest {
    const result = async () => {
      if (target) skipTo(target)
      let row = await nextRow()
      for (let taken = 1; row && taken < count; taken++) row = await nextRow()
      return row ? cursorAt(row) : null
    }
    return transaction.enqueue(reader, 'read', () => ({ result }), request)
  }

  function goOn(count: number, key?: unknown): void {
    // Queueing a step sets the request back to pending, so a second call in the same handler is
    // refused.
    if (request.readyState === 'pending' || !last)
      throw new DOMException('Cursor already advanced', 'InvalidStateError')
    if (!Number.isInteger(count) || count < 1) throw new TypeError('Cursor count must be positive')
    step(count, key === undefined ? undefined : encodeKey(key))
  }

  /** Where the own change cannot touch the rows ahead, they need not be read again. */
  function noteWrite(touchesAhead: boolean): void {
    transaction.writes++
    // Raising both keeps an older difference: 5 against 4 becomes 6 against 5, and the page is
    // still read anew.
    if (!touchesAhead) knownWrites++
  }

  function update({ pk, primary_json }: Row, given: unknown): NativeSqliteRequest {
    const { keyPath } = source.shape
    // Copied at once, because the write runs later and the caller may change his object before
    // that.
    const value = structuredClone(given)
    if (keyPath !== null && encodeKey(valueAt(value, keyPath)) !== pk)
      throw new DOMException('Cursor primary key cannot change', 'DataError')
    const record = { value, key: keyPath === null ? fromJson(primary_json) : undefined }
    return transaction.enqueue(reader, 'write', async () => {
      // Counted when the write has its turn. If it were counted on asking, a step queued earlier
      // would take its older rows for current.
      noteWrite(source.ix !== undefined)
      const { key, statements } = await buildWriteStatements(source, transaction.sequences, record, false)
      return { statements, result: () => key }
    })
  }

  const remove = ({ pk }: Row) =>
    transaction.enqueue(reader, 'write', () => {
      noteWrite(ahead.some(row => row.pk === pk))
      return { statements: deleteRecords(source, { lower: pk, upper: pk }) }
    })

  // Bound to its own row, so update and delete still mean that row after the walk has moved on.
  const cursorAt = async (row: Row) => ({
    source: reader,
    direction,
    request,
    key: fromJson(row.key_json),
    primaryKey: fromJson(row.primary_json),
    ...(!keysOnly && { value: await readRecordValue(transaction.host, source, row) }),
    continue: (key?: unknown) => goOn(1, key),
    advance: (count: number) => goOn(count),
    update: (value: unknown) => update(row, value),
    delete: () => remove(row),
  })

  return step(1)
}
