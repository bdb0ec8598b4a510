import type { PayrollKinds } from '../../../common/records/fields/payroll'
import { isServerId } from '../../../common/records/ids'
import { singularEntityName } from '../../../common/records/tableNames'
import { getCurrentUserContext, matchesScope } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import { answer } from '../../storage/database/requests'
import { read as readStore } from '../../storage/reads/queries'
import { idValueForms } from '../../storage/reads/rows'
import type { Identified } from '../records/links'
import type { RecordOf } from '../records/listRecords'

// The branch's records of time and pay, without deleted ones and in no order. They grow daily, so each read has its index.

type Kind = keyof PayrollKinds
type Lookup = [index: string, key: IDBValidKey | IDBKeyRange]

async function read<K extends Kind>(kind: K, lookups: (table: string, branchId: number) => Lookup[]) {
  const { business_id, branch_id } = await getCurrentUserContext()
  // One transaction for all: most lookups find nothing, and a transaction each would cost more than the rows.
  const store = await readStore('tables')
  const lists = await Promise.all(
    [kind, singularEntityName(kind)]
      .flatMap(table => lookups(table, branch_id ?? 0))
      .map(([index, key]) => answer<RecordOf<Kind>[]>(store.index(index).getAll(key))),
  )
  const rows = [...new Map(lists.flat().map(row => [row.pk, row])).values()]
  // Only the tables of `kind` were asked.
  return rows.filter(row => !row.deleted_at && matchesScope(row, business_id, branch_id)) as RecordOf<K>[]
}

export function keysOfEmployee(table: string, employee: Identified): Lookup[] {
  const ids = [serverIdOf(employee), employee.local_id].filter(Boolean).flatMap(idValueForms)
  return ['table_employee_id', 'table_employee_local_id'].flatMap(index =>
    ids.map((id): Lookup => [index, [table, id]]),
  )
}

/** All that name him, by either of his ids. What names somebody else by the server's id is not his, whatever stands beside it. */
export async function listRowsOfEmployee<K extends Kind>(
  kind: K,
  employee: Identified,
): Promise<RecordOf<K>[]> {
  const id = serverIdOf(employee)
  const rows = await read(kind, table => keysOfEmployee(table, employee))
  return rows.filter(row => !id || !isServerId(row.employee_id) || Number(row.employee_id) === id)
}

/** Of everybody; both days count. */
export async function listTimecardsOfDays(start: string, end: string): Promise<RecordOf<'timecards'>[]> {
  if (start > end) return []
  return read('timecards', (table, branch) => [
    ['table_branch_work_date', IDBKeyRange.bound([table, branch, start], [table, branch, end])],
  ])
}

export function openTimecardKeys(table: string, branchId: number): Lookup {
  const open = [table, branchId, 'clocked_in']
  // A list sorts behind every text.
  return ['table_branch_status_work_date', IDBKeyRange.bound(open, [...open, []])]
}

/** Also one that was forgotten weeks ago. */
export function listOpenTimecards(): Promise<RecordOf<'timecards'>[]> {
  return read('timecards', (table, branch) => [openTimecardKeys(table, branch)])
}
