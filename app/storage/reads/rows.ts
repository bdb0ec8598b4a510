import { openOfflineTransaction } from '../database/connection'
import { answer } from '../database/requests'
import type { TableRow } from '../database/schema'
import { getAllByIndex, getAllByIndexBatch, getByIndexRange } from './queries'

type Id = number | string
type Branch = Id | null | undefined

/** Above every text, so that [kind, branch, ''] to [kind, branch, LAST_TEXT] holds all dated records. */
export const LAST_TEXT = '\uffff'

/** Records without branch belong to the whole business and pass. */
export function isOfBranch(row: TableRow, branchId: Branch): boolean {
  return branchId == null || row.branch_id == null || Number(row.branch_id) === Number(branchId)
}

function uniqueByPk<T>(rows: readonly T[]): T[] {
  // Every row of the store has its key; the caller's type need not say so.
  return [...new Map(rows.map(row => [(row as TableRow).pk, row])).values()]
}

/** Every record of one kind; with a branch, only those that are stored for it. */
export async function getAllFromTablesByTable<T = TableRow>(
  table: string,
  branchId: Branch = null,
): Promise<T[]> {
  if (!table) return []
  if (branchId != null) {
    try {
      return await getTablesByTableAndBranch<T>(table, branchId)
    } catch (error) {
      console.warn(`[offlineDB] Reading ${table} by branch failed, reading every branch:`, error)
    }
  }
  return getAllByIndex('tables', 'table', table)
}

/** For kinds that are stored under several table names. */
export async function getAllFromTablesByTableMulti<T = TableRow>(
  tables: readonly string[] | null | undefined,
  branchId: Branch = null,
): Promise<T[]> {
  const lists = await Promise.all((tables ?? []).map(table => getAllFromTablesByTable<T>(table, branchId)))
  return uniqueByPk(lists.flat())
}

export function getAllFromTablesByEntity<T = TableRow>(entity: string): Promise<T[]> {
  return getAllByIndex('tables', 'entity', entity)
}

export async function getTablesByTableAndBranch<T = TableRow>(table: string, branchId: Branch): Promise<T[]> {
  return branchId == null
    ? getAllByIndex('tables', 'table', table)
    : getAllByIndex('tables', 'table_branch', [table, Number(branchId)])
}

/** Several kinds by either name, as they stood at one moment. */
export async function getTablesRowsByTableOrEntity<T = TableRow>(
  tables: readonly string[],
  entities: readonly string[],
): Promise<T[]> {
  const wanted = [
    ...tables.filter(Boolean).map(name => ['table', name] as const),
    ...entities.filter(Boolean).map(name => ['entity', name] as const),
  ]
  if (!wanted.length) return []
  const store = (await openOfflineTransaction('tables', 'readonly')).objectStore('tables')
  const lists = await Promise.all(
    wanted.map(([index, name]) =>
      answer<T[]>(store.index(index).getAll(name), 'Local data read failed. Please retry.'),
    ),
  )
  return uniqueByPk(lists.flat())
}

/** The forms under which a bill or token number may be stored: "#00123", "00123" and 123. */
export function lookupValueForms(value: unknown): Id[] {
  const text = String(value ?? '').trim()
  const bare = text.replace(/^#+/, '')
  const forms = [value, text, bare, /^-?\d+$/.test(bare) ? Number(bare) : null]
  return usableForms(forms)
}

/** The forms under which an id may be stored: 42 and "42". */
export function idValueForms(id: unknown): Id[] {
  const text = String(id ?? '')
  const number = text.trim() ? Number(text) : Number.NaN
  return usableForms([id, Number.isFinite(number) ? number : null, text])
}

function usableForms(forms: readonly unknown[]): Id[] {
  const isUsable = (form: unknown): form is Id =>
    typeof form === 'number' || (typeof form === 'string' && form !== '')
  return [...new Set(forms.filter(isUsable))]
}

/** The records of one or several kinds through an index [table, field], for every form of the value. */
export async function getTableRowsByCompoundIndex<T = TableRow>(
  tables: string | readonly string[],
  index: string,
  value: unknown,
): Promise<T[]> {
  const kinds = [tables].flat().filter(Boolean)
  const keys = kinds.flatMap(table => lookupValueForms(value).map(form => [table, form]))
  return uniqueByPk((await getAllByIndexBatch<T>('tables', index, keys)).flat())
}

/** The newest records of a kind in a branch, newest first. */
export async function getRecentTablesByBranch<T = TableRow>(
  table: string,
  branchId: Branch,
  limit = 50,
): Promise<T[]> {
  if (!table || branchId == null) return []
  const branch = Number(branchId)
  const range = IDBKeyRange.bound([table, branch, ''], [table, branch, LAST_TEXT])
  return getByIndexRange('tables', 'table_branch_created', range, limit, 'prev')
}
