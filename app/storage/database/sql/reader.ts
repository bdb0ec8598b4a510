/*
 * Answers lookups, counts and cursors over a store's records or, where the source has `ix`, over
 * one index's entries. Gets of one record or many share one paged read: its first page goes to the
 * queue as a statement, and the result step selects the later pages through the transaction's
 * host. Arguments are checked and bounds worked out before anything is queued, so a bad count or a
 * missing key throws straight to the caller.
 */
import { startCursor } from './cursor'
import { PAGE } from './host'
import { boundsOf } from './keys'
import type { RequestQueue } from './queue'
import { countRows, type Row, readRecordValue, type Source, selectRows } from './reads'
import { fromJson } from './values'

/** The reads that a store and an index have in common. */
export class NativeSqliteIndex {
  constructor(
    readonly transaction: RequestQueue,
    protected readonly source: Source,
  ) {}

  get name(): string {
    return this.source.ix ?? this.source.st
  }

  get(query: unknown) {
    return this.readFirst(query, false)
  }

  getKey(query: unknown) {
    return this.readFirst(query, true)
  }

  getAll(query?: unknown, count?: number) {
    return this.read(query, count, false, found => found)
  }

  getAllKeys(query?: unknown, count?: number) {
    return this.read(query, count, true, found => found)
  }

  count(query?: unknown) {
    const statements = [countRows(this.source, boundsOf(query))]
    return this.transaction.enqueue(this, 'read', () => ({ statements, result: ([row]) => Number(row?.n) }))
  }

  openCursor(query?: unknown, direction: IDBCursorDirection = 'next') {
    const walk = { bounds: boundsOf(query), direction, keysOnly: false }
    return startCursor(this.transaction, this, this.source, walk)
  }

  openKeyCursor(query?: unknown, direction: IDBCursorDirection = 'next') {
    const walk = { bounds: boundsOf(query), direction, keysOnly: true }
    return startCursor(this.transaction, this, this.source, walk)
  }

  private readFirst(query: unknown, keysOnly: boolean) {
    if (query == null) throw new DOMException('A database key is required', 'DataError')
    return this.read(query, 1, keysOnly, ([first]) => first)
  }

  private read(
    query: unknown,
    count: number | undefined,
    keysOnly: boolean,
    give: (all: unknown[]) => unknown,
  ) {
    // Zero throws as well; only leaving the count out means no limit.
    if (count !== undefined && (!Number.isInteger(count) || count < 1))
      throw new TypeError('Count must be positive')
    const { source, transaction } = this
    const bounds = boundsOf(query)
    const most = count ?? Number.POSITIVE_INFINITY
    const found: unknown[] = []
    // `found.length` is read at each call, so the last page asks just for the rows still missing.
    const page = (after?: Row) =>
      selectRows(source, { bounds, keysOnly, after, limit: Math.min(PAGE, most - found.length) })

    // Values are awaited one by one, which keeps `found` in the order of the rows.
    const take = async (rows: Row[]): Promise<unknown> => {
      for (const row of rows)
        found.push(
          keysOnly ? fromJson(row.primary_json) : await readRecordValue(transaction.host, source, row),
        )
      // A short page means the range has ended. The second test matters when the count is a
      // multiple of PAGE: it saves a further select with a limit of 0.
      if (rows.length < PAGE || found.length === most) return give(found)
      return take(await transaction.host.select<Row>(page(rows.at(-1))))
    }
    return transaction.enqueue(this, 'read', () => ({
      statements: [page()],
      result: rows => take(rows as Row[]), // the columns of `selectRows`
    }))
  }
}
