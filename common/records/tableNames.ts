import { KINDS, kindNamed } from './kinds'

/** The tables whose rows belong to the whole business, whichever branch wrote them. */
const BUSINESS_WIDE_TABLES: ReadonlySet<string> = new Set(
  Object.entries(KINDS).flatMap(([table, { everyBranch }]) => (everyBranch ? [table] : [])),
)

/** Changes name their kind in the singular or as the table; rows are stored under the table's name. */
export function resolveChangeTable(change: { entity?: unknown }): { entity: string; tableName: string } {
  const entity = String(change.entity ?? '').toLowerCase()
  return { entity, tableName: kindNamed(entity) ?? (entity.endsWith('s') ? entity : `${entity}s`) }
}

export function singularEntityName(table: string): string {
  const name = table.toLowerCase()
  if (name.endsWith('ies')) return name.replace(/ies$/, 'y')
  return name.replace(/(?<=ss|ch)es$|s$/, '')
}

/** In the singular too: "category" as well as "categories". */
export function isBusinessWideTable(name: string): boolean {
  const table = name.trim().toLowerCase()
  const plurals = [table, `${table}s`, `${table}es`, table.replace(/y$/, 'ies')]
  return plurals.some(plural => BUSINESS_WIDE_TABLES.has(plural))
}

/** Whatever branch the row names. */
export function goesToEveryBranch(name: string, row: object): boolean {
  const kind = kindNamed(name)
  const field = kind && KINDS[kind].everyBranchWith
  return isBusinessWideTable(name) || (field !== undefined && Boolean(Reflect.get(row, field)))
}
