/*
 * Drives a real till with 250 pseudo-random actions per seed and checks it against a count kept
 * beside it. `given` follows the money of the open bill and `expected` the totals of each sold
 * one; both are compared with the till's own sums after the steps and with the stored rows at the
 * end. The till can be closed and reopened at any step, so the helpers read `till` and `close`
 * afresh.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { readCents, sumOf } from '../../../common/money'
import { shop, signIn } from '../../auth/testing'
import { invalidateProductsCache } from '../../data/products/productCache'
import { productRow } from '../../data/products/testing'
import { FALLBACK_METHODS } from '../../data/registers/methodRules'
import { contents } from '../../storage/commits/testing'
import { bulkUpsert } from '../../storage/database/bulk'
import { withoutOfflineDB } from '../../storage/testing'
import { computeBillTotals } from '../cart/bill'
import { selectLine } from '../cart/operations'
import { handleKeyboardInput } from '../cart/typing'
import { catalogue } from '../catalogue/catalogue'
import { changeBill, createTillStore, type Till } from '../screen/tillStore'
import { handleBarcodeScan } from '../search/enter'
import { openDraft } from './openDraft'
import { payBill } from './payBill'
import { type SalePorts, salePorts } from './salePorts'

const STEPS = 250
/**
 * 33.335 carries half a cent, so the sums have to round somewhere.
 */
const PRICES = [100, 33.335, 1250.5, 0.99]
/** As they are typed, and in cents. Nothing typed is the rest of the bill. */
const TENDERS = [
  ['', null],
  ['20', 2000],
  ['12,50', 1250],
  ['60.', 6000],
  ['250', 25_000],
  ['1,000', 100_000],
] as const

/**
 * Register data is made up; remembering and committing a sale run through the real ports.
 */
const ports: SalePorts = {
  ...salePorts,
  readRegister: async () => ({ ...shop, cashier_id: 7, register_number: 'REG-1' }),
}

async function openTill() {
  const till = createTillStore({ id: 7, ...shop })
  till.setState({ rights: { isOwnerOrAdmin: true, hasPermission: () => true } })
  const close = openDraft(till)
  // Handed out only when ready, so that no step acts on a till that is still opening.
  await vi.waitFor(() => expect(till.getState().isReady).toBe(true), { timeout: 10_000, interval: 5 })
  return { till, close }
}

async function type(till: Till, keys: string) {
  for (const key of keys) handleKeyboardInput(till, key)
  // A discount waits for its approval.
  await new Promise(resolve => setTimeout(resolve))
}

