/*
 * Drives the cart through a till store and a catalogue in the browser, by calling its operations
 * or by typing keys, and reads back the bill and the messages. Each test starts with a new till,
 * three products in stock records and the rights of an owner; some then switch to a cashier whose
 * requests for approval are turned down. Line totals and prices are in rupees, while discounts
 * passed to the operations and kept on the bill are in cents. The last message and the action of
 * the last out-of-stock banner arrive as window events and are held in variables that are cleared
 * before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { shop, signIn } from '../../auth/testing'
import { productRow } from '../../data/products/testing'
import { setGeneralSettings } from '../../foundation/generalSettings'
import { getSavedItemDiscount } from '../../foundation/savedItemSettings'
import { bulkUpsert } from '../../storage/database/bulk'
import { withoutOfflineDB } from '../../storage/testing'
import { catalogue } from '../catalogue/catalogue'
import { startRecheck } from '../recheck/checking'
import { moveFocus } from '../screen/moveFocus'
import { closeLayer } from '../screen/openLayers'
import { changeBill, createTillStore, type Till } from '../screen/tillStore'
import { computeBillTotals, putAtEnd, putOnTop } from './bill'
import { runCommand } from './commands'
import {
  applyBillDiscountGated,
  discountBill,
  discountLine,
  ensureCartDiscountsPreApproved,
  updateCartItemDiscount,
} from './discounts'
import { toCartLine } from './line'
import { buildChargeLine, buildQuickItemLine } from './newLines'
import { addToCart, cancelEdit, removeFromCart, resetBill, selectLine, stepSelectedLine } from './operations'
import { handleKeyboardInput } from './typing'

let till: Till
const owner = { isOwnerOrAdmin: true, hasPermission: () => true }
const cashier = { employee_id: 1, name: 'Amal', is_cashier_admin: false, maxDiscountPercent: 10 }
const staff = {
  rights: { isOwnerOrAdmin: false, hasPermission: () => false },
  cashier,
  hasCashierAdmin: true,
}

/** Whoever is asked says no. */
function sellWithoutApprover() {
  // The subscription stays for the life of the till, so each approval dialog that comes on top is
  // closed again, which the waiting discount takes as a no. Closing in a microtask lets the state
  // change that opened the dialog finish first.
  till.setState(staff)
  till.subscribe(
    ({ layers }) => layers.at(-1)?.name === 'approval' && queueMicrotask(() => closeLayer(till, 'approval')),
  )
}

/**
 * Throws while the catalogue lacks the product, so it can also be retried inside a wait.
 */
const product = (name: string) => {
  const found = catalogue.all().find(({ product_name }) => product_name === name)
  if (!found) throw new Error(`There is no ${name}.`)
  return found
}
const lines = () =>
  till.getState().bill.lines.map(line => [line.product_name, line.quantity, line.line_total])
/**
 * Keys are made when a line is built, so tests look them up by name. A line that is not on the
 * bill gives an empty key.
 */
const keyOf = (name: string) =>
  till.getState().bill.lines.find(line => line.product_name === name)?.cart_item_id ?? ''

/** What the till said last, or the banner with its key. */
let toast = ''
/**
 * Running this is the same as pressing the button on the banner. It stays null until a banner was
 * shown, and a later banner replaces it.
 */
let enable: (() => Promise<void>) | null = null
window.addEventListener('posToast:show', event => (toast = (event as CustomEvent).detail.message))
window.addEventListener('posOutOfStock:show', event => (enable = (event as CustomEvent).detail.onEnable))

beforeEach(async () => {
  vi.restoreAllMocks()
  localStorage.clear()
  await withoutOfflineDB()
  signIn()
  // Soap runs out after two and Tea has none. The half cent in the price of Rice shows where
  // rounding happens: two come to 66.67, not twice 33.34.
  await bulkUpsert('products', [
    productRow(1, { product_name: 'Soap', selling_price: 100, stock: 2 }),
    productRow(2, { product_name: 'Rice', selling_price: 33.335, stock: 50 }),
    productRow(3, { product_name: 'Tea', selling_price: 50, stock: 0 }),
  ])
  catalogue.start(shop)
  // The catalogue fills some time after its start, and the tests look products up at once. Exactly
  // three also means that nothing is left from another test.
  await vi.waitFor(() => expect(catalogue.all()).toHaveLength(3), { timeout: 10_000 })
  till = createTillStore({ id: 7, ...shop })
  till.setState({ rights: owner })
  toast = ''
  enable = null
})

