/*
 * Compares three reads of a till with the bare database work for the same rows: today's sales, the
 * newest bills of a register, and one bill with what was returned of it. 100,000 sales are stored
 * first, with id 1 the newest and higher ids further back. Lines are added only for the 50 newest
 * bills, after the first comparison, and the two later ones stay within those 50.
 */
import { test } from 'vitest'
import { authService } from '../app/auth/authService'
import { newToken, person } from '../app/auth/testing'
import { readReturnableBill } from '../app/data/returns/returnableBill'
import { getRecentLocalSales } from '../app/data/sales/recentSales'
import { getTodayBranchSalesSummary } from '../app/data/sales/todaySummary'
import { bulkUpsert } from '../app/storage/database/bulk'
import { openOfflineDB } from '../app/storage/database/connection'
import { makePk } from '../app/storage/database/schema'
import { compare } from './compare'

const SALES = 100_000
const SALES_A_DAY = 300
const DAY_MS = 86_400_000
const shop = { business_id: 1, branch_id: 2 }
/** Far from midnight in the business's own zone, whenever this runs. */
const noonToday = Math.floor((Date.now() + 5.5 * 3_600_000) / DAY_MS) * DAY_MS + 6.5 * 3_600_000

function sale(id: number) {
  const day = Math.floor(id / SALES_A_DAY)
  // Sales go back from noon minute by minute, at most 299 minutes, so none slips over midnight
  // into another day. Sale 7 is from 11:53 today, and sale 300 begins the day before at noon.
  const created_at = new Date(noonToday - day * DAY_MS - (id % SALES_A_DAY) * 60_000).toISOString()
  const people = { cashier_id: 6, cashier_name: 'Amal', customer_name: null, cash_register_id: 'REG-0001' }
  const sums = { total_amount: 1250.5, total_cost: 900, gross_profit: 350.5, payment_method: 'cash' }
  return {
    pk: makePk('sales', id),
    table: 'sales',
    entity: 'sales',
    server_id: id,
    id,
    local_id: `sale-${id}`,
    sale_number: id.toString(36).padStart(6, 'a'),
    ...shop,
    ...people,
    ...sums,
    status: 'completed',
    created_at,
    updated_at: created_at,
  }
}

function lines(saleId: number) {
  return [1, 2, 3].map(position => ({
    pk: makePk('sale_items', saleId * 10 + position),
    table: 'sale_items',
    server_id: saleId * 10 + position,
    sale_id: saleId,
    local_sale_id: `sale-${saleId}`,
    ...shop,
    product_id: position,
    product_name: 'Milk powder',
    variant_name: '400 g',
    quantity: 1,
    line_total: 400,
  }))
}

const answer = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = reject
  })

async function tables(): Promise<IDBObjectStore> {
  return (await openOfflineDB()).transaction('tables').objectStore('tables')
}

/** What the database itself needs for the same rows. */
async function readDay(from: string): Promise<void> {
  const { branch_id } = shop
  // Dates are stored as ISO text, which sorts by time. The upper end sorts after any such text, so
  // the range runs from the given moment to the branch's last sale.
  const range = IDBKeyRange.bound(['sales', branch_id, from], ['sales', branch_id, '\uffff'])
  await answer((await tables()).index('table_branch_created').getAll(range))
}

async function readBillsWithLines(ids: readonly number[]): Promise<void> {
  const store = await tables()
  const ofSale = store.index('table_sale_id')
  // All requests are made at once in a single transaction, which stays open until the last is
  // answered.
  await Promise.all(
    ids.flatMap(id => [answer(store.get(makePk('sales', id))), answer(ofSale.getAll(['sale_items', id]))]),
  )
}

async function fillShop(): Promise<void> {
  // Signs in as user 6, the cashier on every sale, in the branch that the rows belong to.
  await authService.signIn({ token: newToken(), user: person({ id: 6, ...shop }) })
  const rows = Array.from({ length: SALES }, (_, index) => sale(index + 1))
  await bulkUpsert('tables', rows, { initialImport: true })
}

test("today's sales and the newest bills of 100,000", async () => {
  await fillShop()
  // Midnight in the shop, as the same kind of UTC text that created_at holds, so the two can be
  // compared.
  const midnight = new Date(noonToday - 12 * 3_600_000).toISOString()
  await compare(
    "Today's sales of 100,000",
    { ours: getTodayBranchSalesSummary, bare: () => readDay(midnight) },
    50,
  )
  const newest = Array.from({ length: 50 }, (_, index) => index + 1)
  await bulkUpsert('tables', newest.flatMap(lines))
  const session = { ...shop, register_number: 'REG-0001', opened_at: midnight }
  await compare(
    "The first 40 bills of a register's history, of 100,000",
    {
      ours: () => getRecentLocalSales({ cashRegisterId: 'REG-0001', session, limit: 40 }),
      // The bare side reads the whole day, 299 sales, and then fetches bills 1 to 40 again with
      // their lines.
      bare: () => readDay(midnight).then(() => readBillsWithLines(newest.slice(0, 40))),
    },
    100,
  )
  await compare(
    'One bill of 100,000, with what came back of it',
    { ours: () => readReturnableBill({ id: 7, local_id: 'sale-7' }), bare: () => readBillsWithLines([7]) },
    100,
  )
})
