/*
 * Compares pushing ten sales through the server's sync endpoint with writing the same rows
 * straight into the database. The products come first, because the bills need their ids. One push
 * of sales then serves as a pattern: the rows it left are read back, and the bare side inserts
 * copies of them. That push must therefore come before the query, and no other sale may come
 * between them.
 */
import { test } from 'vitest'
import { startShop } from '../server/testingShop'
import { compare } from './compare'

const SALES = 10
const LINES = 5

/** Plain literals: spreading them together would take a twentieth of the time that is measured. */
function bill(key: string, products: number[], place: { business_id: number; branch_id: number }) {
  // Each line adds up: 2 × 1,250.5 is 2,501, less a cost of 2 × 1,000 leaves a profit of 501.
  const items = products.map((product_id, line) => ({
    local_id: `${key}-item-${line}`,
    product_id,
    item_code: `${line}`,
    product_name: `Milk powder ${line}`,
    quantity: 2,
    unit_price: 1250.5,
    line_total: 2501,
    cost_price: 1000,
    line_cost: 2000,
    line_profit: 501,
    discount_amount: 0,
    status: 'active',
    is_charge: false,
    is_refund: false,
    is_exchange: false,
  }))
  // The sums are fixed for five products: 5 × 2,501 is 12,505, and 13,000 paid leaves 495 in
  // change. Whoever alters LINES or the price must alter them too. The sale number is the end of
  // the key: ours-12-3 gives s-12-3, which holds the whole round up to three digits.
  const data = {
    business_id: place.business_id,
    branch_id: place.branch_id,
    sale_number: key.slice(-6),
    cashier_name: 'Asha',
    cash_register_id: 'REG-1',
    status: 'completed',
    payment_method: 'cash',
    subtotal: 12_505,
    total_amount: 12_505,
    paid_amount: 13_000,
    change_amount: 495,
    discount_amount: 0,
    payments: [{ method: 'cash', amount: 12_505 }],
    items,
  }
  return { entity: 'sales', action: 'create', local_id: key, entity_id: null, data }
}

test('pushed sales', async () => {
  const { owner, database, businessId, branchId } = await startShop()
  const place = { business_id: businessId, branch_id: branchId }
  const push = async (changes: object[]) => {
    const { body } = await owner.call('POST', '/api/v1/sync/push', { changes, origin_device_id: 'till' })
    // A refused push ends the run, so that a quick refusal is not measured as a quick sale.
    if (!body.success) throw new Error(JSON.stringify(body.errors))
    return Object.values<number>(body.new_ids)
  }
  // Each push of sales takes 10 × 2 pieces of every product, so 700 rounds use 14,000 of the
  // million in stock.
  const products = await push(
    Array.from({ length: LINES }, (_, index) => ({
      entity: 'product',
      action: 'create',
      local_id: `product-${index}`,
      data: { ...place, product_name: `Milk powder ${index}`, initial_stock: 1e6, selling_price: 1250.5 },
    })),
  )
  // The round becomes part of every local_id, so it must be new for each push, or the bills would
  // bear keys already used.
  const sell = (round: string) =>
    push(Array.from({ length: SALES }, (_, index) => bill(`${round}-${index}`, products, place)))

  await sell('pattern')
  const rows = await database.query(
    `select * from records where business_id = $1 and changed_at = (select max(changed_at) from sales)
        and kind <> 'products' order by change_no`,
    [businessId],
  )
  /** The rows of the same sales and the new stock, in two statements of one transaction. */
  const writeBare = (round: number) =>
    database.transaction(async tx => {
      // Only the local_id is new; times and change numbers stay those of the pattern.
      const copies = rows.map((row, index) => ({ ...row, local_id: `bare-${round}-${index}` }))
      await tx.query(
        `insert into records (kind, business_id, branch_id, local_id, created_at, updated_at, created_no, change_no, changed_at, data)
         select kind, business_id, branch_id, local_id, created_at, updated_at, created_no, change_no, changed_at, data
           from json_populate_recordset(null::records, $1)`,
        [JSON.stringify(copies)],
      )
      // One statement sets the stock of all five products. The figure is always 5, as only the
      // cost of writing it matters here.
      await tx.query(
        `update products set data = data || '{"stock": 5}' where business_id = $1 and id = any($2)`,
        [businessId, products],
      )
    })

  await compare(
    `${SALES} pushed sales of ${LINES} lines (${rows.length} rows)`,
    { ours: round => sell(`ours-${round}`), bare: writeBare },
    // A server runs all day: the engine needs some hundred requests before it has compiled their road. One person may
    // send 800 of them in a minute.
    700,
  )
})