test.each([1, 2, 3])(
  'random keys, seed %d: money adds up, and nothing of one bill is in the next',
  { timeout: 120_000 },
  async seed => {
    let state = seed
    function pick<Item>(items: readonly Item[]): Item {
      // The product stays below 2^53, so the remainder is exact and a seed repeats its run. Seed 1
      // gives 48271 first; with twelve actions 48271 % 12 is 7, the discount, which does nothing
      // on the still empty bill. A seed of 0 would stay 0.
      state = (state * 48_271) % 2_147_483_647
      return items[state % items.length] as Item // within the list
    }
    localStorage.clear()
    await withoutOfflineDB()
    signIn()
    invalidateProductsCache()
    const products = PRICES.map((selling_price, at) =>
      productRow(at + 1, { selling_price, barcode: `code${at}`, stock: 9999 }),
    )
    await bulkUpsert('products', products)
    onTestFinished(catalogue.start(shop))
    await vi.waitFor(() => expect(catalogue.all()).toHaveLength(PRICES.length), { timeout: 10_000 })
    let { till, close } = await openTill()
    // Called through an arrow because reload replaces `close`: the till that is open at the end
    // gets closed.
    onTestFinished(() => close())

    const bill = () => till.getState().bill
    /** What this customer has handed over, counted beside the till. */
    let given = { cash: 0, card: 0 }
    // By billId, which comes back as the `local_id` of the stored sale.
    const expected = new Map<string, { total: number; change: number; quantity: number }>()

    async function pay() {
      // Taken before paying, since bill() is the next customer's once the sale is complete.
      const { billId, lines } = bill()
      const [[typed, cents], method] = [pick(TENDERS), pick(FALLBACK_METHODS.slice(0, 2))]
      if (lines.length === 0) return
      const total = computeBillTotals(bill()).totalCents
      const left = Math.max(0, total - given.cash - given.card)
      // Cash counts in full, as its excess comes back as change; a card is capped at what is left.
      if (method.method_code === 'cash') given.cash += cents ?? left
      else given.card += Math.min(cents ?? left, left)
      await type(till, typed)
      await payBill(till, { method, typed: till.getState().entry.searchText, withReceipt: false }, ports)
      // A total of 0 is covered by any tender, even an empty one.
      expect(bill().billId !== billId, 'sold once it is paid, and no sooner').toBe(
        given.cash + given.card >= total,
      )
      // Cash has to cover what the card did not. With a total of 5000, 2000 by card and 6000 in
      // cash, the change is 6000 - 3000 = 3000.
      const change = given.cash - Math.max(0, total - given.card)
      if (bill().billId !== billId)
        expected.set(billId, {
          total,
          change,
          quantity: sumOf(lines, line => Math.round(line.quantity * 100)),
        })
    }

    // `given` is kept, so the reopened till must still know the part payments as well as the
    // lines.
    async function reload() {
      const before = computeBillTotals(bill())
      close()
      till.end()
      ;({ till, close } = await openTill())
      expect(computeBillTotals(bill())).toEqual(before)
    }

    const scan = () => handleBarcodeScan(till, `code${pick([0, 1, 2, 3])}`)
    const withGoods = (act: () => unknown) => () => bill().lines.length > 0 && act()
    const remove = () => type(till, '-')
    const count = () => bill().selectedLine && type(till, pick(['2+', '0,14+']))
    const discount = withGoods(() => {
      selectLine(till, pick([null, bill().selectedLine]))
      return type(till, pick(['10%', '2,5%', '100%', '50-', '1,000-']))
    })
    const tax = withGoods(() => changeBill(till, latest => ({ ...latest, taxCents: 1800 })))

    for (let step = 0; step < STEPS; step++) {
      await pick([scan, scan, scan, remove, remove, remove, count, discount, tax, pay, pay, reload])()
      // Sold or emptied by "-", the bill starts anew: discount and tax must be gone, and the check
      // below then expects 0 paid.
      if (bill().lines.length === 0) {
        given = { cash: 0, card: 0 }
        expect(bill(), `step ${step}`).toMatchObject({ discountCents: 0, percentOff: null, taxCents: 0 })
      }
      const { totalCents, paidCents } = computeBillTotals(bill())
      expect([totalCents >= 0, paidCents, till.getState().entry.searchText], `step ${step}`).toEqual([
        true,
        given.cash + given.card,
        '',
      ])
    }

    const stored = async (table: string) => (await contents()).tables.filter(row => row.table === table)
    // Polled, since a bill may leave the screen before its sale is stored.
    await expect.poll(() => stored('sales'), { timeout: 30_000 }).toHaveLength(expected.size)
    // Guards against a run that passes because it sold next to nothing.
    expect(expected.size).toBeGreaterThan(5)
    const lines = await stored('sale_items')
    for (const { local_id, total_amount, paid_amount, change_amount } of await stored('sales')) {
      // An item row's id begins with the id of its sale and a hyphen. Quantities are summed over
      // these rows, so duplicate lines merged on saving make no difference.
      const own = lines.filter(line => line.local_id?.startsWith(`${local_id}-`))
      const [total, change] = [readCents(total_amount), readCents(change_amount)]
      const quantity = sumOf(own, line => Math.round(Number(line.quantity) * 100))
      expect({ total, change, quantity }).toEqual(expected.get(String(local_id)))
      // Stored as handed over: for 12.50 paid with 20, 2000 - 750 = 1250.
      expect(readCents(paid_amount) - change).toBe(total)
    }
  },
)
