import { formatApiDateShort } from '../../../common/time/dateDisplay'
import {
  formatBusinessDateYmd,
  getApiDateTimeMs,
  normalizeStoredUpdatedAt,
  previousBusinessYmd,
} from '../../../common/time/time'
import type { TableRow } from '../../storage/database/schema'
import { type Entity, type SaleKind, type StockKind, saleKind, stockKind, timeIn } from './kinds'
import { MESSAGES } from './messages'

/** One line of the feed. */
export interface ActivityItem {
  /** Stays when the server's id arrives. Never the number of a sale, which two tills may both have given. */
  id: string
  entity: Entity
  kind: SaleKind | StockKind | null
  /** Only its colour. */
  type: 'sale' | 'create' | 'update' | 'delete'
  message: string
  /** 0 when the time cannot be read. */
  sort_ms: number
  data: TableRow
}

/** These stand at the time when they were made, all others at that of their last change. */
export const BY_CREATION: readonly Entity[] = [
  'sales',
  'expenses',
  'held_bills',
  'supplier_bills',
  'stock_movements',
  'exchange_tokens',
]

/** What follows its creation so closely still belongs to it. */
const CREATION_MS = 8_000

const changedAt = (row: TableRow) =>
  normalizeStoredUpdatedAt(row.updated_at || row._local_updated_at, row.created_at) || row.created_at

function isJustCreated(row: TableRow): boolean {
  const created = getApiDateTimeMs(row.created_at)
  if (row.deleted_at || !(created > 0)) return false
  return !row.updated_at || Math.abs(getApiDateTimeMs(changedAt(row)) - created) < CREATION_MS
}

/** Its sums also follow what is corrected long after its close. */
const lastMoved = ({ opened_at, closed_at, recalled_at }: TableRow) =>
  Math.max(...[opened_at, closed_at, recalled_at].map(at => getApiDateTimeMs(at)))

function timeOf(row: TableRow, entity: Entity): number {
  if (entity === 'cash_registers' && lastMoved(row) > 0) return lastMoved(row)
  const own =
    entity === 'timecards'
      ? (timeIn(row.clock_out) ?? timeIn(row.clock_in))
      : BY_CREATION.includes(entity) && row.created_at
  return Math.max(0, getApiDateTimeMs(own || changedAt(row)) || 0)
}

function kindOf(row: TableRow, entity: Entity): ActivityItem['kind'] {
  if (entity === 'sales') return saleKind(row)
  if (entity === 'stock_movements') return stockKind(row)
  return entity === 'exchange_tokens' ? 'exchange' : null
}

function toneOf(row: TableRow, entity: Entity, kind: ActivityItem['kind']): ActivityItem['type'] {
  if (kind === 'sale') return 'sale'
  if (kind === 'refund') return 'delete'
  if (entity === 'timecards') return timeIn(row.clock_out) ? 'delete' : 'create'
  if (!['products', 'customers', 'held_bills'].includes(entity)) return 'update'
  if (row.deleted_at) return 'delete'
  return isJustCreated(row) ? 'create' : 'update'
}

function isShown(row: TableRow, entity: Entity, includeProductUpdates: boolean): boolean {
  // Every sale changes its products: they would drown everything else.
  if (entity === 'products') return includeProductUpdates || isJustCreated(row)
  return !row.deleted_at || ['sales', 'held_bills', 'stock_movements'].includes(entity)
}

export function buildActivityItem(
  row: TableRow,
  entity: Entity,
  { includeProductUpdates = false } = {},
): ActivityItem | null {
  if (!isShown(row, entity, includeProductUpdates)) return null
  const kind = kindOf(row, entity)
  return {
    id: `${entity}:${row.local_id || row.server_id || row.id || row.pk}`,
    entity,
    kind,
    type: toneOf(row, entity, kind),
    message: MESSAGES[entity](row),
    sort_ms: timeOf(row, entity),
    data: row,
  }
}

interface ActivityDayGroup {
  key: string
  label: string
  items: ActivityItem[]
}

export function groupActivityByDay(items: readonly ActivityItem[]): ActivityDayGroup[] {
  const labels = new Map([
    [formatBusinessDateYmd(), 'Today'],
    [previousBusinessYmd(), 'Yesterday'],
    ['unknown', 'Unknown'],
  ])
  const groups = new Map<string, ActivityDayGroup>()
  for (const item of items) {
    const at = new Date(item.sort_ms)
    const key = item.sort_ms ? formatBusinessDateYmd(at) : 'unknown'
    const group = groups.get(key) ?? { key, label: labels.get(key) ?? formatApiDateShort(at), items: [] }
    group.items.push(item)
    groups.set(key, group)
  }
  return [...groups.values()]
}
