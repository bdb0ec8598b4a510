import type { SqlJsStatic } from 'sql.js'
import type {
  SqlAnswer,
  SqlCall,
  SqlRequest,
  SqlRow,
  SqlStatement,
} from '../../app/foundation/shells/contract'

const QUOTA = 2 ** 30

/** The desktop shell's SQL call, answered by a real SQLite in memory. It outlives the pages that it serves. */
export function openShellSqlite({ Database }: SqlJsStatic): SqlCall {
  const database = new Database()

  function run({ sql, params }: SqlStatement): { rows: SqlRow[] } {
    const prepared = database.prepare(sql)
    try {
      prepared.bind(params)
      const rows: SqlRow[] = []
      while (prepared.step()) rows.push(prepared.getAsObject() as SqlRow) // no column holds bytes
      return { rows }
    } finally {
      prepared.free()
    }
  }

  function answer(request: SqlRequest): SqlAnswer {
    if (request.action === 'batch') return { results: request.statements.map(run) }
    if (request.action === 'info') {
      const sql = 'SELECT page_count * page_size AS usage FROM pragma_page_count, pragma_page_size'
      return { info: { usage: Number(run({ sql, params: [] }).rows[0]?.usage), quota: QUOTA } }
    }
    database.run(request.action)
    return {}
  }

  return async request => answer(request)
}
