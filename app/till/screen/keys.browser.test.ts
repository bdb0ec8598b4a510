/*
 * Sends key events to the listener of the till's main screen and checks what they do to the bill,
 * the search bar, the layers and the payments. The same characters mean different things by their
 * pace and moment: a burst is an article, slow keys are text, amounts or commands, and keys soon
 * after a payment are left over from it. Each test starts with a new till and six stocked products
 * whose codes contain the signs that are commands when typed. Payments and printing are faked, so
 * a paid bill stays open and its lines can still be compared.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { shop, signIn } from '../../auth/testing'
import { productRow } from '../../data/products/testing'
import { FALLBACK_METHODS } from '../../data/registers/methodRules'
import { bulkUpsert } from '../../storage/database/bulk'
import { withoutOfflineDB } from '../../storage/testing'
import { openLayer as openPageLayer } from '../../ui/layers/layers'
import { catalogue } from '../catalogue/catalogue'
import * as payBill from '../payment/payBill'
import { printLastBill } from '../payment/printing'
import { listenToKeys } from './keys'
import { openLayer } from './openLayers'
import { changeBill, createTillStore, type Till } from './tillStore'

vi.mock('../payment/payBill', () => ({ payBill: vi.fn() }))
vi.mock('../payment/printing', () => ({ printLastBill: vi.fn(), openCashDrawer: vi.fn() }))

let till: Till
const lines = () => till.getState().bill.lines.map(line => [line.product_name, line.quantity])
const typed = () => till.getState().entry.searchText
const layers = () => till.getState().layers.map(({ name }) => name)
/**
 * What was typed as the amount of each payment, in the order of the calls.
 */
const payments = () => vi.mocked(payBill.payBill).mock.calls.map(([, tender]) => tender.typed)

/** A time that is given holds however busy the machine is. */
function press(key: string, target: EventTarget = window, timeStamp?: number) {
  for (const type of ['keydown', 'keyup']) {
    const event = new KeyboardEvent(type, { key, code: `Key ${key}`, bubbles: true, cancelable: true })
    // The time of an event is read-only, so a property of the event's own has to cover it.
    if (timeStamp !== undefined) Object.defineProperty(event, 'timeStamp', { value: timeStamp })
    target.dispatchEvent(event)
  }
}

/** As fast as nobody types. */
function scan(code: string, target?: EventTarget) {
  // There is no wait between the keys, so the whole code and its Enter arrive within one task.
  for (const key of [...code, 'Enter']) press(key, target)
}

/** Longer than a scanner pauses, so that each key stands alone. */
const pause = () => new Promise(resolve => setTimeout(resolve, 70))

async function typeByHand(...keys: string[]) {
  for (const key of keys) {
    press(key)
    await pause()
  }
}

beforeEach(async () => {
  vi.clearAllMocks()
  localStorage.clear()
  await withoutOfflineDB()
  signIn()
  // Slash, point, minus, percent and plus are in here on purpose: a scan that was read as typing
  // would pay, change a quantity or give a discount.
  const codes = ['4791234567890', '100/25', '100.25', '1234-5678', '50%50', '7+7+7']
  await bulkUpsert(
    'products',
    codes.map((barcode, index) => productRow(index + 1, { barcode, product_name: barcode, stock: 500 })),
  )
  const stopCatalogue = catalogue.start(shop)
  // A scan before the catalogue has loaded would not find its article in memory, so the keys are
  // connected only after this.
  await vi.waitFor(() => expect(catalogue.all()).toHaveLength(codes.length), { timeout: 10_000 })
  till = createTillStore({ id: 7, ...shop })
  till.setState({ paymentMethods: FALLBACK_METHODS, register: { isOpen: true, session: null } })
  const stopKeys = listenToKeys(till)
  onTestFinished(() => {
    stopKeys()
    stopCatalogue()
    till.end()
  })
})

test('scans in a row all arrive, whatever characters their codes have, and none is a command or a payment', async () => {
  const codes = ['4791234567890', '100/25', '100.25', '1234-5678', '50%50', '7+7+7']
  // 30 scans without a pause: six lines of five pieces each, with the article scanned last on top.
  for (let round = 0; round < 5; round++) for (const code of codes) scan(code)
  await pause()
  expect(lines()).toEqual(codes.toReversed().map(code => [code, 5]))
  expect([typed(), layers(), payments(), till.getState().bill.discountCents]).toEqual(['', [], [], 0])
})

