import { type Product, productIds } from '../../data/products/product'
import { isLowEndDevice } from '../../foundation/performance'
import { catalogue } from '../catalogue/catalogue'
import { readTender } from '../payment/paymentKeys'
import { closeLayer, openLayer } from '../screen/openLayers'
import type { Till, TillState } from '../screen/tillStore'

/** Longer than a scanner waits between two characters, so that nothing is searched for half a code. */
const searchAfterMs = () => (isLowEndDevice() ? 100 : 60)
const OPEN_AFTER_MS = 120

/** Enter takes the card that the arrow keys have reached, also when a new product has moved it. */
function placeIn(results: readonly Product[], { results: former, resultFocus }: TillState['entry']): number {
  if (resultFocus < 0) return resultFocus
  const reached = former[resultFocus]
  if (!reached) return results.length
  const [id] = productIds(reached)
  return results.findIndex(product => productIds(product)[0] === id)
}

/** Finds products for what is typed, and shows them once the typing pauses. */
export function followSearch(till: Till): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let searchedVersion = -1

  function findResults() {
    const { entry } = till.getState()
    searchedVersion = catalogue.version()
    const results = catalogue.search(entry.searchText)
    till.setState({ entry: { ...entry, results, resultFocus: placeIn(results, entry) } })
  }

  function showResults() {
    // A till that has just opened may get its products between the search and this moment.
    if (searchedVersion !== catalogue.version()) findResults()
    openLayer(till, 'searchResults')
  }

  function search() {
    findResults()
    const { entry, bill } = till.getState()
    // Money that the customer hands over is no new item.
    const isTender =
      (bill.lines.length > 0 || bill.customer) && entry.results.length === 0 && readTender(entry.searchText)
    if (isTender) closeLayer(till, 'searchResults')
    else timer = setTimeout(showResults, OPEN_AFTER_MS)
  }

  const stopBill = till.subscribe(({ bill, layers }, former) => {
    const offer = layers.find(({ name }) => name === 'saleComplete')
    const isFirst = bill.lines.length > 0 && former.bill.lines.length === 0
    // The next customer has his first article, unless the payment has failed and its bill is back.
    if (isFirst && offer?.name === 'saleComplete' && offer.data.billId !== bill.billId)
      closeLayer(till, 'saleComplete')
  })
  const stopText = till.subscribe(({ entry, isPaying }, former) => {
    if (entry.searchText === former.entry.searchText) return
    clearTimeout(timer)
    // The next customer is served. Left over the results, that dialog would take the keys and lose a scan.
    // An amount that a failed payment gives back is not typed.
    if (entry.searchText && !isPaying) closeLayer(till, 'saleComplete')
    if (/^\s*([@&]|$)/.test(entry.searchText)) closeLayer(till, 'searchResults')
    else timer = setTimeout(search, searchAfterMs())
  })
  // A product that arrives or sells out while its card is on the screen.
  const stopCatalogue = catalogue.subscribe(() => {
    if (till.getState().layers.some(({ name }) => name === 'searchResults')) findResults()
  })
  return () => {
    clearTimeout(timer)
    stopBill()
    stopText()
    stopCatalogue()
  }
}
