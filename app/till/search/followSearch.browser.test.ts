/*
 * Checks how typing, Enter, arriving products and a first article change the layers and the
 * results of a till store, with nothing drawn. Where followSearch takes part, the test starts it
 * and then changes the store or the catalogue as the till would. Its stop function goes to
 * onTestFinished, so that no subscription or timer outlives the test.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { shop } from '../../auth/testing'
import { productRow } from '../../data/products/testing'
import { putOnTop } from '../cart/bill'
import { productLine } from '../cart/newLines'
import { catalogue } from '../catalogue/catalogue'
import type { SaleOffer } from '../payment/saleOffer'
import { openLayer } from '../screen/openLayers'
import { changeBill, createTillStore, setSearchText } from '../screen/tillStore'
import { handleKeyboardEnter } from './enter'
import { followSearch } from './followSearch'

test('what is typed for the next customer puts the finished sale away', () => {
  const till = createTillStore({ id: 7, ...shop })
  onTestFinished(followSearch(till))
  till.setState({ layers: [{ name: 'saleComplete', data: {} as SaleOffer }] })
  // The layer closes within this call, in the subscriber, so no timer has to run first.
  setSearchText(till, 's')
  expect(till.getState().layers).toEqual([])
})

test('a scan puts the earlier searches away, which lie over the bill', () => {
  const till = createTillStore({ id: 7, ...shop })
  // followSearch is not started here, so Enter alone has to clear the layers, and before any
  // look-up has answered.
  openLayer(till, 'searchHistory')
  setSearchText(till, '4791234567897')
  handleKeyboardEnter(till)
  expect(till.getState().layers).toEqual([])
})

test('products that arrive between the search and its results are among them', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const till = createTillStore({ id: 7, ...shop })
  onTestFinished(followSearch(till))
  setSearchText(till, 'Product')
  // Runs the search itself. It finds nothing and sets the second timer, which opens the results.
  vi.advanceTimersToNextTimer()

  // A changed version makes showResults search again before it opens the layer; with the old one
  // it would show the empty results.
  vi.spyOn(catalogue, 'version').mockReturnValue(catalogue.version() + 1)
  vi.spyOn(catalogue, 'search').mockReturnValue([productRow(1)])
  vi.advanceTimersToNextTimer()
  expect(till.getState().layers).toMatchObject([{ name: 'searchResults' }])
  expect(till.getState().entry.results).toHaveLength(1)
})

test('a product that arrives does not take the place of the card that Enter would take', () => {
  const subscribe = vi.spyOn(catalogue, 'subscribe')
  const search = vi.spyOn(catalogue, 'search').mockReturnValue([productRow(1), productRow(2)])
  onTestFinished(() => void vi.restoreAllMocks())
  const till = createTillStore({ id: 7, ...shop })
  onTestFinished(followSearch(till))
  // The listener that followSearch gave to the catalogue, so that the test can announce an arrival
  // itself.
  const [change] = subscribe.mock.lastCall ?? []
  till.setState({ layers: [{ name: 'searchResults', data: undefined }] })
  // Fills the results with products 1 and 2. The layer had to be open before, as the listener does
  // nothing without it.
  change?.()
  till.setState(({ entry }) => ({ entry: { ...entry, resultFocus: 1 } }))
  search.mockReturnValue([productRow(3), productRow(1), productRow(2)])
  change?.()
  // Focus 1 stood on product 2, which the new list 3, 1, 2 holds at position 2.
  expect(till.getState().entry.resultFocus).toBe(2)
})

test('a name typed in full marks its own card, not the first that contains it', () => {
  const named = (id: number, product_name: string) => ({ ...productRow(id), product_name })
  vi.spyOn(catalogue, 'search').mockReturnValue([named(1, 'Red Soap'), named(2, 'Soap')])
  onTestFinished(() => void vi.restoreAllMocks())
  const till = createTillStore({ id: 7, ...shop })
  setSearchText(till, 'soap')
  handleKeyboardEnter(till)
  // Two cards are found, so Enter marks one instead of selling. Without the comparison of whole
  // names it would be position 0.
  expect(till.getState().entry.resultFocus).toBe(1)
})

test('the payment before is over with the first article of the next bill, but not where it has failed', () => {
  const till = createTillStore({ id: 7, ...shop })
  onTestFinished(followSearch(till))
  const { billId } = till.getState().bill
  const putSoap = () => changeBill(till, bill => putOnTop(bill, productLine(productRow(1), null)))
  // The bill that the offer belongs to, and whether the offer stays. The same id means that a
  // failed payment has given its bill back.
  for (const [paid, isLeft] of [
    [billId, true],
    ['former', false],
  ] as const) {
    // The offer closes only when a bill goes from no lines to some, so each round has to start
    // empty. The billId stays.
    changeBill(till, bill => ({ ...bill, lines: [] }))
    openLayer(till, 'saleComplete', { billId: paid } as SaleOffer) // nothing else is asked of it
    putSoap()
    expect(till.getState().layers.length > 0).toBe(isLeft)
  }
})