test('a scanned product comes to the top, and a repeated scan raises it', () => {
  addToCart(till, product('Soap'))
  addToCart(till, product('Rice'))
  addToCart(till, product('Soap'))
  expect(lines()).toEqual([
    ['Soap', 2, 200],
    ['Rice', 1, 33.34],
  ])
  // Each scan stays a part of its own within the quantity of 2.
  expect(till.getState().bill.lines[0]?.quantity_parts).toEqual([1, 1])
  expect(till.getState().bill.selectedLine).toBe(keyOf('Soap'))
})

test('beyond the stock the sale goes on with one press', async () => {
  // The third scan asks for 3 where the stock is 2, so it shows the banner and leaves the bill
  // alone.
  for (let scan = 0; scan < 3; scan++) addToCart(till, product('Soap'))
  expect(lines()).toEqual([['Soap', 2, 200]])
  sellWithoutApprover()
  // Without the permission the product is not changed and nothing is sold. The same banner action
  // works later, once the rights are there.
  await enable?.()
  expect([lines()[0]?.[1], toast]).toEqual([2, 'You do not have permission to allow sale out of stock'])
  till.setState({ rights: owner })
  await enable?.()
  expect(lines()).toEqual([['Soap', 3, 300]])

  expect(addToCart(till, product('Tea'))).toBe(false)
  // The banner for Tea belongs to the bill that was open when it came up. Enabling it after the
  // reset must not put Tea on the next customer's bill.
  resetBill(till)
  await enable?.()
  expect(lines()).toEqual([])
})

// Each row has the keys typed, the selected line or null for the whole bill, the lines expected
// and the bill discount in cents. The bill starts with one Rice, so "3+" makes 4 × 33.335 =
// 133.34. A comma with three digits is a decimal for a count, "1,250+" adding 1.25, but marks
// thousands for money, so "1,000-" takes off the whole 3334 cents. "100%" of the bill is rounded
// to tens of rupees: 3334 becomes 3000.
test.each([
  ['3+', 'Rice', [['Rice', 4, 133.34]], 0],
  ['1,5+', 'Rice', [['Rice', 2.5, 83.34]], 0],
  ['0,14+', 'Rice', [['Rice', 1.14, 38]], 0],
  ['1,250+', 'Rice', [['Rice', 2.25, 75]], 0],
  ['1,000-', null, [['Rice', 1, 33.34]], 3334],
  ['2,5-', null, [['Rice', 1, 33.34]], 250],
  ['+', 'Rice', [['Rice', 2, 66.67]], 0],
  ['-', 'Rice', [], 0],
  ['10%', 'Rice', [['Rice', 1, 30.01]], 0],
  ['5-', 'Rice', [['Rice', 1, 28.34]], 0],
  ['100%', null, [['Rice', 1, 33.34]], 3000],
  ['12-', null, [['Rice', 1, 33.34]], 1200],
  ['150%', null, [['Rice', 1, 33.34]], 0],
])('the command %s with %s selected', async (text, selected, expected, discountCents) => {
  addToCart(till, product('Rice'))
  // Adding selects the line, so null has to clear that selection before a command can mean the
  // whole bill.
  selectLine(till, selected && keyOf(selected))
  for (const key of text) handleKeyboardInput(till, key)
  // Discounts are applied asynchronously. A command that was carried out empties the search bar,
  // while "150%" is no valid discount and stays there as text.
  await vi.waitFor(() => {
    expect(lines()).toEqual(expected)
    expect(till.getState().bill.discountCents).toBe(discountCents)
    expect(till.getState().entry.searchText).toBe(text === '150%' ? text : '')
  })
})

