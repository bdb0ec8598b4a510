/*
 * Drives the entry sheets in a real browser against a real till store and checks the bill that
 * results. Input comes in two ways: through the till's keypad handler and through true keyboard
 * events, which must work together in one form. Each test starts with cleared storage, a new store
 * and a bill holding one Soap at Rs 1234, the base of the sums below.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { useStore } from 'zustand'
import { shop, signIn } from '../../auth/testing'
import { getLocalProducts } from '../../data/products/tillProducts'
import { withoutOfflineDB } from '../../storage/testing'
import { show } from '../../ui/testing'
import { emptyBill, putOnTop } from '../cart/bill'
import { buildQuickItemLine } from '../cart/newLines'
import { handleKeyboardInput } from '../cart/typing'
import { catalogue } from '../catalogue/catalogue'
import { closeLayer, openLayer } from '../screen/openLayers'
import { changeBill, createTillStore, type Till } from '../screen/tillStore'
import { AddChargesModal } from './AddChargesModal'
import { AddNewItemModal } from './AddNewItemModal'
import { BillDiscountPopup } from './BillDiscountPopup'
import { applyCustomValue } from './customValue'

let till: Till

function Layers() {
  // Draws the first open layer only, so with two open the second appears once the first is closed.
  const [layer] = useStore(till, state => state.layers)
  if (layer?.name === 'newItem') return <AddNewItemModal till={till} data={layer.data} />
  if (layer?.name === 'charges') return <AddChargesModal till={till} data={layer.data} />
  return layer?.name === 'billDiscount' ? <BillDiscountPopup till={till} /> : null
}

const bill = () => till.getState().bill
const lines = () => bill().lines.map(line => [line.product_name, line.line_total])
/**
 * Sends one key at a time, past the browser's keyboard events. The target is set when a field gets
 * the focus, so the tests wait for that before they type.
 */
const keypad = (keys: string) => {
  for (const key of keys) handleKeyboardInput(till, key)
}
/**
 * Polls, because a sheet closes only after its asynchronous work is done.
 */
const closes = () => expect.poll(() => till.getState().layers, { timeout: 10_000 }).toEqual([])

beforeEach(async () => {
  vi.restoreAllMocks()
  localStorage.clear()
  await withoutOfflineDB()
  signIn()
  onTestFinished(catalogue.start(shop))
  till = createTillStore({ id: 7, ...shop })
  // Without the right to add items, handleCreateNewProduct would refuse the new product.
  till.setState({ rights: { isOwnerOrAdmin: true, hasPermission: () => true } })
  changeBill(till, latest => putOnTop(latest, buildQuickItemLine('Soap', 1234)))
  // Layers reads the shared till when it renders, so the store has to be in place first.
  show(<Layers />)
})

test('a new product is made with keypad and Enter alone, once, and sold at once', async () => {
  openLayer(till, 'newItem', { product_name: 'Tea', barcode: '479', add_to_inventory: true })
  await expect.element(page.getByLabelText('Sale Price *')).toHaveFocus()
  keypad('50.5')
  // The first Enter leads from price to cost, the second to the barcode, the third submits. The
  // fourth is one too many and must not make another product.
  await userEvent.keyboard('{Enter}40{Enter}{Enter}{Enter}')
  await closes()
  expect(lines()).toEqual([
    ['Tea', 50.5],
    ['Soap', 1234],
  ])
  expect(await getLocalProducts()).toMatchObject([{ product_name: 'Tea', average_cost: 40, barcode: '479' }])

  openLayer(till, 'newItem', {})
  // The chip restores the inventory switch as well, without which there would be no barcode field
  // to check.
  await page.getByRole('button', { name: 'Tea Rs. 50.50' }).click()
  await expect.element(page.getByLabelText('Barcode')).toHaveValue('479')
  // It is a product by now, and no second one is made.
  await page.getByRole('button', { name: 'Create & Add' }).click()
  await closes()
  // The known product is sold again, so its line grows to 2 * 50.5 = 101.
  expect(lines()).toEqual([
    ['Tea', 101],
    ['Soap', 1234],
  ])
  expect(await getLocalProducts()).toHaveLength(1)
})

test('a discount is the same in percent and in rupees', async () => {
  openLayer(till, 'billDiscount')
  await expect.element(page.getByLabelText('Amount')).toHaveFocus()
  keypad('12')
  // 12 percent of 1234 is 148.08, rounded to 150, and 150 / 1234 is 12.16 percent.
  await expect.element(page.getByText('≈ 12.16% of bill after round')).toBeVisible()
  keypad('-')
  await expect.element(page.getByLabelText('Amount')).toHaveValue('148.08')
  await userEvent.keyboard('{Enter}')
  await closes()
  // The minus key has switched to rupees, where nothing is rounded, so the exact 148.08 is
  // applied.
  expect(bill().discountCents).toBe(14_808)
})

