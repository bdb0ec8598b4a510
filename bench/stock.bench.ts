/*
 * Times two stock screens' work over 200,000 movements: opening the adjustment dialog, and reading
 * the removals with their products. Each is set against a plain read of the matching index. The
 * setup signs in, stores 2,000 products and then the movements in portions, along with the sales
 * that the dialog's two products need. The dialog is opened for product 2, with a short history,
 * and for product 1, with a long one.
 */
import { createElement } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { beforeAll, test } from 'vitest'
import { shop, signIn } from '../app/auth/testing'
import { readRemovals } from '../app/backoffice/stock/removed/readRemovals'
import { StockAdjustmentModal } from '../app/backoffice/stock/StockAdjustmentModal'
import { productRow, storeProducts } from '../app/data/products/testing'
import { bulkUpsert } from '../app/storage/database/bulk'
import { makePk } from '../app/storage/database/schema'
import { getAllByIndex } from '../app/storage/reads/queries'
import { compare } from './compare'

const MOVEMENTS = 200_000
const PRODUCTS = 2_000
/** Product 1 has this many of the movements. */
const BEST_SELLER = 2_000
const PORTION = 10_000

/**
 * Product 1 gets every hundredth movement, 200,000 / 2,000 = 100, and the rest go round products 2
 * to 2000. Id 300 gives 1, id 301 gives 303 and id 1999 gives 2, which ends up with 99 movements.
 */
const productOf = (id: number) => (id % (MOVEMENTS / BEST_SELLER) === 0 ? 1 : 2 + (id % (PRODUCTS - 1)))

function row(kind: string, table: string, id: number, fields: object) {
  const created_at = new Date(Date.UTC(2026, 0, 1) + id * 60_000).toISOString()
  return {
    pk: makePk(kind, id),
    table,
    id,
    server_id: id,
    ...shop,
    created_at,
    updated_at: created_at,
    ...fields,
  }
}

/** Most are sales, as in a shop. */
function movement(id: number) {
  const moved = { product_id: productOf(id), quantity: 2, cost: 50, stock_before: 12, stock_after: 10 }
  // The test for 7 comes first: id 401 is a removal, but 2807 = 7 × 401 is an 'in'. That leaves
  // 427 removals.
  const why =
    id % 7 === 0
      ? { movement_type: 'in' }
      : id % 401 === 0
        ? { movement_type: 'out', stock_remove_category: 'Damaged' }
        : { movement_type: 'out', notes: `POS Sale #S${id}` }
  return row('stock_movement', 'stock_movements', id, { ...moved, ...why })
}

beforeAll(async () => {
  signIn()
  await storeProducts(...Array.from({ length: PRODUCTS }, (_, index) => productRow(index + 1)))
  // Ids start at 1, so the portions are 1 to 10,000, 10,001 to 20,000 and so on. MOVEMENTS must be
  // a multiple of PORTION, or the last one would overshoot.
  for (let start = 1; start <= MOVEMENTS; start += PORTION) {
    const movements = Array.from({ length: PORTION }, (_, index) => movement(start + index))
    await bulkUpsert('stock_movements', movements, { initialImport: true })
    // Sales are stored just for products 1 and 2, whose dialogs are opened. Among the movements
    // only those of sales have notes.
    const sold = movements.filter(one => productOf(one.id) <= 2 && 'notes' in one)
    const sales = sold.flatMap(({ id }) => [
      row('sales', 'sales', id, { sale_number: `S${id}` }),
      row('sale_items', 'sale_items', id, { sale_id: id, product_id: productOf(id), quantity: 2 }),
    ])
    await bulkUpsert('tables', sales, { initialImport: true })
  }
}, 900_000)

/** Until the quantity can be typed and the first rows of the history stand. */
async function openDialog(productId: number): Promise<void> {
  const root = createRoot(document.createElement('div'))
  await new Promise<void>(stands => {
    const observer = new MutationObserver(() => {
      if (!document.querySelector('[role="dialog"] li')) return
      observer.disconnect()
      stands()
    })
    observer.observe(document.body, { childList: true, subtree: true })
    // The observer is already watching when flushSync renders, so it sees the first change. The
    // root's div is never attached; the dialog is found because it appears in the document itself.
    flushSync(() => root.render(createElement(StockAdjustmentModal, { productId, onClose() {} })))
  })
  // Takes the dialog away, or the next round would find its rows at once.
  root.unmount()
}

test('200,000 stock movements', async () => {
  for (const productId of [2, 1]) {
    const bare = () => getAllByIndex('stock_movements', 'product_id', productId)
    await compare(
      `The stock dialog with a history of ${(await bare()).length} movements, against the bare index`,
      { ours: () => openDialog(productId), bare },
      10,
    )
  }
  const bare = () => getAllByIndex('stock_movements', 'branch_remove_category', [shop.branch_id, 'Damaged'])
  await compare(
    `The ${(await bare()).length} removals with their products, against the bare index`,
    { ours: readRemovals, bare },
    10,
  )
})
