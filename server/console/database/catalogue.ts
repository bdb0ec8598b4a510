import pg from 'pg'
import type { TableColumn, TableSchema } from '../../../common/console/tables'
import { KINDS, type Kind } from '../../../common/records/kinds'
import type { Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'
import { isSecret } from './secrets'

export interface Column extends TableColumn {
  isSecret: boolean
  /** A field in the `data` of a shop record. */
  isField: boolean
}

/** The only source of the names that go into the text of a statement. */
export interface Table extends TableSchema {
  columns: Column[]
  /** Set where the rows are shop records. */
  kind?: Kind
}

export const quoted = pg.escapeIdentifier

/** Changed by hand, they would break the order of all changes, or part a person from his copies. */
const KEPT_TABLES = ['change_counters', 'migrations', 'users']
const PERSON_COLUMNS = ['username', 'email', 'full_name', 'phone', 'is_active']
/** With another value there, a token would open somebody else's door. */
const OWNER_COLUMNS = ['business_id', 'person_id', 'client_id']

const isKind = (name: string): name is Kind => Object.hasOwn(KINDS, name)

/** Without `records`, whose rows are those of the tables of its kinds. */
export function listTables(queries: Queries): Promise<{ name: string }[]> {
  return queries.query(
    `select relname as name from pg_class
      where relnamespace = current_schema()::regnamespace and relkind = 'r' order by relname`,
  )
}

export async function readTable(queries: Queries, asked: string): Promise<Table> {
  const { name: table } = (await listTables(queries)).find(({ name }) => name === asked) ?? {}
  if (!table) throw new Refusal(404, 'There is no such table.')
  const stored = await queries.query<TableColumn & { is_key: boolean }>(
    `select column_name as name, data_type as type, is_nullable = 'YES' as nullable,
            is_identity = 'NO' and is_generated = 'NEVER' as writable,
            exists (select from pg_constraint where conrelid = quote_ident($1)::regclass and contype = 'p'
                       and conkey = array[ordinal_position::int2]) as is_key
       from information_schema.columns where table_schema = current_schema() and table_name = $1
      order by ordinal_position`,
    [table],
  )
  const kind = isKind(table) ? table : undefined
  const own = stored.map(({ is_key, ...column }): Column => {
    const isHidden = isSecret(table, column.name, column.type)
    const writable = column.writable && !isHidden && !is_key && mayWrite(table, column.name)
    return { ...column, writable, isSecret: isHidden, isField: false }
  })
  const names = own.map(column => column.name)
  // No id of a record is given twice, whatever else belongs to its key.
  const key = own.find(
    (column, index) => !column.isSecret && (kind ? column.name === 'id' : stored[index]?.is_key),
  )
  return {
    table,
    kind,
    columns: kind ? await withFields(queries, table, own) : own,
    primary_key: key && !KEPT_TABLES.includes(table) ? key.name : '',
    order_column: ['updated_at', 'created_at'].find(name => names.includes(name)) ?? key?.name ?? '',
    has_branch_id: names.includes('branch_id'),
  }
}

function mayWrite(table: string, column: string): boolean {
  if (isKind(table))
    return column === 'deleted_at' || (column === 'branch_id' && KINDS[table].everyBranch === true)
  return table === 'people' ? PERSON_COLUMNS.includes(column) : !OWNER_COLUMNS.includes(column)
}

const FIELD_TYPES: Record<string, string> = {
  number: 'numeric',
  boolean: 'boolean',
  object: 'jsonb',
  array: 'jsonb',
}

/**
 * The fields of the newest records stand as columns, and `data` shows the rest. An edit thus names single fields:
 * `data` as a whole would bring back the stock of the moment when the page was loaded.
 */
async function withFields(queries: Queries, table: string, own: Column[]): Promise<Column[]> {
  const found = await queries.query<{ name: string; type: string | null }>(
    `select key as name, mode() within group (order by nullif(jsonb_typeof(value), 'null')) as type
       from (select data from ${quoted(table)} order by id desc limit 500) newest, jsonb_each(data)
      where key <> all($1) group by key order by count(*) desc, key limit 150`,
    [own.map(column => column.name)],
  )
  const fields = found.map(({ name, type }): Column => {
    const isHidden = isSecret(table, name, '')
    // Fields with a leading underscore are the server's notes, by which devices tell the newer of two values.
    const writable = !isHidden && name !== 'created_by' && !name.startsWith('_')
    const shownType = FIELD_TYPES[type ?? ''] ?? 'character varying'
    return { name, type: shownType, nullable: true, writable, isSecret: isHidden, isField: true }
  })
  const isName = (field: Column) => Number(field.name.endsWith('name'))
  fields.sort((a, b) => isName(b) - isName(a) || a.name.localeCompare(b.name))
  // The fingerprint repeats fields as plain text, where no secret could be told.
  const rest = own.filter(({ name }) => !['id', 'kind', 'fingerprint'].includes(name))
  return [...own.filter(({ name }) => name === 'id'), ...fields, ...rest]
}
