import { moveStock, type SoldLine, soldPerProduct, soldProductId } from '../../../common/stock'
import type { UserContext } from '../../auth/scope'
import { queueChange } from '../../storage/outbox'
import type { TableRow } from '../../storage/schema'
import type { WriteTransaction } from '../../storage/writeTogether'
import { findProductRow } from '../products/productLookups'
import { planMovement } from '../stock/planMovement'

interface EditedBill {
  saleNumber: string
  former: readonly SoldLine[]
  current: readonly SoldLine[]
  context: UserContext
}

/**
 * Takes off the stock what an edited bill sells more than before, and puts back what it sells less, in the transaction
 * that changes the bill: a repeated edit finds no difference any more. Gives the changed products.
 */
export async function moveEditedStock(tx: WriteTransaction, bill: EditedBill): Promise<TableRow[]> {
  const [before, after] = [soldPerProduct(bill.former), soldPerProduct(bill.current)]
  const changed: TableRow[] = []
  for (const id of new Set([...before.keys(), ...after.keys()])) {
    const difference = moveStock(after.get(id) ?? 0, -(before.get(id) ?? 0))
    const product = difference === 0 ? null : await findProductRow(id, tx)
    if (!product) continue
    const line = [...bill.former, ...bill.current].find(sold => soldProductId(sold) === id)
    const name = line?.product_name || product.product_name || 'Item'
    const plan = planMovement(
      product,
      {
        movement_type: difference < 0 ? 'in' : 'out',
        quantity: Math.abs(difference),
        cost: line?.cost_price || product.average_cost || 0,
        notes: `Edited - Bill #${bill.saleNumber} - ${name} (${difference < 0 ? 'removed from' : 'added to'} sale)`,
        skip_sticker: true,
        is_sold: true,
      },
      bill.context,
    )
    tx.put('products', plan.product)
    tx.put('stock_movements', plan.movement)
    queueChange(tx, plan.change, plan.movement.created_at)
    changed.push(plan.product)
  }
  return changed
}
