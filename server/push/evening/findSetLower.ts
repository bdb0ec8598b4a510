import { formatQuantity } from '../../../common/money'
import { isGivenBack, moveStock } from '../../../common/products/stock'
import type { ShopRecord } from '../../../common/records/kinds'
import { isFullRole } from '../../../common/staff/permissions'
import { readNumber } from '../../../common/text/numbers'
import { findMemberById } from '../../accounts/rights'
import type { Queries } from '../../database/database'
import { isSoldByEdit } from '../../records/effects/removals'
import { findRecords, type RecordRow, toRecord } from '../../records/read'
import { ARE_OWNERS, goodsCents, type Span, type Stray, type Strays, takenOffBy } from './strays'

/**
 * What staff have made less in stock without a reason, as after a count: no list of removed goods has it. What the same
 * person has added of it that day was mistyped, or is one delivery with it.
 */
export async function findSetLower(queries: Queries, span: Span): Promise<Strays> {
  const rows = await queries.query<RecordRow>(
    `select * from stock_movements
      where business_id = $1 and change_no > $2 and created_no > $2 and created_no <= $3 and deleted_at is null
        and coalesce(data->>'movement_id', '') not like 'SALE-%'
        and coalesce(data->>'stock_remove_category', '') = ''
        and not array[coalesce(data->>'sent_by', data->>'created_by', '')] ${ARE_OWNERS}
      order by id`,
    span,
  )
  const less = new Map<string, number>()
  for (const row of rows) {
    const movement = toRecord<'stock_movements'>(row)
    const { product_id, movement_type, notes, sent_by, created_by } = movement
    if (
      isGivenBack({ notes }) &&
      (movement_type === 'in' || (await isSoldByEdit(queries, movement, Number(product_id), 0)))
    )
      continue
    const key = `${product_id} ${sent_by ?? created_by ?? 0}`
    const quantity = readNumber(movement.quantity) ?? 0
    less.set(key, moveStock(less.get(key) ?? 0, movement_type === 'out' ? quantity : -quantity))
  }
  const found = [...less].filter(([, quantity]) => quantity > 0)
  const ids = found.map(([key]) => Number.parseInt(key, 10))
  const products = new Map((await findRecords(queries, 'products', span[0], ids)).map(one => [one.id, one]))
  const taken: Stray[] = []
  for (const [key, quantity] of found) {
    const [productId, sent_by] = key.split(' ').map(Number)
    const product = products.get(productId ?? 0)
    if (!product || (await isToldWithProduct(queries, span, product))) continue
    const cents = goodsCents(product, quantity)
    const trouble = `by ${formatQuantity(quantity)}`
    taken.push({ ...product, kind: 'products', deleted_by: null, cents, sent_by, trouble })
  }
  return { title: 'Stock set lower', done: 'set', taken }
}

/** What an owner takes off the lists is told to nobody, so nor are the goods that others had taken of it. */
async function isToldWithProduct(queries: Queries, span: Span, product: ShopRecord): Promise<boolean> {
  const by = takenOffBy(span, product)
  return by !== undefined && !isFullRole((await findMemberById(queries, Number(by), span[0]))?.role)
}
