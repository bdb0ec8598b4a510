import { moveStock, STOCK_BALANCE, soldPerProduct } from '../../../common/products/stock'
import { isServerId } from '../../../common/records/ids'
import type { ShopRecord } from '../../../common/records/kinds'
import { returnedQuantities, soldQuantityOf } from '../../../common/sale/returnValue'
import { readNumber } from '../../../common/text/numbers'
import { findByLocalIds } from '../localIds'
import { findRecords } from '../read'
import type { RecordWriter } from '../write'
import type { Fields } from './effects'
import { linesOfSale, returnsUpTo } from './returns'
import { moveStocks } from './stock'

interface Edit {
  former: readonly Fields[]
  current: readonly Fields[]
  /** What the till's own movements take off the stock, by the product's server id or local id. */
  moved: object
}

/**
 * A till moves the stock by how its edit differs from the bill that it knew. Where another till has edited the bill
 * meanwhile, that is not how it differs from the bill that stood here: the rest is moved now.
 */
export async function settleEditedStock(records: RecordWriter, sale: ShopRecord, edit: Edit): Promise<void> {
  const { business_id } = sale
  const [owed, moved] = [new Map<number, number>(), new Map<number, number>()]
  const add = (id: unknown, quantity: number, sums = owed) => {
    if (isServerId(id)) sums.set(Number(id), moveStock(sums.get(Number(id)) ?? 0, quantity))
  }
  for (const [id, quantity] of soldPerProduct(edit.current)) add(id, quantity)
  // A refund has movements of its own, so a line marked as refunded still counts as sold.
  const former = edit.former.map(line => ({ ...line, is_refund: false }))
  for (const [id, quantity] of soldPerProduct(former)) add(id, -quantity)
  const localIds = Object.keys(edit.moved).filter(id => !isServerId(id))
  const byLocalId = await findByLocalIds(records, 'products', business_id, localIds)
  for (const [id, quantity] of Object.entries(edit.moved))
    add(byLocalId.get(id)?.id ?? id, readNumber(quantity) ?? 0, moved)
  for (const [id, quantity] of moved) add(id, -quantity)

  const reason = sale.deleted_at ? 'bill was deleted' : 'edited at two tills'
  await takeOff(records, sale, owed, ({ id, product_name }) => ({
    notes: `Edited - Bill #${sale.sale_number} - ${product_name} (${reason})`,
    // What is said to have come back and did not is on no bill.
    ...((moved.get(id) ?? 0) < 0 && (owed.get(id) ?? 0) > 0 && { stock_remove_category: STOCK_BALANCE }),
  }))
}

/** What a deleted bill had sold goes back on the shelf, but for what had come back before. */
export async function returnSoldGoods(records: RecordWriter, sale: ShopRecord): Promise<void> {
  const lines = await linesOfSale(records, sale.business_id, sale.id)
  const returned = returnedQuantities(
    lines,
    await returnsUpTo(records, { ...sale, id: Number.MAX_SAFE_INTEGER }, sale.id),
  )
  const left = lines.map((line, place) => ({
    ...line,
    quantity: moveStock(soldQuantityOf(line), -(returned[place] ?? 0)),
  }))
  const owed = [...soldPerProduct(left)].flatMap(([id, quantity]): [number, number][] =>
    isServerId(id) ? [[Number(id), -quantity]] : [],
  )
  await takeOff(records, sale, new Map(owed), ({ product_name }) => ({
    notes: `Deleted - Bill #${sale.sale_number} - ${product_name}`,
  }))
}

/** Below 0 where goods come back. */
async function takeOff(
  records: RecordWriter,
  { business_id, branch_id }: ShopRecord,
  owed: ReadonlyMap<number, number>,
  reasonOf: (product: ShopRecord) => Fields,
): Promise<void> {
  const ids = [...owed.keys()].filter(id => owed.get(id) !== 0)
  if (ids.length === 0) return
  const products = await findRecords(records, 'products', business_id, ids)
  const movements = products
    .filter(product => (product.branch_id ?? branch_id) === branch_id)
    .map(product => {
      const quantity = owed.get(product.id) ?? 0
      return {
        ...reasonOf(product),
        kind: 'stock_movements' as const,
        business_id,
        branch_id,
        product_id: product.id,
        movement_type: quantity > 0 ? 'out' : 'in',
        quantity: Math.abs(quantity),
      }
    })
  if (movements.length > 0) await moveStocks(records, movements)
}
