import { connectDatabase, type Database } from '../../database/database'
import { shortened } from '../shortened'
import { eveningNotices } from './eveningNotices'
import type { Span } from './strays'

export interface Given extends Pick<Database, 'connection'> {
  span: Span
  mostMs: number
}

async function look({ connection, span, mostMs }: Given): Promise<void> {
  const database = connectDatabase({ ...connection, max: 1 })
  // A question goes on in the database when the process that has asked it ends.
  await database.query(`set statement_timeout = ${mostMs}`)
  const notices = await eveningNotices(database, ...span)
  await database.close()
  process.send?.(notices.map(shortened))
}

process.once('message', look)
process.once('disconnect', () => process.exit())
