/*
 * Holds the server's SQL totals against summarizeInSteps, which devices run, on one small
 * catalogue. Then it asks as people with fewer rights: a cashier without grants gets an answer
 * without totals, while a stranger and a guest who asks for all branches are refused.
 */
import { expect, test } from 'vitest'
import { normalizeProductsSummary, summarizeInSteps } from '../../common/products/summary'
import { acceptInvitation, businessForm, hire, newPerson } from '../accounts/testing'
import { writeRecords } from '../records/write'
import { pushingShop } from '../sync/push/testing'
import { unique } from '../testing'

test('the server counts a catalogue as a device does, for those who may see its totals', async () => {
  const { server, owner, push, businessId, branchId } = await pushingShop()
  const create = (entity: string, local_id: string, data: Record<string, unknown>) => ({
    entity,
    action: 'create' as const,
    local_id,
    data,
  })
  const { new_ids } = await push([create('category', 'drinks', { category_name: 'Drinks' })])
  // Tea is written in two ways and its category given once by id and once by name, so that both
  // sides must trim, ignore case and see one item and one category.
  const products = [
    {
      product_name: 'Tea',
      variant_name: 'Green',
      stock: 0.1,
      average_cost: 10.05,
      selling_price: 20,
      category_id: new_ids.drinks,
    },
    {
      product_name: ' tea ',
      variant_name: 'Black',
      stock: 0.2,
      average_cost: 100,
      selling_price: 150,
      category_name: 'drinks',
    },
    { product_name: 'Soap', stock: 3, average_cost: 50, selling_price: 80.5 },
  ]
  const made = await push(
    [...products, { product_name: 'Gone', stock: 9, selling_price: 5 }].map((data, at) =>
      create('product', `p${at}`, { ...data, initial_stock: data.stock }),
    ),
  )
  // The deleted product had 9 in stock, which would show in each total if it were still counted.
  await push([{ entity: 'product', action: 'delete', entity_id: made.new_ids.p3 }])
  const ask = (by = owner) =>
    by.call('GET', `/api/v1/products/summary?business_id=${businessId}&branch_id=${branchId}`)

  // Each product is rounded before the sum: 0.1 × 10.05 = 1.005 becomes 1.01, and with 20 and 150
  // that makes 171.01. Sales are 2 + 30 + 241.5 = 273.5.
  const local = summarizeInSteps(products, new Map([[String(new_ids.drinks), 'Drinks']])).next().value
  expect(local).toEqual({
    total: 3,
    totalCost: 171.01,
    totalSale: 273.5,
    totalCategories: 1,
    totalItems: 2,
    totalVariants: 2,
    totalStockQty: 3.3,
  })
  expect(normalizeProductsSummary((await ask()).body)).toEqual(local)
  const cashier = await hire(server, businessId, branchId, 'cashier')
  // The highest id is the newest permission row, written when the cashier was hired just before.
  // Emptying its items takes the grants away.
  const [{ id = 0 } = {}] = await server.database.query<{ id: number }>(
    'select max(id) as id from user_permissions where business_id = $1',
    [businessId],
  )
  await writeRecords(server.database, businessId, records =>
    records.update('user_permissions', { business_id: businessId, id }, { items: [] }),
  )
  expect((await ask(cashier)).body).toEqual({
    has_permission: false,
  })
  expect((await ask((await pushingShop()).owner)).status).toBe(403)

  // The founder of a shop without a branch helps out in one of this business, and asks for all of it.
  const guest = await newPerson(server)
  await guest.call('POST', '/api/v1/branches/businesses', businessForm(unique('shop')))
  const invited = { query: guest.person.username, role: 'staff' }
  await owner.call('POST', `/api/v1/branches/branches/${branchId}/access/invite`, invited)
  await acceptInvitation(guest, branchId)
  const path = `/api/v1/products/summary?business_id=${businessId}`
  expect((await guest.call('GET', path)).status).toBe(403)
})
