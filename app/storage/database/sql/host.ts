import { errorMessage } from '../../../foundation/errors/errorMessage'
import type { SqlCall, SqlRow, SqlStatement } from '../../../foundation/shells/contract'

const KIB = 1_024
const STATEMENTS_PER_CALL = 512
const BYTES_PER_CALL = 512 * KIB
const BYTES_PER_STATEMENT = 1_024 * KIB
const PARAMS_PER_INSERT = 896
const BYTES_PER_INSERT = 448 * KIB

/** How many rows or requests cross to the shell together. */
export const PAGE = 128

export type Params = SqlStatement['params']
export type SqlHost = ReturnType<typeof createBatchingHost>

export const statement = (sql: string, ...params: Params): SqlStatement => ({ sql, params })
export const places = (count: number) => `(${Array(count).fill('?').join(',')})`

export const pagesOf = <T>(items: readonly T[]): T[][] =>
  Array.from({ length: Math.ceil(items.length / PAGE) }, (_, at) => items.slice(at * PAGE, (at + 1) * PAGE))

const sizeOf = (params: Params) =>
  params.reduce<number>((sum, param) => sum + (typeof param === 'string' ? 2 * param.length + 8 : 32), 0)

/** In order, in as few groups as hold them. What is larger than a group goes alone. */
function pack<T>(
  items: readonly T[],
  mostItems: number,
  mostBytes: number,
  size: (item: T) => number,
): T[][] {
  const groups: T[][] = []
  let filled = 0
  for (const item of items) {
    const bytes = size(item)
    const last = groups.at(-1)
    if (last && last.length < mostItems && filled + bytes <= mostBytes) {
      last.push(item)
      filled += bytes
    } else {
      groups.push([item])
      filled = bytes
    }
  }
  return groups
}

export function packMultiRowInserts(head: string, rows: readonly Params[]): SqlStatement[] {
  const columns = rows[0]?.length ?? 1
  const group = places(columns)
  const size = (row: Params) => 2 * group.length + sizeOf(row)
  return pack(rows, Math.floor(PARAMS_PER_INSERT / columns), BYTES_PER_INSERT, size).map(some =>
    statement(`${head} VALUES ${some.map(() => group).join(',')}`, ...some.flat()),
  )
}

function sizeOfStatement({ sql, params }: SqlStatement): number {
  const bytes = 2 * sql.length + 96 + sizeOf(params)
  if (bytes <= BYTES_PER_STATEMENT) return bytes
  throw new DOMException('A native statement exceeds the bounded bridge limit', 'DataError')
}

/** Callers tell a doubled key and a full disk by the names that a browser gives them. */
function asBrowserError(error: unknown): unknown {
  const message = errorMessage(error)
  if (message.includes('UNIQUE constraint failed')) return new DOMException(message, 'ConstraintError')
  return message.includes('disk is full') ? new DOMException(message, 'QuotaExceededError') : error
}

/** The shell's one SQL connection. Every call crosses to another process, so statements travel together. */
export function createBatchingHost(call: SqlCall) {
  /** The rows of each statement. */
  async function run(statements: readonly SqlStatement[]): Promise<SqlRow[][]> {
    const rows: SqlRow[][] = []
    for (const some of pack(statements, STATEMENTS_PER_CALL, BYTES_PER_CALL, sizeOfStatement)) {
      const { results = [] } = await call({ action: 'batch', statements: some })
      rows.push(...some.map((_, at) => results[at]?.rows ?? []))
    }
    return rows
  }

  /** The caller names the columns that he has selected. */
  const select = async <Row extends SqlRow>(query: SqlStatement) => ((await run([query]))[0] ?? []) as Row[]

  const rollBack = () => call({ action: 'rollback' }).catch(() => {})

  async function inTransaction<T>(write: boolean, work: () => Promise<T>): Promise<T> {
    const begin = () => call({ action: 'begin', write })
    try {
      // A page that was reloaded in the middle of its work has left its transaction open.
      await begin().catch(() => rollBack().then(begin))
      const result = await work()
      await call({ action: 'commit' })
      return result
    } catch (error) {
      await rollBack()
      throw asBrowserError(error)
    }
  }

  return { run, select, inTransaction }
}
