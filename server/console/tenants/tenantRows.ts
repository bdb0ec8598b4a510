import pg from 'pg'
import type { RowCounts } from '../../../common/console/tenants'
import { KINDS, type Kind } from '../../../common/records/kinds'
import type { Queries } from '../../database/database'

/** A whole business with the accounts that end with it, or one of its branches. */
export interface Tenant {
  businessId: number
  branchId: number | null
  personIds: number[]
  /** Of a branch's records only those changed after this number, which an index finds at once. */
  afterChangeNo?: number
}

interface Table {
  name: string
  columns: string[]
  /** Its foreign keys, but for those that are only emptied when their row goes. */
  links: { table: string; own: string[]; theirs: string[] }[]
}

const columnNames = (table: string, numbers: string) =>
  `array(select attname::text from unnest(${numbers}) with ordinality as key (number, place)
           join pg_attribute on attrelid = ${table} and attnum = number order by place)`

/** From the catalogue, so that a table which is added tomorrow is cleared as well. */
const readTables = (queries: Queries) =>
  queries.query<Table>(
    `select relname::text as name,
            array(select attname::text from pg_attribute where attrelid = class.oid and attnum > 0) as columns,
            (select coalesce(json_agg(json_build_object(
                      'table', confrelid::regclass::text,
                      'own', ${columnNames('conrelid', 'conkey')},
                      'theirs', ${columnNames('confrelid', 'confkey')})), '[]')
               from pg_constraint
              where conrelid = class.oid and contype = 'f' and confdeltype <> 'n' and confrelid <> conrelid) as links
       from pg_class class
      where relkind = 'r' and relnamespace = current_schema()::regnamespace order by relname`,
  )

/** Customers, suppliers and staff are the whole business's, whichever branch entered them. */
const SHARED = Object.entries(KINDS).flatMap(([kind, rule]) => (rule.everyBranch ? [kind] : []))
/** They name a record by its id, without a foreign key. */
const NOTES_ON_RECORDS = ['field_edits', 'record_aliases', 'waiting_references']

/** SQL for the rows that name the tenant themselves: $1 is the business, $2 the branch, $3 the people, $4 the change. */
function ownConditions({ name, columns }: Table, isBranch: boolean): string[] {
  const has = (column: string) => columns.includes(column)
  if (!isBranch) {
    if (name === 'people') return ['id = any($3)']
    if (has('business_id')) return ['business_id = $1']
    if (has('branch_id')) return ['branch_id in (select id from branches where business_id = $1)']
    return has('person_id') ? ['person_id = any($3)'] : []
  }
  if (NOTES_ON_RECORDS.includes(name))
    return [
      `business_id = $1 and id in (select id from records where business_id = $1 and branch_id = $2
                                      and change_no > $4 and kind not in (${SHARED.map(pg.escapeLiteral)}))`,
    ]
  if (SHARED.includes(name) || !has('branch_id')) return []
  if (has('change_no')) {
    // Those that the devices of every branch hold are marked as deleted afterwards.
    const field = KINDS[name as Kind]?.everyBranchWith // the partitions have the names of their kinds
    const isOwn = field ? ` and data->>'${field}' is null` : ''
    return [`business_id = $1 and branch_id = $2 and change_no > $4${isOwn}`]
  }
  return [has('business_id') ? 'business_id = $1 and branch_id = $2' : 'branch_id = $2']
}

/** Every table that may hold rows of the tenant, with the condition that finds them. */
export async function findTenantTables(queries: Queries, isBranch: boolean): Promise<Map<string, string>> {
  const tables = await readTables(queries)
  const quoted = (names: string[]) => names.map(pg.escapeIdentifier).join(', ')
  const conditionOf = (name: string, passed: string[]): string => {
    const table = tables.find(one => one.name === name)
    if (!table || passed.includes(name)) return ''
    const linked = table.links.flatMap(link => {
      const theirs = conditionOf(link.table, [...passed, name])
      const rows = `select ${quoted(link.theirs)} from ${quoted([link.table])} where ${theirs}`
      return theirs ? `(${quoted(link.own)}) in (${rows})` : []
    })
    return [...ownConditions(table, isBranch), ...linked].map(condition => `(${condition})`).join(' or ')
  }
  return new Map(
    inOrderOfDeletion(tables)
      .map(({ name }) => [name, conditionOf(name, [])] as const)
      .filter(([, condition]) => condition),
  )
}

/** First the rows that refer to others, by a foreign key or in their condition: the others are still there then. */
function inOrderOfDeletion(tables: Table[]): Table[] {
  const ordered = new Set<Table>()
  const add = (table: Table) => {
    for (const other of tables)
      if (!ordered.has(other) && other.links.some(link => link.table === table.name)) add(other)
    ordered.add(table)
  }
  for (const table of tables) if (!(table.name in KINDS)) add(table)
  for (const table of tables) add(table)
  return [...ordered]
}

async function visitRows(
  queries: Queries,
  tenant: Tenant,
  visit: (rows: string) => string,
): Promise<RowCounts> {
  const counts: RowCounts = {}
  for (const [name, condition] of await findTenantTables(queries, tenant.branchId !== null)) {
    const [answer] = await queries.query<{ count: number }>(
      `with given as (select $1::bigint, $2::bigint, $3::bigint[], $4::bigint),
            visited as (${visit(`from ${pg.escapeIdentifier(name)} where ${condition}`)})
       select count(*) from visited`,
      [tenant.businessId, tenant.branchId, tenant.personIds, tenant.afterChangeNo ?? -1],
    )
    counts[name] = answer?.count ?? 0
  }
  return counts
}

export const countTenantRows = (queries: Queries, tenant: Tenant) =>
  visitRows(queries, tenant, rows => `select 1 ${rows}`)

export const deleteTenantRows = (queries: Queries, tenant: Tenant) =>
  visitRows(queries, tenant, rows => `delete ${rows} returning 1`)