test('a refused count does not become money', () => {
  // The line is a quick item, for which a typed count is refused. The search bar must still be
  // emptied, or the 3 would run into the next digits typed.
  changeBill(till, bill => putOnTop(bill, buildQuickItemLine('Bag', 250)))
  for (const key of '3+') handleKeyboardInput(till, key)
  expect(toast).toBe('Press + once for each more of this item')
  expect(till.getState().entry.searchText).toBe('')
})

test('a refused discount does not become money', async () => {
  sellWithoutApprover()
  addToCart(till, product('Soap'))
  for (const key of '50-') handleKeyboardInput(till, key)
  // The refusal comes after the approval dialog has opened and closed, hence the polling. 50 off a
  // Soap of 100 is far above the cashier's 10 percent.
  await expect.poll(() => toast).toBe('Discount requires approval')
  expect([till.getState().entry.searchText, lines()]).toEqual(['', [['Soap', 1, 100]]])
})

test('a discount given in percent shrinks with the bill, and never grows beyond what was given', async () => {
  setGeneralSettings({ roundBillDiscount: false })
  const discount = () => till.getState().bill.discountCents
  changeBill(till, bill => putOnTop(bill, buildQuickItemLine('Radio', 900)))
  addToCart(till, product('Soap'))
  // The lines come to 1000 rupees, so the discount is 10,000 cents and its base is fixed at
  // 100,000 cents.
  await discountBill(till, { percent: 10 })
  removeFromCart(till, keyOf('Radio'))
  expect(discount()).toBe(1000)
  // The lines now come to 90,100 rupees, but the base is capped at the 1000 for which the
  // percentage was given.
  changeBill(till, bill => putOnTop(bill, buildQuickItemLine('Fridge', 90_000)))
  expect(discount()).toBe(10_000)
  // A fixed sum takes the place of the percentage, so it does not shrink when the Fridge goes.
  await discountBill(till, { cents: 5000 })
  removeFromCart(till, keyOf('Fridge'))
  expect(discount()).toBe(5000)
})

test('no more is told and remembered than the line loses', async () => {
  setGeneralSettings({ saveDiscountLocally: true })
  addToCart(till, product('Soap'))
  // 500 rupees are asked off a line of 100. Both the message and the remembered discount must use
  // the 100 really taken off.
  await discountLine(till, keyOf('Soap'), { cents: 50_000 })
  expect([toast, getSavedItemDiscount('1')]).toEqual(['Applied Rs. 100 discount to item', 100])
})

test('a charge behind other lines is reached and taken off', () => {
  addToCart(till, product('Soap'))
  changeBill(till, bill => putAtEnd(bill, buildChargeLine('Delivery', 20)))
  // Soap is selected after the scan. The arrow moves on to the charge, and "-" removes it because
  // its quantity is 1.
  moveFocus(till, 'ArrowDown')
  handleKeyboardInput(till, '-')
  expect(lines()).toEqual([['Soap', 1, 100]])
})

test('money that was taken towards an edit goes back when the edit is cancelled', () => {
  addToCart(till, product('Soap'))
  const partialPayments = [{ method: 'cash', amount: 50 }]
  changeBill(till, bill => ({ ...bill, editingSale: { sale_number: 'A1' }, partialPayments }))
  // The payments are read before the reset empties the bill, and the message about them comes
  // after the one for the cancelled edit, so it is the last one heard.
  cancelEdit(till)
  expect([lines(), toast]).toEqual([[], 'Give back to the customer: Rs. 50 by Cash'])
})

test('text stays text where a command makes no sense', () => {
  for (const text of ['3+', '10%', 'GV-']) expect(runCommand(till, text)).toBe(false)
  // Nothing to take off, and no code begins with it.
  expect(runCommand(till, '12-')).toBe(true)
  // With Rice on the bill a command would have a line to work on, so a false below is due to the
  // text itself.
  addToCart(till, product('Rice'))
  // Item codes, typed by hand.
  for (const text of ['GV-', '12A-', '7up+', '4792222222222-', '4792222222222+'])
    expect(runCommand(till, text)).toBe(false)
})