test('a charge goes to the end of the bill; the tax counts once it is applied', async () => {
  // Stored before the sheet opens, so that the name is offered as a button.
  localStorage.setItem('tavro_recent_charge_names', '["Delivery"]')
  openLayer(till, 'charges', { field: 'name' })
  await page.getByRole('button', { name: 'Delivery' }).click()
  keypad('200')
  await userEvent.keyboard('{Enter}')
  await closes()
  expect(lines().at(-1)).toEqual(['Charge: Delivery', 200])

  openLayer(till, 'charges', { field: 'tax' })
  await expect.element(page.getByLabelText('Tax (Rs.)')).toHaveFocus()
  keypad('0.05')
  await page.getByRole('button', { name: 'Cancel' }).click()
  await closes()
  // A tax typed and then cancelled must leave the bill as it was.
  expect(bill().taxCents).toBe(0)

  openLayer(till, 'charges', { field: 'tax' })
  await page.getByLabelText('Tax (Rs.)').click()
  await userEvent.keyboard('0.05{Enter}')
  await closes()
  expect(bill().taxCents).toBe(5)
  // A sheet that goes away gives the keypad back, or the next keys would go to a field that is no
  // longer there.
  expect(till.getState().entry.keypadTarget).toBeNull()
})

test('no bar code becomes a price or a charge', async () => {
  openLayer(till, 'charges', { field: 'name' })
  await page.getByLabelText('Charge Name').fill('Delivery')
  await page.getByLabelText('Amount (Rs.)').fill('4790000000011')
  await page.getByRole('button', { name: 'Add Charge & Apply' }).click()
  // With the charge now valid, the tax holds the bar code. The sheet must apply neither, so the
  // charge of 200 stays off the bill too.
  await page.getByLabelText('Amount (Rs.)').fill('200')
  await page.getByLabelText('Tax (Rs.)').fill('4790000000011')
  await page.getByRole('button', { name: 'Add Charge & Apply' }).click()
  await expect.element(page.getByLabelText('Amount (Rs.)')).toBeVisible()
  openLayer(till, 'newItem', { product_name: 'Tea' })
  closeLayer(till, 'charges')
  await page.getByLabelText('Sale Price *').fill('4790000000011')
  await page.getByRole('button', { name: 'Add to Cart' }).click()
  await expect.element(page.getByLabelText('Sale Price *')).toBeVisible()
  expect([lines(), bill().taxCents]).toEqual([[['Soap', 1234]], 0])
})

test('the keypad types into the open form also while a name is being entered, and never behind it', async () => {
  openLayer(till, 'charges', { field: 'name' })
  await expect.element(page.getByLabelText('Charge Name')).toHaveFocus()
  // The focus is on a text field, so the keypad aims at the first figure of the form. The minus
  // must not take goods off the bill, nor does it stay in the amount.
  keypad('-5')
  await expect.element(page.getByLabelText('Amount (Rs.)')).toHaveValue('5')
  await userEvent.keyboard('{Enter}')
  // Refused: a charge has a name.
  await expect.element(page.getByLabelText('Amount (Rs.)')).toBeVisible()
  expect([lines(), till.getState().entry.searchText]).toEqual([[['Soap', 1234]], ''])
})

// The bill is 100000 cents: "10%" takes 10000, a bare "10" means ten rupees or 1000 cents, and
// "150%" is refused.
test.each([
  ['10%', 10_000],
  ['10', 1000],
  ['150%', 0],
])('a key of the shop with the value %s takes %d cents off a thousand rupees', async (value, cents) => {
  changeBill(till, () => ({
    ...putOnTop(emptyBill(), buildQuickItemLine('Radio', 1000)),
    selectedLine: null,
  }))
  await applyCustomValue(till, value)
  expect(bill().discountCents).toBe(cents)
})

test.each([
  ['charges', { field: 'name' }, 'Charge Name'],
  ['newItem', {}, 'Product Name *'],
  ['billDiscount', undefined, 'Amount'],
] as const)('a press beside %s closes it only while nothing is typed there', async (name, data, label) => {
  // Without its styles it leaves no room beside it.
  const pressBeside = () =>
    document.querySelector('.bg-scrim')?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  till.setState({ layers: [{ name, data }] as ReturnType<Till['getState']>['layers'] })
  await page.getByLabelText(label, { exact: true }).click()
  await userEvent.keyboard('10')
  pressBeside()
  await expect.element(page.getByLabelText(label, { exact: true })).toHaveValue('10')
  // Deleting the text restores the opening value. The sheet compares values and does not remember
  // that something was typed, so the next press closes it.
  await userEvent.keyboard('{Backspace}{Backspace}')
  pressBeside()
  await closes()
})