test('a scan arrives while a button has the focus, and after text that was left in the bar', async () => {
  const button = document.createElement('button')
  const click = vi.fn()
  button.onclick = click
  document.body.append(button)
  onTestFinished(() => button.remove())
  scan('4791234567890', button)
  await typeByHand('s', 'o')
  // The letters left in the bar neither spoil the code nor stay behind: the second scan raises the
  // same line to 2 and empties the bar.
  scan('4791234567890')
  expect(lines()).toEqual([['4791234567890', 2]])
  expect([typed(), click.mock.calls]).toEqual(['', []])
})

test('an article whose scanner sent no Enter is sold with the next one', async () => {
  for (const key of '4791234567890') press(key)
  // Long enough for the digits to stand as a code of their own. Joined with the next scan they
  // would be a code that no product has.
  await new Promise(resolve => setTimeout(resolve, 600))
  scan('1234-5678')
  expect(lines()).toEqual([
    ['1234-5678', 1],
    ['4791234567890', 1],
  ])
  expect(typed()).toBe('')
})

test('the rest of a code that a closing window has begun to take sells nothing', async () => {
  const close = openPageLayer({})
  for (const key of '88') press(key)
  close()
  // Together with the 88 that went to the closing window this is one burst of 15 digits. Its last
  // 13 are a stocked code, but what came before them makes it incomplete, so it must not sell. The
  // next scan stands alone and does.
  scan('4791234567890')
  expect([lines(), typed()]).toEqual([[], ''])
  scan('4791234567890')
  expect(lines()).toEqual([['4791234567890', 1]])
})

test('what was left in the bar is no part of the next code', async () => {
  const missed: unknown[] = []
  const hear = (event: Event) => missed.push((event as CustomEvent).detail.barcode)
  window.addEventListener('posToast:show', hear)
  onTestFinished(() => window.removeEventListener('posToast:show', hear))
  // The toast carries a barcode to whoever may create items, and that barcode shows which
  // characters were taken as the code.
  till.setState({ rights: { isOwnerOrAdmin: true, hasPermission: () => true } })
  await typeByHand('5')
  // No hand takes up a scanner sooner.
  await new Promise(resolve => setTimeout(resolve, 500))
  // Nor does it become one by a pause of the scanner.
  await typeByHand(...'4791')
  // 4791 and 234567897 make 4791234567897, without the 5. No product has this code, so it turns up
  // in the toast and not on the bill.
  scan('234567897')
  await expect.poll(() => missed, { timeout: 10_000 }).toEqual(['4791234567897'])

  // But a scanner may pause.
  for (const [former, code] of [
    ['EXCH-', '260102-0012'],
    ['4795', '555555554'],
  ] as const) {
    // The first part comes with 70 ms after each key and the rest at once. Both belong to the
    // code, unlike the 5 above, which was followed by half a second of silence.
    await typeByHand(...former)
    scan(code)
    await expect.poll(() => missed.at(-1), { timeout: 10_000 }).toBe(former + code)
  }

  // Also before its last character.
  await typeByHand('5')
  await new Promise(resolve => setTimeout(resolve, 500))
  // Twelve digits, a pause, then the thirteenth with Enter: the last digit must not be taken for a
  // code of its own.
  for (const key of '479655555555') press(key)
  await pause()
  scan('6')
  await expect.poll(() => missed.at(-1), { timeout: 10_000 }).toBe('4796555555556')

  // Nor of a new article's or a token's, however soon it comes.
  for (const code of ['4796555555557', 'EXCH-260102-0013']) {
    // Only 70 ms lie between the 5 and the scan here, so the pause alone cannot separate them as
    // it did above.
    await typeByHand('5')
    scan(code)
    await expect.poll(() => missed.at(-1), { timeout: 10_000 }).toBe(code)
  }

  // Nor of one that comes as slowly as a hand types.
  await typeByHand('5')
  await new Promise(resolve => setTimeout(resolve, 500))
  // At 70 ms a key the whole code is as slow as typing, yet the stocked one is sold and the
  // unknown one below is reported in full, both without the 5.
  await typeByHand(...'4791234567890', 'Enter')
  expect(lines()).toEqual([['4791234567890', 1]])
  await typeByHand('5')
  await new Promise(resolve => setTimeout(resolve, 500))
  await typeByHand(...'4797777777777', 'Enter')
  await expect.poll(() => missed.at(-1), { timeout: 10_000 }).toBe('4797777777777')
})

test('a scanner may pause within a code, also while the products are not in memory yet', async () => {
  // Memory finds nothing, so the sale has to come from a slower lookup, which is why the lines are
  // polled.
  vi.spyOn(catalogue, 'byCode').mockReturnValue({ matches: [], matchType: 'both' })
  onTestFinished(() => void vi.restoreAllMocks())
  await typeByHand('4', '7')
  scan('91234567890')
  await expect.poll(lines, { timeout: 10_000 }).toEqual([['4791234567890', 1]])
})

