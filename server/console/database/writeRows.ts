/*
 * Changes or deletes a single row for someone at the console and logs what was done. Both ways
 * begin with requireRow, so a missing or ambiguous key is refused before anything is written. From
 * there the table decides the path: one with a kind goes through the record writer of its
 * business, an update of people goes through changePerson, and the rest get a plain statement in a
 * transaction that also holds the log entry. An update ends by reading the row again, so the
 * caller sees what is stored now.
 */
import type { FastifyRequest } from 'fastify'
import type { CellInput, TableRow } from '../../../common/console/tables'
import { requireSession } from '../../accounts/gate'
import { changePerson } from '../../accounts/people'
import type { Database, Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'
import { logAction } from '../../logs/writeLog'
import { writeRecords } from '../../records/write'
import { type Column, quoted, type Table } from './catalogue'
import { changeRecord, keptByServer } from './changeRecord'
import { readRows } from './readRows'
import { holdsSecret } from './secrets'

/** One row, and who asks for its change. */
export interface Target {
  request: FastifyRequest
  table: Table
  key: string
}

export async function updateRow(
  database: Database,
  target: Target,
  sent: Record<string, CellInput>,
): Promise<TableRow> {
  const { request, table, key } = target
  const before = await requireRow(database, target)
  const edits = Object.entries(sent).map(([name, input]) => {
    const column = table.columns.find(one => one.name === name)
    if (!column) throw new Refusal(422, 'This table has no such column.')
    // A column that is not writable gets null unread, as it is refused below and its input should
    // not raise a type error first.
    const value = column.writable ? convert(column, input) : null
    // The current value counts as well as the new one: where the row shows a mask, writing back
    // what was seen would replace the real content with the mask.
    if (column.isSecret || holdsSecret(before[name]) || holdsSecret(value))
      throw new Refusal(422, `"${name}" holds a secret and cannot be changed here.`)
    if (!column.writable) throw keptByServer(name)
    return { column, value }
  })
  // Without edits nothing is logged, and the update below is spared an empty set list, which is no
  // valid SQL.
  if (edits.length === 0) return before
  const values = Object.fromEntries(edits.map(({ column, value }) => [column.name, value]))
  const former = Object.fromEntries(edits.map(({ column }) => [column.name, before[column.name]]))
  const log = (queries: Queries) =>
    logAction(queries, request, `Edited ${nameOf(target)}`, { from: former, to: values })

  const { kind } = table
  if (kind) {
    const record = recordOf(before)
    await writeRecords(database, record.business_id, async records => {
      await changeRecord(records, kind, record, values, requireSession(request).person.id)
      await log(records)
    })
  } else if (table.table === 'people') {
    // Naming the field is enough to be refused on one's own row, even with the value it has
    // already.
    if (before.id === requireSession(request).person.id && ('email' in values || 'is_active' in values))
      throw new Refusal(422, 'This would lock you out of the console.')
    await changePerson(database, Number(before.id), values)
    await log(database)
  } else {
    // $1 is the row's key, so the first edit takes $2: two edits use $2 and $3, in the order of
    // params.
    const assignments = edits.map(({ column }, index) => `${quoted(column.name)} = $${index + 2}`)
    // null stays null, so that the column becomes SQL null and not the JSON value null.
    const params = edits.map(({ column, value }) =>
      column.type.startsWith('json') && value !== null ? JSON.stringify(value) : value,
    )
    await database.transaction(async tx => {
      await tx.query(`update ${quoted(table.table)} set ${assignments.join(', ')} where ${isRow(table)}`, [
        key,
        ...params,
      ])
      await log(tx)
    })
  }
  return requireRow(database, target)
}

/** A shop record is only marked: without its row, a till that was away would keep it, or send it anew. */
export async function deleteRow(database: Database, target: Target): Promise<void> {
  const { request, table, key } = target
  const row = await requireRow(database, target)
  const log = (queries: Queries) => logAction(queries, request, `Deleted ${nameOf(target)}`, { row })
  const { kind } = table
  if (!kind)
    return database.transaction(async tx => {
      await tx.query(`delete from ${quoted(table.table)} where ${isRow(table)}`, [key])
      await log(tx)
    })
  if (row.deleted_at)
    throw new Refusal(409, 'This record is deleted already. Its row stays, so that every device hears of it.')
  const record = recordOf(row)
  await writeRecords(database, record.business_id, async records => {
    await changeRecord(
      records,
      kind,
      record,
      { deleted_at: records.time.toISOString() },
      requireSession(request).person.id,
    )
    await log(records)
  })
}

const isRow = (table: Table) => `${quoted(table.primary_key)} = $1`
const nameOf = ({ table, key }: Target) => `${table.table}.${table.primary_key} = ${key}`
const recordOf = (row: TableRow) => ({ business_id: Number(row.business_id), id: Number(row.id) })

/**
 * Two rows are asked for, because a second one is enough to tell that the key is not unique.
 */
async function requireRow(queries: Queries, { table, key }: Target): Promise<TableRow> {
  if (!table.primary_key) throw new Refusal(422, 'The rows of this table cannot be changed here.')
  const [row, another] = await readRows(queries, table, { key, skip: 0, limit: 2 })
  if (!row) throw new Refusal(404, 'This row is not there any more.')
  if (another) throw new Refusal(409, 'Several rows have this key.')
  return row
}

/** PostgreSQL would take any text into a field of `data`, and tills would then count with it. */
function convert({ name, type }: Column, input: CellInput): unknown {
  const refuse = (what: string): never => {
    throw new Refusal(422, `"${name}" must be ${what}.`)
  }
  if (input === null) return null
  const text = String(input)
  if (type === 'boolean') return ['true', 'false'].includes(text) ? text === 'true' : refuse('true or false')
  // Blank text is refused first, as Number('') would make it 0. 'abc' gives NaN, which fails the
  // comparison, and beyond 9007199254740991 whole numbers lose digits.
  if (/^(numeric|bigint)$/.test(type))
    return text.trim() && Math.abs(Number(text)) <= Number.MAX_SAFE_INTEGER
      ? Number(text)
      : refuse('a number')
  // The text is only tested here and goes to the database as it was typed.
  if (type.startsWith('timestamp') && Number.isNaN(Date.parse(text))) return refuse('a time')
  if (!/^(json|ARRAY)/.test(type)) return text
  try {
    return JSON.parse(text)
  } catch {
    return refuse('JSON')
  }
}
