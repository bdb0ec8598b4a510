/*
 * Drives the price rows in a real browser, inside a small form with the same key handling: a scan
 * guard, Enter walking from field to field, and a save callback. Each test opens a fresh store,
 * acts through labels and keys as a person would, and then compares the screen and the store. The
 * stored products supply the figures that are offered. Several tests depend on timing, since long
 * presses, scans and automatic jumps are told apart by milliseconds.
 */
import '../../../ui/ui.css'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { signIn } from '../../../auth/testing'
import { getFieldSettings } from '../../../data/products/form/formSettings'
import { productRow, storeProducts } from '../../../data/products/testing'
import { withoutOfflineDB } from '../../../storage/testing'
import { guardFigures } from '../../../ui/form/guardFigures'
import { show } from '../../../ui/testing'
import { FieldSettingsButton } from '../fieldSettings/FieldSettingsButton'
import { setFormRoot, walkByKey } from '../state/enterOrder'
import { createScanGuard } from '../state/scanGuard'
import { createProductFormStore, ProductFormContext, type ProductFormState } from '../state/store'
import { PriceRows } from './PriceRows'

/**
 * The match is exact because longer labels, such as "Stock quantity suggestions", contain the
 * shorter names.
 */
const field = (name: string) => page.getByLabelText(name, { exact: true })
const button = (name: string) => page.getByRole('button', { name, exact: true })
const pad = (name: string) => page.getByRole('group', { name: `${name} keypad` })
const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

/**
 * Returns the store, so that a test can check raw values next to what is displayed. The scan guard
 * listens in the capture phase and so sees a key before the fields do. The padding leaves room for
 * scrolling.
 */
function open(start: Partial<ProductFormState> = {}, save = () => {}) {
  const form = createProductFormStore(start)
  show(
    <ProductFormContext value={form}>
      <FieldSettingsButton />
      <form
        ref={root => setFormRoot(form, root)}
        style={{ padding: '200px 0 400px' }}
        onKeyDownCapture={createScanGuard(form)}
        onKeyDown={event => walkByKey(form, event, save)}
      >
        <PriceRows />
        <button type="button" data-entry="save">
          Update
        </button>
      </form>
    </ProductFormContext>,
  )
  return form
}

beforeEach(async () => {
  localStorage.clear()
  await withoutOfflineDB()
  signIn()
  await storeProducts(...Array.from({ length: 300 }, (_, n) => productRow(n + 1)))
})

// The stray x is dropped from the typed cost, while its comma is kept as text. A sale price of
// 2,500 over a cost of 1,250 leaves 1,250, a margin of 50%.
test('Enter keeps what was typed, and takes an offered figure only after an arrow', async () => {
  const form = open()
  await expect.element(page.getByPlaceholder('Sale Price (tap for suggestions)')).toBeVisible()
  await field('Stock quantity').click()
  await userEvent.keyboard('1{Enter}1,2x50{Enter}{Enter}')
  await expect.element(field('Sale Price')).toHaveFocus()
  expect(page.getByRole('option').elements()).toHaveLength(16)
  // With nothing selected, the up arrow goes to the last of the 16 options, which then has to be
  // scrolled into view.
  await userEvent.keyboard('{ArrowUp}')
  await expect.element(page.getByRole('option', { selected: true })).toHaveTextContent('Rs. 10')
  await expect.element(page.getByRole('option', { selected: true })).toBeInViewport()
  await userEvent.keyboard('250{ArrowDown}{ArrowDown}{Enter}')
  expect(form.getState()).toMatchObject({ quantity: '1', costPrice: '1,250', sellingPrice: '2500.00' })
  await expect.element(page.getByText('Margin %:')).toHaveTextContent('50.00%')

  await field('Stock quantity').click()
  await page.getByRole('option', { name: '10' }).click()
  // 10 pieces at 1,250 make 12,500. Choosing the quantity has also moved the focus on to the next
  // field.
  await expect.element(field('Total Cost')).toHaveValue('12500.00')
  await expect.element(field('Average Cost')).toHaveFocus()
})

test('Enter walks the cost row as it reads, and a cost in the place of the quantity is questioned', async () => {
  const form = open()
  const question = page.getByText(/^One piece costs less than Rs. 1/)
  await field('Total Cost').click()
  await userEvent.keyboard('15000{Enter}10{Enter}')
  expect(form.getState()).toMatchObject({ quantity: '10', costPrice: '1500.00' })
  await expect.element(question).not.toBeInTheDocument()
  await field('Total Cost').click()
  // Now 10 is spread over 15,000 pieces, far below one rupee each, so the question has to appear.
  await userEvent.keyboard('{Control>}a{/Control}10{Enter}15000{Enter}')
  await expect.element(question).toBeVisible()
})

