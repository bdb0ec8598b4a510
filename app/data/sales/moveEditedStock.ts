import { moveStock, soldPerProduct, soldProductId } from '../../../common/products/stock'
import { isServerId } from '../../../common/records/ids'
import type { StoredSaleLine } from '../../../common/sale/records'
import type { UserContext } from '../../auth/scope'
import { serverIdOf } from '../../storage/database/records'
import { makePk, type TableRow } from '../../storage/database/schema'
import type { WriteTransaction } from '../../storage/database/writeTogether'
import { queueChange } from '../../storage/outbox/queueChange'
import { findProductRow } from '../products/productLookups'
import { planMovement } from '../stock/planMovement'
import type { SaleRow } from './storedSales'

/** No refusal: it passes by itself, without anybody who has to decide. */
export const waitsForProducts = () => new Error('This bill waits until the server knows its products.')

/** By the product's id; below 0 where goods came back. */
type MovedStock = Record<string, number>

interface EditedBill {
  sale: SaleRow
  former: readonly StoredSaleLine[]
  current: readonly StoredSaleLine[]
  context: UserContext
}

/**
 * Takes off the stock what an edited bill sells more than before, and puts back what it sells less, in the transaction
 * that changes the bill: a repeated edit finds no difference any more. Gives what it took of each product, added to
 * what earlier edits took of which the server has not heard yet.
 */
export async function moveEditedStock(tx: WriteTransaction, bill: EditedBill): Promise<MovedStock> {
  const sold = new Map<string, { product: TableRow; id: string; isHere: boolean; difference: number }>()
  const count = async (lines: readonly StoredSaleLine[], sign: 1 | -1) => {
    for (const [id, quantity] of soldPerProduct(lines)) {
      const stored = await findProductRow(id, tx)
      if (!stored && !isServerId(id)) {
        // Another till has sold something that only it knows as yet.
        if (!serverIdOf(bill.sale)) throw waitsForProducts()
        continue
      }
      const product = stored ?? { pk: makePk('product', id), server_id: Number(id) }
      // A line may know its product by the local id still, another by the server's.
      const { difference } = sold.get(product.pk) ?? { difference: 0 }
      sold.set(product.pk, {
        product,
        id,
        isHere: stored !== null,
        difference: moveStock(difference, sign * quantity),
      })
    }
  }
  await count(bill.former, -1)
  await count(bill.current, 1)

  const moved: MovedStock = { ...Object(bill.sale._moved_stock) }
  for (const { product, id, isHere, difference } of sold.values()) {
    if (difference === 0) continue
    moved[id] = moveStock(moved[id] ?? 0, difference)
    const line = [...bill.former, ...bill.current].find(sold => soldProductId(sold) === id)
    const name = line?.product_name || product.product_name || 'Item'
    const plan = planMovement(
      product,
      {
        movement_type: difference < 0 ? 'in' : 'out',
        quantity: Math.abs(difference),
        cost: line?.cost_price || product.average_cost || 0,
        notes: `Edited - Bill #${bill.sale.sale_number} - ${name} (${difference < 0 ? 'removed from' : 'added to'} sale)`,
        skip_sticker: true,
        is_sold: true,
      },
      bill.context,
    )
    tx.put('stock_movements', plan.movement)
    queueChange(tx, plan.movement, plan.change, plan.movement.created_at)
    // The server may know a product that has not arrived here: it must learn of its goods all the same.
    if (isHere) tx.put('products', plan.product)
  }
  return moved
}
