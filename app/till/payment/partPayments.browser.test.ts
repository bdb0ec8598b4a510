/*
 * Checks in which drawer the money of a part payment is counted, once its bill is finished, given
 * back, emptied or held. The tests open a till and one or two registers, sell three soaps for 300,
 * pay 100 of it and then end the bill, at times with another register in the till. Payments run
 * through the real `payBill` and the local database, and the figures are read back from the stored
 * registers. Booking goes on after a payment has been answered, which is why results are polled.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { withGivenBack } from '../../../common/register/registerCash'
import { shop, signIn } from '../../auth/testing'
import { getHeldBills } from '../../data/heldBills/heldBills'
import { productRow } from '../../data/products/testing'
import { closeRegister } from '../../data/registers/closeRegister'
import { getRegisterHistory } from '../../data/registers/currentSession'
import { FALLBACK_METHODS } from '../../data/registers/methodRules'
import { openRegister } from '../../data/registers/openRegister'
import { getSalesForRegister } from '../../data/registers/registry'
import { getSessionSummary } from '../../data/registers/summary'
import { listPendingSales } from '../../data/sales/pending/records'
import { bulkUpsert } from '../../storage/database/bulk'
import { withoutOfflineDB } from '../../storage/testing'
import { putOnTop } from '../cart/bill'
import { lineAtQuantity } from '../cart/line'
import { productLine } from '../cart/newLines'
import { removeFromCart, takeBackPayment } from '../cart/operations'
import { confirmHoldBill, deleteHeldBill, retrieveHeldBill } from '../held/holding'
import { changeBill, createTillStore, type Till } from '../screen/tillStore'
import { openDraft } from './openDraft'
import { payBill } from './payBill'
import { salePorts } from './salePorts'

const soap = productRow(1, { product_name: 'Soap', selling_price: 100, stock: 10 })

/**
 * With nothing typed it pays exactly what is left. The register comes from the till's own state,
 * so a test decides by `setState` which drawer a payment goes into, even one that is closed
 * already.
 */
async function pay(till: Till, code: string, typed = '') {
  const method = FALLBACK_METHODS.find(({ method_code }) => method_code === code)
  const readRegister = async () => till.getState().register.session
  if (method) await payBill(till, { method, typed, withReceipt: false }, { ...salePorts, readRegister })
  // `payBill` returns once the sale is stored, before it is booked. The drawers are right only
  // after the pending list has run empty.
  await expect.poll(listPendingSales, { timeout: 10_000 }).toEqual([])
}

async function hold(till: Till) {
  await confirmHoldBill(till, '')
  const [held] = await getHeldBills()
  if (!held) throw new Error('Nothing was held.')
  return held
}

/**
 * The keys are more than titles: the expected figures below depend on `finished` at their start
 * and on two of the full names, so a renamed key changes what is expected.
 */
const ENDS = {
  finished: (till: Till) => pay(till, 'cash'),
  'taken back': async (till: Till) => takeBackPayment(till),
  emptied: async (till: Till) => removeFromCart(till, till.getState().bill.lines[0]?.cart_item_id ?? ''),
  'finished after a hold': async (till: Till) => {
    await retrieveHeldBill(till, await hold(till))
    await pay(till, 'cash')
  },
  'deleted on hold': async (till: Till) => {
    // Not awaited yet: it waits for the answer to its dialog, which the click on the next line
    // gives.
    const deleted = deleteHeldBill(till, await hold(till))
    await page.getByRole('button', { name: 'Delete' }).click()
    await deleted
  },
}

beforeEach(async () => {
  localStorage.clear()
  sessionStorage.clear()
  await withoutOfflineDB()
  signIn()
  await bulkUpsert('products', [soap])
})

async function openTill() {
  const till = createTillStore({ id: 7, ...shop })
  till.setState({ paymentMethods: FALLBACK_METHODS })
  // `openDraft` starts at once. What is registered for the end of the test is the function it
  // returns, which stops keeping the draft.
  onTestFinished(openDraft(till))
  await expect.poll(() => till.getState().isReady).toBe(true)
  return till
}

/** What each drawer expects, in cash and by card. */
async function expected() {
  const summaries = await Promise.all((await getRegisterHistory()).map(getSessionSummary))
  // Drawers are told apart by their opening balance, so two in one test must not open with the
  // same amount.
  return Object.fromEntries(
    summaries.map(one => [one?.openingBalance, [one?.expectedBalance, one?.totalCardSales]]),
  )
}

const ways = Object.keys(ENDS) as (keyof typeof ENDS)[]
/**
 * Five endings in three places make 15 cash cases. The words in `where` steer the test: "close" at
 * the end closes the first drawer, and "in the same drawer" at the start leaves it in the till.
 */
const cases = ways.flatMap(end =>
  ['in the same drawer', 'in another one', 'after the close'].map(where => ['cash', end, where] as const),
)