test('a price that was worked out is typed over, wherever the click falls, and has two decimals', async () => {
  const form = open()
  await field('Average Cost').click()
  await userEvent.keyboard('80')
  await field('Profit %').click()
  await userEvent.keyboard('20')
  // The percentage is a share of the sale price: 80 / (1 - 0.20) = 100. A markup on the cost would
  // have given 96.
  await expect.element(field('Sale Price')).toHaveValue('100.00')
  // The first click lands near the left edge and a second follows, yet the typing must replace the
  // whole figure and not be inserted into it.
  await field('Sale Price').click({ position: { x: 4, y: 8 } })
  await field('Sale Price').click()
  await userEvent.keyboard('120.755')
  // The third decimal is cut off; rounding would have given 120.76.
  expect(form.getState()).toMatchObject({ costPrice: '80', sellingPrice: '120.75' })
})

test('a scan into the price neither changes nor saves it; a typed price is saved', async () => {
  const save = vi.fn()
  // The guard is installed at once, and the function it returns removes it when the test ends.
  onTestFinished(guardFigures(() => {}))
  const form = open({ quantity: '4', costPrice: '80', sellingPrice: '95' }, save)
  const price = field('Sale Price').element() as HTMLInputElement
  // Dispatched key events type nothing by themselves, so the character is inserted by hand, and
  // only if no handler has prevented the key. The time stamp is overridden to set the pace
  // exactly.
  function press(key: string, at: number) {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
    Object.defineProperty(event, 'timeStamp', { value: at })
    if (!price.dispatchEvent(event) || key === 'Enter') return
    price.setRangeText(key, price.value.length, price.value.length, 'end')
    price.dispatchEvent(new InputEvent('input', { bubbles: true }))
  }
  // Thirteen digits and Enter arrive one millisecond apart, from 1000 to 1013, much faster than
  // anyone types.
  for (const [place, key] of [...'4791234567890', 'Enter'].entries()) press(key, 1000 + place)
  expect(save).not.toHaveBeenCalled()
  expect(form.getState().sellingPrice).toBe('95')
  // This Enter comes 987 ms after the scan, so it counts as typed and saves.
  press('Enter', 2000)
  expect(save).toHaveBeenCalledOnce()
})

test('while editing, the average cost opens to a long press only', async () => {
  const form = open({ isEdit: true, costPrice: '80', quantity: '4' })
  await field('Average Cost').click()
  await userEvent.keyboard('5')
  // The short click has not unlocked the field, so the 5 has no effect.
  expect(form.getState().costPrice).toBe('80')
  // 900 ms is well beyond the 550 ms that unlock the field.
  await field('Average Cost').click({ delay: 900 })
  await field('Average Cost').fill('90')
  // The total stays empty although cost and quantity are known, because it is not worked out while
  // editing.
  expect(form.getState()).toMatchObject({ costPrice: '90', totalCost: '' })
})

test('the keypad is switched on in the settings, leads from field to field and gives way to other controls', async () => {
  const form = open({ lastCost: 80 })
  await button('Fields').click()
  await field('Enable on-screen keyboard').click()
  await field('Enable auto jumping').click()
  await field('Cost → Sale / Sale close delay (ms)').click()
  await userEvent.keyboard('1000')
  await field('Stock Qty → Cost delay (ms)').fill('50')
  await button('Move Sales Price up').click()
  await userEvent.keyboard('{Enter}')
  // Changes in the dialog are not stored before Save is pressed.
  expect(getFieldSettings().onScreenKeyboardEnabled).toBe(false)
  await button('Save').click()
  // The 50 ms entered for the quantity is stored as 200, while 1000 is kept as typed.
  expect(getFieldSettings()).toMatchObject({ autoJumpQtyMs: 200, autoJumpPriceMs: 1000 })

  await field('Stock quantity').click()
  await pad('Stock quantity').getByText('4').click()
  // Quantity now leads to the sale price, which was moved up. The pauses stay far below the 1000
  // ms jump delay, so both nines land in the same field.
  for (const key of ['9', '9']) {
    await pause(100)
    await pad('Sale price').getByText(key).click()
  }
  await pause(100)
  await button('Next').click()
  await pause(100)
  await pad('Average cost').getByText('Last 80.00').click()
  await expect.element(pad('Average cost')).not.toBeInTheDocument()
  // 4 pieces at 80 cost 320, and (99 - 80) / 99 is 19.19%.
  expect(form.getState()).toMatchObject({ sellingPrice: '99', totalCost: '320.00', profit: '19.19' })

  await field('Total Cost').click()
  // A tap on the title of the row leads from Total Cost to the next field, whereas the Fields
  // button closes the keypad.
  await page.getByText('COST CALCULATION').click()
  await expect.element(field('Stock quantity')).toHaveFocus()
  await button('Fields').click()
  expect(form.getState().moneyPadField).toBeNull()
  await field('Cost Calculation Row').click()
  await field('Sale Price Calculation Row').click()
  // The rows disappear without Save, and Reset brings them back.
  await expect.element(field('Total Cost')).not.toBeInTheDocument()
  // Without them nothing could be saved.
  await expect.element(field('Stock quantity')).toBeVisible()
  await expect.element(field('Sale Price')).toBeVisible()
  await button('Reset').click()
  await expect.element(field('Total Cost')).toBeInTheDocument()
})
