import { kindNamed } from '../../../common/records/kinds'
import { ensureSaleItemsForSaleIds, SALES_PER_REQUEST } from '../../data/sales/missingSaleLines'
import { emitAppEvent, type ServerDataDetail } from '../../foundation/events'
import { applyServerRows, type ServerRow } from '../apply/applyServerRows'

/**
 * Stores a batch of the server's changes, and fetches the lines of bills that came without and have none here. On a device
 * that lacks the lines of bills made before `linesSince`, those of each such bill.
 */
export async function applyBatch(
  rows: readonly ServerRow[],
  isCurrent: () => boolean,
  linesSince?: string,
): Promise<void> {
  const apply = (changes: readonly ServerRow[]) => applyServerRows(changes, { road: 'server', isCurrent })
  await apply(rows)
  const saleIds = salesWithoutLines(rows, linesSince)
  try {
    for (let start = 0; start < saleIds.length; start += SALES_PER_REQUEST) {
      await ensureSaleItemsForSaleIds(saleIds.slice(start, start + SALES_PER_REQUEST), {
        force: linesSince !== undefined,
        async apply(lines) {
          const fetched = lines.map(line => ({ ...line, data: { ...line.data } }))
          await apply(fetched)
          announceBatch(fetched)
        },
      })
    }
  } catch (error) {
    console.warn('[SyncV3] The lines of some bills could not be fetched:', error)
  }
}

/** One announcement for each kind in it. */
export function announceBatch(rows: readonly ServerRow[], transport?: ServerDataDetail['transport']): void {
  for (const entity of new Set(rows.map(row => row.entity))) {
    const ids = rows.filter(row => row.entity === entity).map(row => row.entity_id)
    const data = { count: ids.length, first_ids: ids.slice(0, 20) }
    const entity_id = ids.length === 1 ? ids[0] : null
    emitAppEvent('serverDataArrived', { entity, action: 'batch_sync', entity_id, data, transport })
  }
}

/** Nearly every bill brings its lines along, and costs no reading then. */
function salesWithoutLines(rows: readonly ServerRow[], linesSince = ''): number[] {
  const living = (kind: string) =>
    rows.filter(row => kindNamed(row.entity) === kind && row.action !== 'delete' && !row.data?.deleted_at)
  const complete = new Set(living('sale_items').map(({ data }) => Number(data?.sale_id)))
  const hasLines = ({ entity_id, data }: ServerRow) =>
    complete.has(Number(entity_id)) && String(data?.created_at) >= linesSince
  return living('sales')
    .filter(sale => !hasLines(sale))
    .map(({ entity_id }) => Number(entity_id))
}
