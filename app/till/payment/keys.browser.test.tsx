/*
 * Fires pointer, mouse and keyboard events at the rendered payment keys, and calls the shortcut
 * functions directly, to pin down when a press pays, how often, and with or without a receipt.
 * Paying and opening the drawer are mocked, so the tests read the outcome from the recorded calls.
 * The store, its bill with one line and the rendered keys are built anew before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { shop } from '../../auth/testing'
import { FALLBACK_METHODS } from '../../data/registers/methodRules'
import { show } from '../../ui/testing'
import { putOnTop } from '../cart/bill'
import { buildQuickItemLine } from '../cart/newLines'
import { openLayer } from '../screen/openLayers'
import { changeBill, createTillStore, setSearchText, type Till } from '../screen/tillStore'
import { PaymentKeys } from './PaymentKeys'
import * as payBill from './payBill'
import * as printing from './printing'
import { pressPaymentShortcut, releasePaymentShortcut } from './shortcuts'

// Replaced whole, so no payment reaches the bill and one test can pay several times with the same
// goods.
vi.mock('./payBill', () => ({ payBill: vi.fn() }))
vi.mock('./printing', async load => ({ ...(await load<object>()), openCashDrawer: vi.fn(async () => {}) }))

let till: Till
const cash = () => page.getByRole('button', { name: 'Cash' })
const payments = () =>
  vi
    .mocked(payBill.payBill)
    .mock.calls.map(([, { method, typed, withReceipt }]) => [method.method_code, typed, withReceipt])
const drawer = () => vi.mocked(printing.openCashDrawer).mock.calls.length
/**
 * Dispatches synchronously: what a handler does at once can be checked on the next line, before
 * any timer has run.
 */
const send = (...types: string[]) => {
  for (const type of types) {
    const Kind = type.startsWith('pointer') ? PointerEvent : MouseEvent
    // A click by a pointer carries its count.
    cash()
      .element()
      .dispatchEvent(new Kind(type, { bubbles: true, cancelable: true, detail: 1 }))
  }
}

beforeEach(() => {
  // The mocks outlive a test, and `drawer()` and `payments()` count their recorded calls.
  vi.clearAllMocks()
  localStorage.clear()
  till = createTillStore({ id: 7, ...shop })
  till.setState({ paymentMethods: FALLBACK_METHODS.slice(0, 2) })
  changeBill(till, latest => putOnTop(latest, buildQuickItemLine('Soap', 100)))
  show(<PaymentKeys till={till} />)
})

test('a tap opens the drawer at once and pays with a receipt, once, whatever events follow it', async () => {
  setSearchText(till, '500')
  send('pointerdown')
  expect([drawer(), payments()]).toEqual([1, []])
  send('pointerup', 'mousedown', 'mouseup', 'click')
  await vi.waitFor(() => expect(payments()).toEqual([['cash', '500', true]]))
  expect(drawer()).toBe(1)
})

test('a key that is held pays without paper, and letting it go adds nothing', async () => {
  send('pointerdown')
  // The key is still down here, so the payment comes from the hold itself and not from the
  // release.
  await vi.waitFor(() => expect(payments()).toEqual([['cash', '', false]]), { timeout: 10_000 })
  send('pointerup', 'click')
  // Gives a payment begun by the release time to show up before the count.
  await new Promise(resolve => setTimeout(resolve, 20))
  expect(payments()).toHaveLength(1)
})

test('sliding off the key pays nothing, and Enter on a focused one pays', async () => {
  send('pointerdown', 'pointercancel', 'pointerup')
  ;(cash().element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}')
  await vi.waitFor(() => expect(payments()).toEqual([['cash', '', true]]))
})

test('a shortcut pays when it comes up, and without paper when it is held', async () => {
  expect(pressPaymentShortcut(till, 'abc', '/')).toBe(false)
  // The comma is read as a decimal point, and the repeat with an empty text must not replace the
  // amount: 12.5 is what gets paid.
  expect(pressPaymentShortcut(till, '12,5', '/')).toBe(true)
  expect(pressPaymentShortcut(till, '', '/')).toBe(true) // it repeats itself
  releasePaymentShortcut(till, 'x')
  expect(payments()).toEqual([])
  releasePaymentShortcut(till, '/')
  releasePaymentShortcut(till, '/')
  expect(payments()).toEqual([['card', '12.5', true]])

  pressPaymentShortcut(till, '', '.')
  await vi.waitFor(() => expect(payments()).toHaveLength(2), { timeout: 10_000 })
  releasePaymentShortcut(till, '.')
  expect([payments()[1], payments().length, drawer()]).toEqual([['cash', '', false], 2, 2])
})

test('without goods there is nothing to pay', async () => {
  changeBill(till, latest => ({ ...latest, lines: [] }))
  await expect.element(cash()).toBeDisabled()
  // A disabled button does not hold back a function call, so the shortcut has to refuse by itself.
  expect(pressPaymentShortcut(till, '500', '.')).toBe(false)
})

test('nothing is paid while goods for the bill are being chosen', async () => {
  openLayer(till, 'allItems')
  await expect.element(cash()).toBeDisabled()
})