test('"Item not found" is told as a failure, until the next good scan', async () => {
  const heard: unknown[] = []
  // The event that hides a toast has no detail, so it is recorded as the word "hidden".
  const hear = (event: Event) => heard.push(event instanceof CustomEvent && (event.detail ?? 'hidden'))
  for (const name of ['posToast:show', 'posToast:hide']) {
    window.addEventListener(name, hear)
    onTestFinished(() => window.removeEventListener(name, hear))
  }
  scan('0000000000000')
  await expect
    .poll(() => heard, { timeout: 10_000 })
    .toMatchObject([{ message: 'Item not found', isFault: true }])
  scan('4791234567890')
  scan('4791234567890')
  // Two good scans give one "hidden": the first takes the fault off the screen, and after that
  // there is none left to hide.
  expect(heard.slice(1)).toEqual(['hidden'])
})

test('a new item is offered for what nobody knows, which is a code only if it was scanned', async () => {
  const offered: unknown[] = []
  const hear = ({ detail }: CustomEventInit) => offered.push([detail.barcode, detail.isScanned])
  window.addEventListener('posToast:show', hear)
  onTestFinished(() => window.removeEventListener('posToast:show', hear))
  till.setState({ rights: { isOwnerOrAdmin: true, hasPermission: () => true } })
  await typeByHand(...'7UP', 'Enter')
  await expect.poll(() => offered, { timeout: 10_000 }).toEqual([['7UP', false]])
  scan('SKU-12')
  await expect.poll(() => offered.at(-1), { timeout: 10_000 }).toEqual(['SKU-12', true])
})

test('Enter takes the only product that the typed text finds, and of several marks the first', async () => {
  const names = ['Rice 5kg', 'Soap Bar', 'Soap Dish']
  await bulkUpsert(
    'products',
    names.map((product_name, index) => productRow(index + 11, { product_name, stock: 50 })),
  )
  // The six products from the setup and these three.
  await vi.waitFor(() => expect(catalogue.all()).toHaveLength(9), { timeout: 10_000 })
  await typeByHand(...'rice', 'Enter')
  expect([lines(), typed()]).toEqual([[['Rice 5kg', 1]], ''])
  // A figure may be money: it sells nothing at the first press either.
  for (const [text, product] of Object.entries({ soap: 'Soap Bar', 7890: '4791234567890' })) {
    const sold = lines()
    await typeByHand(...text, 'Enter')
    // The first Enter only opens the results and keeps the text. The second one sells the marked
    // product and clears both.
    expect([lines(), typed(), layers()]).toEqual([sold, text, ['searchResults']])
    await typeByHand('Enter')
    expect([lines(), typed(), layers()]).toEqual([[[product, 1], ...sold], '', []])
  }
})

test('a second Enter of the scanner presses nothing and opens no payment, a later one does', async () => {
  const button = document.createElement('button')
  document.body.append(button)
  onTestFinished(() => button.remove())
  scan('4791234567890', button)
  const second = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
  button.dispatchEvent(second)
  // A prevented default is what keeps the focused button from being pressed by this Enter.
  expect(second.defaultPrevented).toBe(true)
  // One that is as slow as a hand.
  await typeByHand(...'1234-5678', 'Enter')
  // This Enter comes about 70 ms after the one that sold the article and is still taken for its
  // echo. The one after another 250 ms is a wish to pay.
  press('Enter')
  expect([lines().length, layers()]).toEqual([2, []])
  await new Promise(resolve => setTimeout(resolve, 250))
  press('Enter')
  expect(layers()).toEqual(['payment'])
})

test('typed by hand, signs act at once and amounts pay', async () => {
  scan('4791234567890')
  // The 3 is added to the piece already there: 1 + 3 = 4.
  await typeByHand('3', '+')
  await vi.waitFor(() => expect([lines(), typed()]).toEqual([[['4791234567890', 4]], '']))
  // With an empty bar these signs have no figure to work on, so the quantity stays 4.
  await typeByHand('-', '=')
  expect(lines()).toEqual([['4791234567890', 4]])
  await typeByHand('5', '0', '0', '.')
  expect([payments(), typed()]).toEqual([['500'], ''])
})

