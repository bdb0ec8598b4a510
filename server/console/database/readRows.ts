/*
 * Builds and runs the select statements for a page of rows and for its total. A Statement gathers
 * parameter values while its methods write the SQL around them, so text and params belong together
 * and each query needs a fresh instance. Secrets are masked inside the database, before anything
 * is returned. Cells come back by position and get their names again from the order of
 * table.columns.
 */
import type { TableRow } from '../../../common/console/tables'
import type { Queries } from '../../database/database'
import { Refusal } from '../../http/refusal'
import { type Column, quoted, type Table } from './catalogue'
import { MASK, SECRET_NAME } from './secrets'

export interface View {
  skip: number
  limit: number
  order_dir?: 'asc' | 'desc'
  order_by?: string
  search?: string
  branch_id?: number
  /** Only the row with this key. */
  key?: string
}

/** The pieces of one statement. Whatever is no name from the catalogue becomes one of its parameters. */
class Statement {
  readonly params: unknown[] = []

  constructor(private readonly table: Table) {}

  given(value: unknown): string {
    // The new length of the list is also the number of the parameter, as PostgreSQL counts from 1:
    // the first value becomes $1.
    return `$${this.params.push(value)}`
  }

  masked(json: string): string {
    return `without_secrets(${json}, ${this.given(SECRET_NAME)}::text)`
  }

  /** As JSON, and without any secret: all that is shown, searched or sorted comes through here. */
  shown(column: Column): string {
    // A field holding JSON null becomes an SQL null, just like a field that is absent.
    const stored = column.isField
      ? `nullif(data->${this.given(column.name)}::text, 'null')`
      : quoted(column.name)
    // A secret that is null stays null, so one can still see whether any is set.
    if (column.isSecret) return `case when ${stored} is not null then '"${MASK}"'::jsonb end`
    if (!this.table.kind || column.name !== 'data') return this.masked(`to_jsonb(${stored})`)
    // Fields with a column of their own are taken out of data, or they would be shown twice.
    const fields = this.table.columns.filter(one => one.isField).map(one => one.name)
    return this.masked(`data - ${this.given(fields)}::text[]`)
  }

  where({ key, branch_id, search }: View): string {
    const conditions = ['true']
    if (key !== undefined) conditions.push(`${quoted(this.table.primary_key)} = ${this.given(key)}`)
    if (branch_id && this.table.has_branch_id) conditions.push(`branch_id = ${this.given(branch_id)}`)
    // Where no column can be searched, nothing is found; empty brackets would be a syntax error.
    if (search) conditions.push(`(${this.matches(search).join(' or ') || 'false'})`)
    return conditions.join(' and ')
  }

  orderBy({ order_by, order_dir }: View): string {
    const name = order_by || this.table.order_column
    const column = this.table.columns.find(one => one.name === name)
    if (name && !column) throw new Refusal(422, 'This table has no such column to sort by.')
    const direction = order_dir === 'asc' ? 'asc' : 'desc'
    // Without a last word on equal rows, pages would repeat some and skip others.
    const last = `${this.table.primary_key ? quoted(this.table.primary_key) : 'ctid'} ${direction}`
    // The order alone would tell how secrets compare, so a secret column leaves the sorting to the
    // key.
    if (!column || column.isSecret) return last
    return `${mayHoldFields(column) ? this.shown(column) : quoted(column.name)} ${direction}, ${last}`
  }

  private matches(search: string): string[] {
    const has = (sql: string, text = search) => `strpos(lower(${sql}), lower(${this.given(text)}::text)) > 0`
    // Fields need no condition of their own, because the one on data covers them.
    return this.table.columns
      .filter(column => !column.isSecret && !column.isField)
      .map(column => {
        const text = `${quoted(column.name)}::text`
        if (!mayHoldFields(column)) return has(text)
        // Masking is slow, so it is done only where the text occurs at all.
        if (!this.table.kind || column.name !== 'data')
          return `(${has(text)} and ${has(`${this.shown(column)} #>> '{}'`)})`
        const inValues = `exists (select from jsonb_each_text(${this.masked('data')}) where ${has('value')})`
        // In the text of data a quote is stored as \", so the quick test looks for the search as
        // JSON would write it. The test on the values then uses the search as typed.
        return `(${has(text, JSON.stringify(search).slice(1, -1))} and ${inValues})`
      })
  }
}

/**
 * Types that can hold text or JSON, and so a secret within. A bigint or a date is compared and
 * sorted as it is.
 */
const mayHoldFields = ({ isField, type }: Column) => isField || /json|text|char|ARRAY/.test(type)

export async function readRows(queries: Queries, table: Table, view: View): Promise<TableRow[]> {
  const sql = new Statement(table)
  // Offset and limit apply in the inner select, so cells are built for the rows of this page
  // alone.
  const rows = await queries.query<{ cells: unknown[] }>(
    `select to_jsonb(array[${table.columns.map(column => sql.shown(column)).join(', ')}]) as cells
       from (select * from ${quoted(table.table)} where ${sql.where(view)} order by ${sql.orderBy(view)}
             offset ${sql.given(view.skip)} limit ${sql.given(view.limit)}) page`,
    sql.params,
  )
  return rows.map(({ cells }) =>
    Object.fromEntries(table.columns.map(({ name }, index) => [name, cells[index]])),
  )
}

export async function countRows(queries: Queries, table: Table, view: View): Promise<number> {
  // The numbering starts anew, since this text has no parameters for cells, skip or limit.
  const sql = new Statement(table)
  const [row] = await queries.query<{ count: number }>(
    `select count(*) from ${quoted(table.table)} where ${sql.where(view)}`,
    sql.params,
  )
  return row?.count ?? 0
}
