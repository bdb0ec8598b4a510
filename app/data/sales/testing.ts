import { authService } from '../../auth/authService'
import { newToken, person } from '../../auth/testing'
import { fill, row, shop } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'

/** An empty device of one branch with the cashier signed in and two products on the shelf. */
export async function openShop(): Promise<void> {
  localStorage.clear()
  sessionStorage.clear()
  await withoutOfflineDB()
  await authService.signIn({ token: newToken(), user: person({ id: 6, username: 'amal', ...shop }) })
  await fill({
    products: [
      row('product', 7, { product_name: 'Soap', stock: 10, average_cost: 60 }),
      row('product', 8, { product_name: 'Rice', stock: 5, average_cost: 100 }),
    ],
  })
}

/** A stored sale as the server sends it. */
export function syncedSale(id: number, fields: object = {}) {
  return row('sales', id, {
    local_id: `sale-${id}`,
    sale_number: `N${id}`,
    total_amount: 100,
    created_at: '2026-03-01T09:30:00.000Z',
    ...fields,
  })
}

export function syncedLine(id: number, saleId: number, fields: object = {}) {
  return row('sale_items', id, {
    local_id: `line-${id}`,
    sale_id: saleId,
    sale_number: `N${saleId}`,
    product_id: 7,
    quantity: 1,
    line_total: 100,
    ...fields,
  })
}
