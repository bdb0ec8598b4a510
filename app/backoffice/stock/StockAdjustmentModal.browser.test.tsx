/*
 * Tests the stock adjustment dialog in a real browser, from the keys pressed to what is stored.
 * Several cases tell a barcode scanner from a person by the time between keys, which the tests set
 * themselves through the time stamps of the events. The others cover weighed goods, notes when the
 * product changes, and adding a photo.
 */
import '../../ui/ui.css'
import { flushSync } from 'react-dom'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { fakeServer, signIn } from '../../auth/testing'
import { getCachedProducts } from '../../data/products/productCache'
import { productRow, storeProducts } from '../../data/products/testing'
import { emitAppEvent } from '../../foundation/events'
import { contents } from '../../storage/commits/testing'
import { withoutOfflineDB } from '../../storage/testing'
import { guardFigures } from '../../ui/form/guardFigures'
import { press, show } from '../../ui/testing'
import { StockAdjustmentModal } from './StockAdjustmentModal'

const button = (name: string) => page.getByRole('button', { name })
const notes = page.getByRole('textbox', { name: 'Notes' })
const dialog = (productId: number, initialNotes?: string) => (
  <StockAdjustmentModal {...{ productId, initialNotes }} onClose={() => {}} />
)

// Clears remembered settings and stored records before each test, so that a notes field switched
// on in one does not show up in the next.
beforeEach(async () => {
  localStorage.clear()
  await withoutOfflineDB()
  fakeServer()
  signIn({ role: 'owner' })
  emitAppEvent('userBranchChanged')
})

test('goods that are weighed are shown to the gram, as they can be removed', async () => {
  await storeProducts(productRow(1, { stock: 0.755 }))
  show(dialog(1))
  await expect.element(page.getByText('Current Stock0.755')).toBeVisible()
})

test.each([
  ['', '24'],
  ['6', '24'],
])(
  'a scan while a tick box has the focus leaves a quantity "%s" that the next one replaces',
  async (typed, next) => {
    // guardFigures returns the function that removes it again. Handing that to onTestFinished
    // takes it away even if the test fails midway, so that it cannot touch the keys of later
    // tests.
    onTestFinished(guardFigures(() => {}))
    await storeProducts(productRow(1))
    show(dialog(1))
    const quantity = page.getByLabelText('Quantity')
    await expect.element(quantity).toHaveValue('1')
    // A clock kept by hand, in milliseconds. With "6" the key is stamped 5200, the scan runs from
    // 7212 to 7356, and the "24" follows at 9556 and 9756: slow, fast, slow, with clear pauses
    // between.
    let at = 5000
    const type = (keys: string, gapMs: number) => {
      for (const key of keys) {
        at += gapMs
        // The focus is looked up anew for each key, since handling the one before may have moved
        // it.
        const { activeElement: focused } = document
        if (focused instanceof HTMLInputElement && focused.type === 'text') press(focused, key, at)
        else {
          const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })
          // The time stamp of an event is set by the browser and cannot be assigned, so a property
          // of the event's own covers it.
          Object.defineProperty(event, 'timeStamp', { value: at })
          // Makes React apply the state change before the next key is sent; otherwise that key
          // could meet an outdated quantity.
          flushSync(() => focused?.dispatchEvent(event))
        }
      }
    }
    await quantity.click()
    type(typed, 200)
    await page.getByLabelText('Add Notes').click()
    at += 2000
    // Thirteen digits 12 ms apart, sent while the tick box has the focus. The quantity must come
    // out unchanged, and the slow digits after it must replace the old figure and not extend it:
    // "6" becomes "24", not "624".
    type('4793333333333', 12)
    await expect.element(quantity).toHaveValue(typed || '1')
    at += 2000
    type(next, 200)
    await expect.element(quantity).toHaveValue(next)
  },
)

test('the sticker of the next article is no quantity of this one', async () => {
  await storeProducts(productRow(1), productRow(26, { item_code: '26' }))
  await getCachedProducts()
  show(dialog(1))
  const quantity = page.getByLabelText('Quantity')
  await expect.element(quantity).toHaveValue('1')
  const field = quantity.element() as HTMLInputElement
  // Stamped 5000, 5005 and 5010, the keys pass for a scan: the quantity stays 1 and nothing is
  // stored. The same keys at 9000, 9150 and 9300 further down count as typing, and 26 pieces are
  // booked.
  for (const [place, key] of ['2', '6', 'Enter'].entries()) press(field, key, 5000 + 5 * place)
  await expect.element(quantity).toHaveValue('1')
  expect((await contents()).stock_movements).toEqual([])
  for (const [place, key] of ['2', '6', 'Enter'].entries()) press(field, key, 9000 + 150 * place)
  await expect.poll(async () => (await contents()).stock_movements).toMatchObject([{ quantity: 26 }])
})

test('what a load list says of one item is not noted for the next', async () => {
  localStorage.setItem('sam_showNotesField', 'true')
  await storeProducts(productRow(1), productRow(2))
  const draw = show(dialog(1, 'Source file: March.xlsx'))
  await notes.fill('Source file: March.xlsx, two broken')
  // Redraws with another product while the first dialog is still up, without closing it in
  // between. That is the case in which an edited note could be carried over.
  draw(dialog(2))
  await expect.element(page.getByRole('dialog', { name: 'Product 2' })).toBeVisible()
  await expect.element(notes).toHaveValue('')
})

test('a new photo joins the only one of an older product', async () => {
  const image_url = '/upload/products/old.png'
  await storeProducts(productRow(1, { image_url }))
  show(dialog(1))
  await button('View product photos').click()
  await button('+ Add more images').click()
  // In place of the device's choice of files.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(() => {})
  await button('Upload').click()
  const canvas = new OffscreenCanvas(8, 8)
  // The result is not needed, but some browsers refuse to turn a canvas into a blob before it has
  // a context.
  canvas.getContext('2d')
  const photo = await canvas.convertToBlob()
  const files = new File([photo], 'tin.png', { type: photo.type })
  await userEvent.upload(document.querySelector('input[type=file]') ?? document.body, files)
  // The older product has just image_url and no list. The stored list must hold both photos, the
  // new one first, so the old picture is not lost.
  await expect
    .poll(async () => (await contents()).products[0]?.product_images)
    .toEqual([expect.stringMatching(/^data:image/), image_url])
})
