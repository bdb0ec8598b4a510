/*
 * Offers the actions at the foot of the form and chooses them from two things: what is still
 * missing, and which products of the shop look like the typed one. A match by barcode and price
 * replaces the save button with a pair of choices; a match by name only adds a notice and a stock
 * button beside it. The lookups run over the list already in the form's state, and the save makes
 * its own search again.
 */
import { useMemo } from 'react'
import { readTypedFigure } from '../../../../common/text/typedAmount'
import type { Product } from '../../../data/products/product'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { check } from '../../../ui/controls/icons'
import { useDebounced } from '../../../ui/form/useDebounced'
import { missingIn, NEEDED } from '../state/missing'
import { useProductForm, useProductFormStore } from '../state/store'
import { settleSupplier } from '../supplier/choice'
import {
  describeProductForPicker,
  findMatchingInventoryByBarcodeAndPrice,
  findNamesakes,
  hasPrice,
} from './duplicates'
import { addStockLabel, startAddStock } from './Questions'
import { saveProduct } from './saveProduct'

const WATCH_AFTER_MS = 200
const IN_WORDS = new Intl.ListFormat('en', { type: 'conjunction' })

/** Says what is missing until there is something to save. For goods that the shop has already, it offers more stock instead. */
export function SaveBar() {
  const form = useProductFormStore()
  const state = useProductForm(...NEEDED, 'saving')
  const { isEdit, saving, quantity } = state
  const { matches, namesakes, isOtherPrice } = useMatches()
  // Empty when all is there. The test for matches further down passes then too, since `every`
  // holds for an empty list.
  const missing = missingIn(state)

  const button = (press: () => unknown) => ({
    size: 'lg' as const,
    disabled: saving,
    // The clock is read at the press, since time passing renders nothing anew; until the stored
    // moment a press does nothing.
    onClick: () => Date.now() >= form.getState().saveBlockUntil && press(),
  })
  const addStock = (products: readonly Product[]) =>
    button(async () => {
      // Handed over for later and also called here: a falsy result ends this press, and starting
      // anyway would open the stock dialog with the supplier undecided.
      const start = () => startAddStock(form, products)
      if (await settleSupplier(form, start)) start()
    })
  // More stock of them needs no category.
  if (missing.every(one => one.entry === 'category') && matches.length > 0)
    return (
      // Enter in the last field still saves, and the save then asks which of the two is meant.
      <div data-entry="save" className="pae-fixed-actions pae-fixed-actions--dup">
        <Known sign="Same barcode &amp; sale price in invent" products={matches} />
        <Button variant="quiet" {...button(() => saveProduct(form, { isForced: true }))}>
          Add New Item
        </Button>
        <Button {...addStock(matches)}>{addStockLabel(matches)}</Button>
      </div>
    )
  const destination = state.host.importDraft?.destinationLabel
  return (
    <div className="pae-fixed-actions">
      {/* Before the last figure, whose Enter saves. The name of the product just saved still stands there. */}
      {namesakes.length > 0 && quantity.trim() && (
        <>
          <Known
            sign={`You have this already${isOtherPrice ? ' at another price' : ''}`}
            products={namesakes}
          />
          <Button variant="quiet" {...addStock(namesakes)}>
            {addStockLabel(namesakes)}
          </Button>
        </>
      )}
      {missing.length > 0 ? (
        <p className="px-2 text-muted text-sm">
          To save, enter {IN_WORDS.format(missing.map(one => one.name))}.
        </p>
      ) : (
        <Button data-entry="save" className="max-w-full" {...button(() => saveProduct(form))}>
          <Icon of={check} />
          <span className="py-1.5 whitespace-normal">
            {destination ? `Save ${quantity} to ${destination}` : isEdit ? 'Update' : 'Save'}
          </span>
        </Button>
      )}
    </div>
  )
}

function Known({ sign, products }: { sign: string; products: readonly Product[] }) {
  // One product is described in full, several only counted. Callers show this for a list that is
  // not empty.
  const which =
    products.length > 1
      ? `${products.length} items — pick one for Add Stock`
      : products.map(describeProductForPicker)
  return (
    <p role="status" className="min-w-0 flex-[100_1_240px] px-2 text-sm text-warn [overflow-wrap:anywhere]">
      {sign} · {which}
    </p>
  )
}

function useMatches() {
  const state = useProductForm(
    'isEdit',
    'host',
    'known',
    'enableBarcode',
    'barcode',
    'sellingPrice',
    'productName',
    'variantName',
  )
  const { productName, variantName, enableBarcode } = state
  const barcode = useDebounced(state.barcode, WATCH_AFTER_MS)
  const price = useDebounced(state.sellingPrice, WATCH_AFTER_MS)
  // What was found for an earlier barcode, such as that of the product just saved, says nothing about this one.
  const isSettled = barcode === state.barcode && price === state.sellingPrice
  const isWatched = isSettled && !state.isEdit && !state.host.importDraft
  // With no products to look in, both results come out empty, which hides the notices for an edit,
  // an import or a value still being typed.
  const known = isWatched ? state.known : undefined
  return useMemo(() => {
    // Either an empty code or a price of 0 gives no matches.
    const code = enableBarcode ? barcode : ''
    const sale = readTypedFigure(price) ?? 0
    const typed = { variantName, enableBarcode, barcode, sellingPrice: price }
    // The names are narrowed to those at the typed price if there is one. Of products at 100 and
    // 120, a typed 120 leaves the second and no other price; a typed 130 leaves both, and
    // `isOtherPrice` is true.
    const namesakes = findNamesakes(known?.index.productsNamed(productName) ?? [], typed)
    return {
      matches: findMatchingInventoryByBarcodeAndPrice(known?.products ?? [], code, sale),
      namesakes,
      isOtherPrice: sale > 0 && !namesakes.some(one => hasPrice(one, sale)),
    }
  }, [known, enableBarcode, barcode, price, productName, variantName])
}
