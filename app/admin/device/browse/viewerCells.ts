/*
 * Turns raw records into what the table shows: which columns and in which order, the rows newest
 * first, each value as text. The kind of a column, judged by its name alone, decides both its
 * place and whether its values are read as times. None of these functions changes the rows it is
 * given.
 */
import { formatApiDateTime } from '../../../../common/time/dateDisplay'

export type Row = Readonly<Record<string, unknown>>

const VIEWER_COLUMN_SAMPLE = 150
const LAST_ROWS_SAMPLED = 32
const LONGEST_JSON = 80

/**
 * The order here is the order on screen. Names that the rows lack are skipped.
 */
const VIEWER_PINNED_COLUMNS = [
  ...['branch_id', 'branchId', 'business_id', 'businessId', 'item_id', 'item', 'item_name', 'product_id'],
  ...[
    'sku',
    'barcode',
    'item_code',
    'name',
    'code',
    'created_at',
    'id',
    'server_id',
    'pk',
    'table',
    'entity',
  ],
  ...[
    'is_active',
    'status',
    'updated_at',
    'deleted_at',
    'local_updated_at',
    '_local_updated_at',
    'synced_at',
  ],
]

/**
 * The position is the rank in sorting, and the type is derived from the list, so a new kind has to
 * be added here.
 */
const KIND_ORDER = ['branch', 'business', 'item', 'id', 'other', 'time'] as const
export type ColumnKind = (typeof KIND_ORDER)[number]

/** The first that fits decides. */
const KIND_RULES: [ColumnKind, RegExp][] = [
  ['branch', /^branch_?id$|_branch_id$/],
  ['business', /^businessid$|business_id/],
  ['id', /^(id|server_id|pk)$/],
  ['item', /^(item|product_id|sku|barcode)$|^(?!.*_at$)item_/],
  ['other', /^(created|updated|deleted)_by$|_by_id$/],
  ['time', /_at$|_date$|timestamp|^(?=.*date).*(created|updated|deleted)/],
]

/**
 * The order of the rules matters: `updated_by` contains both `date` and `updated` and would pass
 * for a time if the rule for `other` did not catch it first.
 */
export const viewerColumnKind = (name: string): ColumnKind =>
  KIND_RULES.find(([, rule]) => rule.test(name.toLowerCase()))?.[0] ?? 'other'

const { compare } = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })

export function orderViewerColumns(rows: readonly Row[]): string[] {
  // Of 1,000 rows, the first 150 and the last 32 are looked at. Of 160 it is the first 150 and the
  // remaining 10, so none is read twice. A field that occurs only in between gets no column.
  const last = rows.slice(Math.max(VIEWER_COLUMN_SAMPLE, rows.length - LAST_ROWS_SAMPLED))
  const names = new Set([...rows.slice(0, VIEWER_COLUMN_SAMPLE), ...last].flatMap(Object.keys))
  const rank = (name: string) => KIND_ORDER.indexOf(viewerColumnKind(name))
  const others = [...names].filter(name => !VIEWER_PINNED_COLUMNS.includes(name))
  return [
    ...VIEWER_PINNED_COLUMNS.filter(name => names.has(name)),
    ...others.sort((a, b) => rank(a) - rank(b) || compare(a, b)),
  ]
}

/** Newest first. */
export function sortViewerRows<T extends Row>(rows: readonly T[]): T[] {
  return [...rows].sort((a, b) => {
    // The first field that both rows have and in which they differ decides. Ids 5 and 9 give 9 - 5
    // = 4, which puts 9 first.
    for (const field of ['id', 'server_id', 'local_id', 'entity_id', 'pk']) {
      const [first, second] = [a[field], b[field]]
      if (first == null || second == null || first === second) continue
      const areNumbers = typeof first === 'number' && typeof second === 'number'
      return areNumbers ? second - first : compare(String(second), String(first))
    }
    // Reached only when no key decides. If either row lacks both times, the two keep their order.
    const [first, second] = [a, b].map(row => row.updated_at || row.created_at)
    return first && second ? String(second).localeCompare(String(first)) : 0
  })
}

const textOf = (value: unknown) => (typeof value === 'object' ? JSON.stringify(value) : String(value))

/** Without its column a time is shown as it is stored. */
export function formatViewerValue(value: unknown, column = ''): string {
  if (value == null) return '—'
  if (typeof value === 'boolean') return value ? '✓' : '✗'
  const text = textOf(value)
  if (typeof value === 'object') return text.length > LONGEST_JSON ? `${text.slice(0, LONGEST_JSON)}…` : text
  if (viewerColumnKind(column) !== 'time') return text
  // An empty time reads as a dash, while empty text in other columns stays empty.
  if (!text) return '—'
  // A number goes in as a number, because 1700000000000 as text would not be a valid date. What
  // cannot be read as a date is shown unchanged.
  return Number.isNaN(new Date(typeof value === 'number' ? value : text).getTime())
    ? text
    : formatApiDateTime(value, { hour12: true })
}

/**
 * Searches the stored values of all fields, not the text on screen: `true` finds a row whose cell
 * shows ✓. A blank filter gives back the same array.
 */
export function filterViewerRows<T extends Row>(rows: readonly T[], filter: string): readonly T[] {
  const wanted = filter.trim().toLowerCase()
  const holdsIt = (value: unknown) => value != null && textOf(value).toLowerCase().includes(wanted)
  return wanted ? rows.filter(row => Object.values(row).some(holdsIt)) : rows
}

const UNITS = ['B', 'KB', 'MB', 'GB']

export function formatBytes(bytes: number | undefined): string {
  if (bytes === undefined) return '—'
  let [size, unit] = [bytes, 0]
  // Stops at the last unit, so 2,048 GB stays 2048 GB.
  for (; size >= 1024 && unit < UNITS.length - 1; unit++) size /= 1024
  return `${Number(size.toFixed(unit === 0 || size >= 100 ? 0 : 1))} ${UNITS[unit]}`
}
