import type { TableColumn } from '../../../../common/console/tables'
import { formatApiDateLong, formatApiDateTime } from '../../../../common/time/dateDisplay'

export const PRIORITY_COLUMNS = ['updated_at', 'business_id', 'branch_id', 'server_id']

/** Those of the stored names that still exist, then the priority columns, then the others as the table has them. */
export function orderColumns(columns: TableColumn[], stored: unknown[] = []): TableColumn[] {
  const named = [...stored, ...PRIORITY_COLUMNS].flatMap(
    name => columns.find(column => column.name === name) ?? [],
  )
  return [...new Set([...named, ...columns])]
}

export const isTime = (type: string) => type.startsWith('timestamp') || type === 'date'

/** In the time zone of the business; '' for what is no time. A timestamp without a zone is read as UTC. */
export function formatDbTimeValue(type: string, value: unknown): string {
  const text =
    isTime(type) && (typeof value === 'string' || typeof value === 'number') ? String(value).trim() : ''
  if (!text) return ''
  if (type === 'date' && /^\d{4}-\d\d-\d\d/.test(text))
    return formatApiDateLong(text.slice(0, 10)) || text.slice(0, 10)
  const zoned = /(z|[+-]\d\d:\d\d)$/i.test(text) ? text : `${text.replace(/^(\d{4}-\d\d-\d\d) /, '$1T')}Z`
  const shown = formatApiDateTime(zoned, { hour12: true, second: '2-digit' })
  return shown === 'N/A' ? '' : shown
}

export function textOf(value: unknown): string {
  if (value === null || value === undefined) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}