test('a bill that is edited has its goods already, and all its lines of a product count', () => {
  // The eight sold units count as available again for this bill: with the 2 in stock it can have
  // 10. The two lines hold 8 and 1, so one more fits.
  const sold = toCartLine({ product_id: 1, product_name: 'Soap', quantity: 8, unit_price: 100 })
  changeBill(till, bill => putOnTop({ ...bill, editingSale: { items: [{ ...sold }] } }, sold))
  changeBill(till, bill => putAtEnd(bill, toCartLine({ ...sold, cart_item_id: 'other', quantity: 1 })))
  // Eight were sold and two are left.
  expect(addToCart(till, product('Soap'))).toBe(true)
  // The bill now has 9 and 1 units. An eleventh would exceed the 10, although neither line alone
  // does.
  expect(addToCart(till, product('Soap'))).toBe(false)
  expect(lines().map(([, quantity]) => quantity)).toEqual([9, 1])
})

test('a wrong exchange token goes off the bill whole, and takes no goods with it', () => {
  // Two lines share one token. Pressing "-" on one removes both, and the quantity of 2 is not
  // lowered step by step as it would be for goods.
  const returned = { item_code: 'EXCH-RETURN', exchange_token_id: 'EXCH-1', quantity: 2, line_total: -50 }
  addToCart(till, product('Soap'))
  changeBill(till, bill => putAtEnd(bill, toCartLine(returned), toCartLine(returned)))
  moveFocus(till, 'ArrowDown')
  handleKeyboardInput(till, '-')
  expect(lines()).toEqual([['Soap', 1, 100]])
})

test('a cashier gives discounts up to his limit, also before payment', async () => {
  sellWithoutApprover()
  addToCart(till, product('Soap'))
  // On a price of 100 rupees, 1100 cents are 11 percent and 1000 cents are exactly the limit of
  // 10. A negative discount is refused as well, and the accepted one stays.
  expect(await updateCartItemDiscount(till, keyOf('Soap'), 1100)).toBe(false)
  expect(toast).toBe('Discount requires approval')
  expect(await updateCartItemDiscount(till, keyOf('Soap'), 1000)).toBe(true)
  expect(await updateCartItemDiscount(till, keyOf('Soap'), -500)).toBe(false)
  expect(lines()).toEqual([['Soap', 1, 90]])
  expect(await applyBillDiscountGated(till, 1000)).toBe(false)
  // Typed into the totals, past the question.
  till.setState(({ bill }) => ({ bill: { ...bill, discountCents: 5000 } }))
  // The discount was written straight into the state, so no approval was recorded with it. The
  // check before payment has to catch it.
  expect(await ensureCartDiscountsPreApproved(till)).toBe(false)
  till.setState({ rights: owner })
  expect(await ensureCartDiscountsPreApproved(till)).toBe(true)
  // 100 less 10 on the line and 50 on the bill leaves 40 rupees.
  expect(computeBillTotals(till.getState().bill).totalCents).toBe(4000)
})

test('a cashier may give just as many percent as his limit, also where they come to a round sum', async () => {
  setGeneralSettings({ roundBillDiscount: true })
  sellWithoutApprover()
  changeBill(till, bill => putOnTop(bill, buildQuickItemLine('Radio', 150)))
  // Rounding to tens turns both 11 percent (16.50) and 10 percent (15) of 150 into 20 rupees. The
  // first is refused and the second allowed, so the percentage asked for decides, not the 13.3
  // percent that 20 rupees come to.
  expect(await discountBill(till, { percent: 11 })).toBe(false)
  expect(await discountBill(till, { percent: 10 })).toBe(true)
  expect(await ensureCartDiscountsPreApproved(till)).toBe(true)
  expect(computeBillTotals(till.getState().bill).totalCents).toBe(13_000)
})

