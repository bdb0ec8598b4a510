import { singularEntityName } from '../../../common/records/tableNames'
import { firstText } from '../../../common/text/cleanText'
import { getApiDateTimeMs } from '../../../common/time/time'
import { getCurrentUserContext, matchesScope, type UserContext } from '../../auth/scope'
import { findProductByBarcodeOrItemCode, readProductsByIds } from '../../data/products/productLookups'
import { storeOfTable } from '../../storage/database/records'
import type { TableRow } from '../../storage/database/schema'
import { followStored } from '../../storage/live/followStored'
import { getByIndexRange } from '../../storage/reads/queries'
import { LAST_TEXT } from '../../storage/reads/rows'
import type { ActivityFilter } from './filters'
import { type ActivityItem, BY_CREATION, buildActivityItem } from './items'
import type { Entity } from './kinds'

export const ACTIVITY_PAGE_SIZE = 30

/** Most kinds have little to add to a page, so each is first asked for a few rows. */
const FIRST_ROWS = 8
/** The search for rare lines, such as refunds among sales, ends after so many rows of a kind for each line. */
const MOST_ROWS_PER_LINE = 7
const BETWEEN_READS_MS = 900

export interface ActivityPage {
  items: ActivityItem[]
  has_more: boolean
}

/** The newest rows of one index, as far as they have been read. */
interface Source {
  entity: Entity
  /** Its name in the store that most kinds share; null where it has a store of its own. */
  table: string | null
  asked: number
  items: ActivityItem[]
  /** No row that is still unread gives a newer line. Null when all are read. */
  unreadMs: number | null
}

function sourcesOf(entity: Entity): Source[] {
  const tables = storeOfTable(entity) === 'tables' ? [entity, singularEntityName(entity)] : [null]
  return tables.map(table => ({ entity, table, asked: 0, items: [], unreadMs: Number.POSITIVE_INFINITY }))
}

async function readFurther(source: Source, count: number, filter: ActivityFilter, shop: UserContext) {
  const { entity, table } = source
  const byCreation = table !== null && BY_CREATION.includes(entity)
  const branch = [table, Number(shop.branch_id)]
  const rows = await (table === null
    ? getByIndexRange(storeOfTable(entity), 'updated_at', null, count, 'prev')
    : getByIndexRange(
        'tables',
        byCreation ? 'table_branch_created' : 'table_branch_updated',
        IDBKeyRange.bound([...branch, ''], [...branch, LAST_TEXT]),
        count,
        'prev',
      ))
  const last = rows[count - 1]
  source.asked = count
  source.unreadMs = last ? getApiDateTimeMs(byCreation ? last.created_at : last.updated_at) : null
  source.items = rows
    .filter(row => matchesScope(row, shop.business_id, shop.branch_id))
    .flatMap(row => buildActivityItem(row, entity, filter) ?? [])
    .filter(item => !filter.kind || item.kind === filter.kind)
}

function newestFirst(sources: readonly Source[]): ActivityItem[] {
  const items = new Map<string, ActivityItem>()
  for (const item of sources.flatMap(source => source.items)) {
    if (!items.get(item.id)?.data.server_id) items.set(item.id, item)
  }
  return [...items.values()].sort((a, b) => b.sort_ms - a.sort_ms)
}

/**
 * The newest `limit` lines of the branch. A longer list is asked for by a higher limit and not from a time on, which
 * would lose the lines that share that time: an import stamps all its products alike.
 */
export async function loadActivityPage(filter: ActivityFilter, limit: number): Promise<ActivityPage> {
  const shop = await getCurrentUserContext()
  const sources = filter.entities.flatMap(sourcesOf)
  const most = limit * MOST_ROWS_PER_LINE
  const nextCount = ({ asked }: Source) =>
    asked ? Math.min(most, Math.max(limit + 1, asked * 3)) : FIRST_ROWS
  let items: ActivityItem[] = []
  for (let open = sources; open.length > 0; ) {
    await Promise.all(open.map(source => readFurther(source, nextCount(source), filter, shop)))
    items = newestFirst(sources)
    const endMs = items[limit]?.sort_ms ?? -1
    open = sources.filter(({ asked, unreadMs }) => asked < most && unreadMs !== null && unreadMs > endMs)
  }
  return { items: items.slice(0, limit), has_more: items.length > limit }
}

export const productOf = (movement: TableRow) =>
  firstText(movement.product_id, movement.server_product_id, movement.product_server_id)

/** A stock movement mostly knows its product by id alone. One that cannot be found leaves the line as it is. */
export async function fillStockProductNames(items: readonly ActivityItem[]): Promise<ActivityItem[]> {
  const isNameless = ({ entity, data }: ActivityItem) =>
    entity === 'stock_movements' && !data.product_name && !data.name
  const ids = [...new Set(items.filter(isNameless).map(({ data }) => productOf(data)))]
  const products = await readProductsByIds(ids).catch(() => [])
  return Promise.all(
    items.map(async item => {
      if (!isNameless(item)) return item
      const { data } = item
      const product =
        products[ids.indexOf(productOf(data))] ??
        (await findProductByBarcodeOrItemCode(firstText(data.item_code, data.barcode)))[0]
      return buildActivityItem({ ...data, product_name: product?.product_name }, item.entity) ?? item
    }),
  )
}

/** The first change is read at once; however many follow it, they cost about one read a second. */
export function followActivity(read: () => Promise<void>, filter: ActivityFilter): () => void {
  return followStored(filter.entities, read, BETWEEN_READS_MS)
}
