import { KINDS, kindNamed } from './kinds'

/** The tables whose rows belong to the whole business, whichever branch wrote them. */
export const BUSINESS_WIDE_TABLES: ReadonlySet<string> = new Set(
  Object.entries(KINDS).flatMap(([table, { everyBranch }]) => (everyBranch ? [table] : [])),
)

/** A change of one of these may give or take rights of the person who works here. */
export const PERMISSION_REFRESH_TABLES: ReadonlySet<string> = new Set([
  'business_users',
  'business_user',
  'user_permissions',
  'user_permission',
  'sync_v3_initial_done',
])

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

export function isSalesEntity(...names: unknown[]): boolean {
  return names.some(name => /^sales?$/i.test(String(name)))
}

/** Notes that a table changed. Held bills have two names and one screen. */
export function markTableTouched(touched: Set<string>, table: string, entity = ''): void {
  const name = (table || entity).toLowerCase()
  const isHeldBill = /^(pos_v3_)?held_bills$/.test(name) || entity.toLowerCase() === 'held_bill'
  if (name) touched.add(isHeldBill ? 'held_bills' : name)
}