test('what was approved for some goods is asked for again when there are more of them', async () => {
  addToCart(till, product('Soap'))
  expect(await discountBill(till, { percent: 50 })).toBe(true)
  sellWithoutApprover()
  changeBill(till, bill => putOnTop(bill, buildQuickItemLine('Radio', 900)))
  // The percentage is the same, but it would now take 500 rupees instead of the 50 that were
  // approved.
  expect(await discountBill(till, { percent: 50 })).toBe(false)
  // The first one stands, and a smaller one passes.
  expect(await ensureCartDiscountsPreApproved(till)).toBe(true)
  // 4000 cents are below the 5000 already approved, so nobody has to be asked.
  expect(await discountBill(till, { cents: 4000 })).toBe(true)
  resetBill(till)
  till.setState({ rights: owner })
  addToCart(till, product('Soap'))
  expect(await discountLine(till, keyOf('Soap'), { percent: 100 })).toBe(true)
  sellWithoutApprover()
  expect(await ensureCartDiscountsPreApproved(till)).toBe(true)
  // The approval was given for a line of one unit. A second unit raises the same line, and that
  // approval no longer covers it.
  addToCart(till, product('Soap'))
  expect(await ensureCartDiscountsPreApproved(till)).toBe(false)
})

test('the discount remembered for a product is that of one unit', async () => {
  setGeneralSettings({ saveDiscountLocally: true })
  for (let scan = 0; scan < 5; scan++) addToCart(till, product('Rice'))
  // 50 rupees off five units are 10 for each, so the next single Rice costs 33.34 - 10 = 23.34.
  await updateCartItemDiscount(till, keyOf('Rice'), 5000)
  // A remembered discount is read when a new line is built, not when an existing line is raised,
  // so the bill must be empty first.
  resetBill(till)
  addToCart(till, product('Rice'))
  expect(lines()).toEqual([['Rice', 1, 23.34]])
  // Thirty percent are more than a cashier may give by himself.
  resetBill(till)
  // 10 off 33.34 is about 30 percent. The remembered discount is then dropped whole, not cut down
  // to what is allowed, and no approval is asked for during a scan.
  sellWithoutApprover()
  addToCart(till, product('Rice'))
  expect(lines()).toEqual([['Rice', 1, 33.34]])
})

test('"-" takes off the selected line and selects the next', () => {
  addToCart(till, product('Soap'))
  addToCart(till, product('Rice'))
  // Rice was scanned last and is selected. With a quantity of 1 it is removed, and the selection
  // moves to the first line shown.
  stepSelectedLine(till, -1)
  expect(till.getState().bill.selectedLine).toBe(keyOf('Soap'))
  removeFromCart(till, keyOf('Soap'))
  expect(lines()).toEqual([])
})

test('"-" never takes off a line that nobody sees or means', () => {
  changeBill(till, bill =>
    putOnTop(bill, { ...buildQuickItemLine('Voucher', 500), gift_voucher_code: 'GV-1' }),
  )
  addToCart(till, product('Soap'))
  changeBill(till, bill => ({ ...bill, editingSale: { items: [{ gift_voucher_code: 'GV-1' }] } }))
  selectLine(till, keyOf('Voucher'))
  // The first "-" is refused because the voucher was sold with the saved sale, and the voucher
  // stays selected. The second therefore meets the voucher again instead of taking off the Soap.
  for (const key of '--') handleKeyboardInput(till, key)
  expect([lines().length, toast]).toEqual([2, 'A gift voucher that was sold cannot be taken off its bill.'])

  // While the bill is being checked, "-" must leave both lines in place.
  startRecheck(till)
  handleKeyboardInput(till, '-')
  expect(lines()).toHaveLength(2)
})

test('a photo that waits for its upload stays out of the bill, which would outgrow its storage', async () => {
  await bulkUpsert('products', [
    productRow(4, { product_name: 'Cake', image_url: `data:${'a'.repeat(9000)}` }),
  ])
  // The lookup throws until the catalogue has taken in the new row, and the wait repeats it.
  await vi.waitFor(() => product('Cake'))
  // Forced, since the row names no stock and the test is about the picture alone.
  addToCart(till, product('Cake'), { force: true })
  expect(till.getState().bill.lines[0]?.image).toBeNull()
})