// Each case gives the keys and then the payments expected from them, as method and typed amount.
// The point ends a cash amount and the slash a card amount, but a point may also begin the cents.
// So 26. counts as cash only after a wait or when something follows that is not cents, and 26.50/
// is one card payment. An empty amount stands for the rest.
test.each<[string, string[], [string, string][]]>([
  ['the sum with its cents', ['26.50/'], [['card', '26.50']]],
  [
    'most of it, and at once the rest',
    ['26./'],
    [
      ['cash', '26'],
      ['card', ''],
    ],
  ],
  [
    'two parts',
    ['20.640/'],
    [
      ['cash', '20'],
      ['card', '640'],
    ],
  ],
  ['most of it', ['26.', 'wait'], [['cash', '26']]],
  ['most of it, and at once the next article', ['26.', 'scan'], [['cash', '26']]],
  ['a step back', ['26.', 'Backspace', 'wait'], []],
])('of Rs 26.50, %s', async (_, keys, paid) => {
  for (let piece = 0; piece < 4; piece++) scan('4791234567890')
  // Takes Rs 13.50 off the four pieces, which leaves the Rs 26.50 of the title.
  changeBill(till, bill => ({ ...bill, discountCents: 1350 }))
  for (const part of keys) {
    // Backspace is the name of one key, while other parts are split into their characters.
    if (part === 'wait') await new Promise(resolve => setTimeout(resolve, 600))
    else if (part === 'scan') scan('100/25')
    else await typeByHand(...(part === 'Backspace' ? [part] : part))
  }
  const payments = vi.mocked(payBill.payBill).mock.calls
  expect(payments.map(([, { method, typed }]) => [method.method_code, typed])).toEqual(paid)
  // The faked payment leaves the paid line in place, so an article scanned afterwards makes it
  // two. Its slash must not pay by card either.
  expect(lines()).toHaveLength(keys.includes('scan') ? 2 : 1)
})

test.each(['asha', '@0771'])(
  '%s that came right after a payment is missed aloud, however late Enter comes',
  async who => {
    const heard = vi.fn()
    window.addEventListener('posToast:show', heard)
    onTestFinished(() => window.removeEventListener('posToast:show', heard))
    openLayer(till, 'saleComplete', {} as never)
    await typeByHand(...who)
    // The Enter comes more than two seconds after the text, but what counts is that the text began
    // right after the payment.
    await new Promise(resolve => setTimeout(resolve, 2_200))
    press('Enter')
    expect(heard.mock.calls[0]?.[0].detail.message).toContain(`${who} came right after the payment`)
  },
)

test('keys left over from a payment do nothing, and a scan among them serves the next customer', async () => {
  openLayer(till, 'saleComplete', {} as never) // Its content is nothing to the keys.
  press('7')
  press('Enter')
  await pause()
  expect([lines(), typed(), layers()]).toEqual([[], '', ['saleComplete']])
  // The scan closes the dialog of the finished sale and starts the next bill. The Enter behind it
  // must not open the payment for that bill.
  scan('4791234567890')
  press('Enter')
  await pause()
  expect([lines(), typed(), layers()]).toEqual([[['4791234567890', 1]], '', []])
  openLayer(till, 'saleComplete', {} as never)
  for (const key of '47912345') press(key)
  // A scanner may pause.
  await pause()
  // Both halves make one code although the first came while the dialog was open, so the quantity
  // goes from 1 to 2.
  scan('67890')
  expect(lines()).toEqual([['4791234567890', 2]])
  // A short code of the shop's own stickers may also be an amount that a hand has left over.
  const goods = { 26: 'Tea', 27: 'Salt' }
  const rows = Object.entries(goods).map(([item_code, product_name]) =>
    productRow(Number(item_code), { item_code, product_name }),
  )
  await bulkUpsert('products', rows)
  await vi.waitFor(() => expect(catalogue.byCode('27').matches).toHaveLength(1), { timeout: 10_000 })
  openLayer(till, 'saleComplete', {} as never)
  const heard: unknown[] = []
  const hear = (event: Event) => heard.push((event as CustomEvent).detail.message)
  window.addEventListener('posToast:show', hear)
  onTestFinished(() => window.removeEventListener('posToast:show', hear))
  // Typed by hand, 26 and 27 sell nothing although both are codes of goods. The second message
  // names both, so that neither is lost unnoticed.
  await typeByHand('2', '6', 'Enter')
  await typeByHand('2', '7', 'Enter')
  const told = ['26', '26 and 27'].map(codes =>
    expect.stringContaining(`${codes} came right after the payment`),
  )
  expect([lines().length, heard]).toEqual([1, told])
  // The same 26 as a burst is a sticker and sells the tea.
  scan('26')
  expect(lines()).toEqual([
    ['Tea', 1],
    ['4791234567890', 2],
  ])
  scan('4791234567890')
  scan('26')
  press('Enter')
  expect([lines()[0], layers()]).toEqual([['Tea', 2], []])
  scan('4791234567890')
  // The next bill has begun, and its quantity is nothing left over.
  await typeByHand('3', '+')
  expect(lines()[0]).toEqual(['4791234567890', 7])
  // Of a bill's number, the end alone is another article.
  for (const key of '#1') press(key)
  await new Promise(resolve => setTimeout(resolve, 100))
  scan('7890')
  expect(lines()[0]).toEqual(['4791234567890', 7])
  // A short code is one also after a figure that was left in the bar.
  await typeByHand('1')
  await new Promise(resolve => setTimeout(resolve, 500))
  // Joined with the 1 it would be 126. The half second before it keeps the two apart, and the 1 is
  // dropped.
  scan('26')
  expect([lines()[0], typed()]).toEqual([['Tea', 3], ''])
})

