import { moveStock, STOCK_BALANCE, soldPerProduct } from '../../../common/products/stock'
import type { ShopRecord } from '../../../common/records/kinds'
import { isFullRole } from '../../../common/staff/permissions'
import { mayAdjustStock } from '../../../common/staff/rights'
import { firstText } from '../../../common/text/cleanText'
import { getApiDateTimeMs } from '../../../common/time/time'
import { findMemberById } from '../../accounts/rights'
import type { Queries } from '../../database/database'
import { numberIn, type RecordRow, toRecord } from '../read'
import type { NewRow, RecordWriter } from '../write'
import { DAY_MS } from './closeFigures'
import type { Fields } from './effects'
import { findAlike } from './find'
import { linesOfSale } from './returns'

/** Lists know sales by these words. The server books what bills sell, so no movement of a device is one. */
const SAYS_SOLD = /^\s*sale\s*:|pos\s+sale/gi

/** Nobody can read these signs, and some stand behind the end of every list. Sinhala needs two that are joined by one. */
const UNLISTED = /[^\p{L}\p{M}\p{N}\p{P}\p{S}\p{Zs}\u200c\u200d]/gu

/** Whether goods went out otherwise than by a bill, which tells them itself. */
export const isTakenOut = ({ movement_type, notes }: Fields) =>
  movement_type === 'out' && String(notes ?? '').search(SAYS_SOLD) < 0

/**
 * What is stored of goods that went out, beside what their device says. Those that somebody takes who may not adjust
 * stock are listed as removed, also without a reason, unless an edited bill has sold them.
 */
export async function removalOf(
  records: RecordWriter,
  row: NewRow,
  productId: number,
  quantity: number,
): Promise<Fields> {
  const { business_id, notes, stock_remove_category, movement_id, sent_by, created_by, created_at } = row
  const senderId = Number(sent_by ?? created_by) || 0
  const category = firstText(stock_remove_category).replace(UNLISTED, '').trim()
  const isListed = /[^\s\u200c\u200d]/.test(category)
  const isLate = records.time.getTime() - getApiDateTimeMs(created_at) > 7 * DAY_MS
  const sender =
    senderId && (isLate || !isListed) ? await findMemberById(records, senderId, business_id) : null
  const mayNot = sender && !mayAdjustStock(sender)
  // Nobody looks at the lists of former weeks any more.
  const isHidden = isLate && sender && !isFullRole(sender.role)
  const isTaken =
    (mayNot || isHidden) && (isListed || !(await isSoldByEdit(records, row, productId, quantity)))
  return {
    ...(isTaken && isHidden && { created_at: records.time.toISOString() }),
    ...(typeof notes === 'string' && { notes: notes.replace(SAYS_SOLD, 'Not sold') }),
    // The list of removed goods leaves out what has none.
    stock_remove_category: isListed ? category : null,
    ...(isTaken && mayNot && !isListed && { stock_remove_category: STOCK_BALANCE }),
    // Devices forget after some months what a bill took.
    ...(String(movement_id).startsWith('SALE-') && { movement_id: null }),
  }
}

/** A delivery that a till books and sells without a network takes the movements of an edit along, ahead of it. */
const LATEST_CHANGES = 1000

/** What an edited bill has sold is not removed, though it was listed so before the edit came. */
export async function unlistSold(records: RecordWriter, sale: ShopRecord): Promise<void> {
  if (!sale.is_edited_sale) return
  const rows = await records.query<RecordRow>(
    `select * from stock_movements
      where business_id = $1 and data->>'stock_remove_category' = $2 and starts_with(data->>'notes', $3)
        and change_no > (select last_no from change_counters where business_id = $1) - ${LATEST_CHANGES}`,
    [sale.business_id, STOCK_BALANCE, `Edited - Bill #${sale.sale_number} - `],
  )
  const movements = rows.map(row => toRecord<'stock_movements'>(row))
  const sold = new Set<unknown>()
  for (const id of new Set(movements.map(({ product_id }) => product_id))) {
    const one = movements.find(({ product_id }) => product_id === id)
    // It is among those that were taken.
    if (one && (await isSoldByEdit(records, one, Number(id), 0))) sold.add(id)
  }
  await records.updateAll(
    'stock_movements',
    movements.flatMap(record =>
      sold.has(record.product_id) ? { record, changes: { stock_remove_category: null } } : [],
    ),
  )
}

/** What went out for a bill, at first and by its edits, is no more than it sells now. */
export async function isSoldByEdit(
  records: Queries,
  { business_id, branch_id = null, notes }: Pick<NewRow, 'business_id' | 'branch_id'> & Fields,
  productId: number,
  quantity: number,
): Promise<boolean> {
  const [before, sale_number] = /^Edited - Bill #(.+?) - /.exec(String(notes)) ?? []
  if (!before) return false
  const [bill] = await findAlike(
    records,
    'sales',
    { business_id, branch_id },
    { sale_number },
    `and data->'is_edited_sale' not in ('null', 'false', '0', '""') order by id limit 1`,
  )
  // All that went out for it is added up by the number as tills write it.
  if (!bill || String(bill.sale_number) !== sale_number) return false
  const moved = `case data->>'movement_type' when 'out' then 1 else -1 end * ${numberIn(`data->>'quantity'`)}`
  // A delivery that says so is none of it: no more comes back than had gone out.
  const [{ taken } = { taken: 0 }] = await records.query<{ taken: number }>(
    `select (sum(moved) - least(0, min(so_far)))::float8 as taken
       from (select ${moved} as moved, sum(${moved}) over (order by starts_with(data->>'notes', $3), id) as so_far
               from stock_movements
              where business_id = $1 and data->>'product_id' = $2
                and (starts_with(data->>'notes', $3)
                     or data->>'movement_type' = 'out' and starts_with(data->>'movement_id', $4))) of_bill`,
    [business_id, String(productId), before, `SALE-${bill.id}-`],
  )
  // A refund has movements of its own.
  const lines = (await linesOfSale(records, business_id, bill.id)).map(line => ({
    ...line,
    is_refund: false,
  }))
  const sold = soldPerProduct(lines).get(String(productId)) ?? 0
  return moveStock(taken ?? 0, quantity) <= sold
}