test.each([
  ...cases,
  // By a till that has not heard of the close.
  ['cash', 'finished', 'in the same drawer after its close'] as const,
  ['card', 'taken back', 'in the same drawer after its close'] as const,
  ['card', 'finished', 'in another one'] as const,
  ['card', 'taken back', 'after the close'] as const,
])('a part payment by %s lies where it was taken: %s %s', async (method, end, where) => {
  const till = await openTill()
  const first = await openRegister({ openingCash: 1000 })
  const second = await openRegister({ openingCash: 500, cashierId: 99 })
  const sellInto = (session: typeof first) => till.setState({ register: { isOpen: true, session } })
  sellInto(first)
  changeBill(till, bill => putOnTop(bill, lineAtQuantity(productLine(soap, null), 3)))
  await pay(till, method, '100')
  // Cash raises what the drawer should hold, from 1000 to 1100. A card payment leaves the 1000 and
  // counts as 100 of card sales.
  const taken = method === 'cash' ? [1100, 0] : [1000, 100]
  expect(await expected()).toEqual({ 1000: taken, 500: [500, 0] })

  if (where.endsWith('close')) {
    // Counting exactly what is expected must give no difference, although the part payment belongs
    // to a bill that is not finished.
    const { register } = await closeRegister({ register: first, countedCash: taken[0] ?? 0 })
    expect(register).toMatchObject({ difference: 0, card_sales: taken[1] })
  }
  const isSame = where.startsWith('in the same drawer')
  if (!isSame) sellInto(second)
  await ENDS[end](till)
  const paidBack = method === 'cash' ? [-100, 0] : [0, -100]
  // The remaining 200 are paid in cash even where the part came by card. Any other ending gives
  // the 100 back by its own method. In another drawer that makes 500 + 200 = 700 or, for cash, 500
  // - 100 = 400, while the first keeps its 1100.
  const [cash = 0, card = 0] = end.startsWith('finished') ? [200, 0] : paidBack
  const [inFirst = 0, byCard = 0] = taken
  await expect
    .poll(expected)
    .toEqual(
      isSame
        ? { 1000: [inFirst + cash, byCard + card], 500: [500, 0] }
        : { 1000: taken, 500: [500 + cash, card] },
    )
  // Nobody sees anything of it where one drawer did it all, but its report lists what was given back days later.
  const isListed = end === 'deleted on hold' || (end === 'taken back' && where.endsWith('after its close'))
  // An empty list is a check too: `toMatchObject` compares the length of arrays, so an unexpected
  // entry fails the test.
  const givenBack = isListed ? [{ amount: 100, reason: 'Part payment given back' }] : []
  const stored = (await getRegisterHistory()).find(({ opening_balance }) => opening_balance === 1000)
  const { cashInEntries, cashOutEntries } = (await getSessionSummary(stored)) ?? {}
  if (!isSame) return
  expect([cashInEntries, cashOutEntries]).toEqual([[], []])
  const shown = withGivenBack(stored ?? {}, await getSalesForRegister(stored ?? {}))
  expect(shown.cash_outs).toMatchObject(givenBack)
})

test('a drawer knows what it has taken for a held bill that another till has just taken back', async () => {
  const till = await openTill()
  const first = await openRegister({ openingCash: 1000 })
  const second = await openRegister({ openingCash: 500, cashierId: 99 })
  till.setState({ register: { isOpen: true, session: first } })
  changeBill(till, bill => putOnTop(bill, lineAtQuantity(productLine(soap, null), 3)))
  await pay(till, 'cash', '100')
  const held = await hold(till)
  // The second drawer is in the till before the bill is retrieved, so the 200 still due go there
  // and the first must keep its 1100.
  till.setState({ register: { isOpen: true, session: second } })
  await retrieveHeldBill(till, held)
  // As the other devices have it, which know nothing of this bill.
  await expect.poll(async () => (await getRegisterHistory()).map(one => one.expected_balance)).toContain(1100)
  await pay(till, 'cash')
  await expect.poll(expected).toEqual({ 1000: [1100, 0], 500: [700, 0] })
})

test('a drawer keeps when a part payment came whose bill ended much later: it may have been counted between', async () => {
  const till = await openTill()
  const session = await openRegister({ openingCash: 1000 })
  till.setState({ register: { isOpen: true, session } })
  changeBill(till, bill => putOnTop(bill, lineAtQuantity(productLine(soap, null), 3)))
  await pay(till, 'cash', '100')
  // Two minutes back, so that the time of the part payment can't be mistaken for that of the final
  // one.
  const created_at = new Date(Date.now() - 120_000).toISOString()
  changeBill(till, bill => ({
    ...bill,
    partialPayments: bill.partialPayments.map(payment => ({ ...payment, created_at })),
  }))
  await pay(till, 'cash')
  const part = { amount: 100, method: 'cash' }
  // The part keeps its own time among `cash_ins`, and `ended_parts` names it again once its bill
  // is a sale.
  await expect
    .poll(getRegisterHistory)
    .toMatchObject([{ cash_ins: [{ ...part, created_at }], ended_parts: [part] }])
  // The part counts once: 1000 + 100 + 200 = 1300.
  expect(await expected()).toEqual({ 1000: [1300, 0] })
  const [register = {}] = await getRegisterHistory()
  // A part whose bill was finished must not be listed as given back.
  expect(withGivenBack(register, await getSalesForRegister(register)).cash_outs).toEqual([])
})