test.each(['17', '#7'])(
  '%s, typed across the end of that time, is told whole and sells no other article',
  async code => {
    const codes = { 7: 'Nail', 17: 'Soap' }
    const rows = Object.entries(codes).map(([item_code, product_name]) =>
      productRow(Number(item_code), { item_code, product_name, stock: 50 }),
    )
    await bulkUpsert('products', rows)
    await vi.waitFor(() => expect(catalogue.byCode('17').matches).toHaveLength(1), { timeout: 10_000 })
    const heard: unknown[] = []
    const hear = (event: Event) => heard.push((event as CustomEvent).detail.message)
    window.addEventListener('posToast:show', hear)
    onTestFinished(() => window.removeEventListener('posToast:show', hear))
    openLayer(till, 'saleComplete', {} as never)
    // Events take their time from the same clock, so the keys can be placed exactly after the
    // payment without waiting.
    const paidAt = performance.now()
    const pressAt = (ms: number, key: string) => press(key, window, paidAt + ms)
    // With one finger.
    for (const [index, key] of [...code, 'Enter'].entries()) pressAt(1900 + 600 * index, key)
    expect([lines(), heard]).toEqual([[], [expect.stringContaining(`${code} came right after`)]])
    // Typed again well after the payment, 17 sells the soap. #7 still sells nothing, as it is not
    // the code 7.
    for (const [index, key] of [...code, 'Enter'].entries()) pressAt(4000 + 200 * index, key)
    expect(lines()).toEqual(code === '17' ? [['Soap', 1]] : [])
  },
)

test('whoever types again what came too soon after a payment is heard', async () => {
  openLayer(till, 'saleComplete', {} as never)
  const paidAt = performance.now()
  // The first round comes too soon and is dropped, the second is kept. The bar must hold "te", not
  // "tete".
  for (const ms of [1500, 2900]) {
    press('t', window, paidAt + ms)
    press('e', window, paidAt + ms + 100)
  }
  await pause()
  expect(typed()).toBe('te')
})

test('a function key that is held prints one receipt', () => {
  // One real press and two repeats, as the keyboard sends them while the key is down.
  for (const repeat of [false, true, true])
    window.dispatchEvent(new KeyboardEvent('keydown', { key: 'F2', repeat, cancelable: true }))
  expect(printLastBill).toHaveBeenCalledOnce()
})

test('Escape takes away the top thing only, and never the bill', async () => {
  scan('4791234567890')
  await typeByHand('s')
  openLayer(till, 'saleComplete', {} as never) // Its content is nothing to the keys.
  press('Escape')
  // One Escape closes the dialog and leaves the text, the next clears the text, and the third
  // finds nothing to take away and leaves the bill alone.
  expect([layers(), typed()]).toEqual([[], 's'])
  press('Escape')
  press('Escape')
  expect([typed(), lines()]).toEqual(['', [['4791234567890', 1]]])
})

test('a function key that is held or pressed over a dialog does nothing more, neither here nor in the browser', () => {
  // dispatchEvent returns false when a listener prevented the default, so true means that the
  // browser still gets the key.
  const hold = (key: string, repeat = false) =>
    window.dispatchEvent(new KeyboardEvent('keydown', { key, repeat, cancelable: true }))
  const isLeftToBrowser = [hold('F3'), hold('F3', true)]
  expect(layers()).toEqual(['heldBills'])
  onTestFinished(openPageLayer({}))
  // Over the open layer F5 does nothing in the till and must not reload the page either, while F12
  // stays with the browser.
  isLeftToBrowser.push(hold('F5'), hold('F12'))
  expect([layers(), isLeftToBrowser]).toEqual([['heldBills'], [false, false, false, true]])
})
