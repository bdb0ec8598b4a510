/*
 * Lets the cashier choose among products that share one code. The mark follows the focus: arrow
 * keys and the pointer move the focus, and the focused row sets the position. Enter, a click and
 * the keypad's submit all end in the same function, which refuses a product without stock or else
 * closes the picker and adds the product to the bill. Printable keys are collected meanwhile, so
 * that an Enter ending a scan can be told from one pressed by hand.
 */
import { useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react'
import { formatQuantity, formatRupeesCompact } from '../../../common/money'
import { readNumber } from '../../../common/text/numbers'
import { type Product, productIds } from '../../data/products/product'
import { getProductImageUrls } from '../../data/products/productImageUrls'
import { createScannerKeys } from '../../foundation/scannerKeys'
import { Button } from '../../ui/controls/Button'
import { NOT_SCANNED } from '../../ui/form/fieldScans'
import { Dialog } from '../../ui/layers/Dialog'
import { useLayerKeys } from '../../ui/layers/useLayerKeys'
import { ListRow } from '../../ui/lists/List'
import { Picture } from '../../ui/pictures/Picture'
import { addToCart } from '../cart/operations'
import { catalogue } from '../catalogue/catalogue'
import { showScanFault } from '../screen/feedback'
import type { LayerData } from '../screen/layerNames'
import { closeLayer, takeKeypad } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { LOW_STOCK } from './ResultCard'

const MATCHED = { both: 'Barcode/code', item_code: 'Code', barcode: 'Barcode' }
const STEPS: Record<string, number> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 }
/** The Enter that ended the scan, or the scanner's second one, chooses nothing. */
const SCANNER_ENTER_MS = 200

const stockOf = (product: Product) => readNumber(product.stock) ?? 0

/** Several products have the code, and the till does not guess. */
export function DuplicateBarcodeModal({ till, data }: { till: Till; data: LayerData['sharedCode'] }) {
  // The value goes unused; the subscription draws the picker again when the catalogue changes. The
  // lookup by id then gives the present stock and price, and a product no longer found stays as it
  // was matched.
  useSyncExternalStore(catalogue.subscribe, catalogue.version)
  const products = data.matches.map(product => catalogue.byId(productIds(product)[0]) ?? product)
  const [at, setAt] = useState(0)
  // Kept in state because the keys of one scan can arrive over several drawings and must reach the
  // same collector.
  const [scanner] = useState(createScannerKeys)
  const list = useRef<HTMLUListElement>(null)
  const close = () => closeLayer(till, 'sharedCode')

  function choose(product: Product | undefined) {
    // With an empty list the marked position points at nothing.
    if (!product) return
    // Returns before closing, so another product can still be chosen.
    if (stockOf(product) <= 0) return showScanFault(`${product.product_name || 'Item'} is out of stock`)
    close()
    addToCart(till, product)
  }

  useLayerKeys(list, event => {
    const { key, target, timeStamp, repeat } = event
    const step = STEPS[key]
    if (step) {
      const next = Math.max(0, Math.min(products.length - 1, at + step))
      // Moves the focus only; the row's onFocus then sets the position. The index is right as long
      // as each row holds exactly one button.
      list.current?.querySelectorAll('button')[next]?.focus()
    } else if (key === 'Enter') {
      // The scan is tested first, so its Enter does not press Cancel either. Then an Enter on a
      // button outside the list is left to that button. On a row the delay counts: opened at 5000,
      // an Enter at 5150 does nothing and one at 5200 chooses.
      const isOnRow = target instanceof Node && list.current?.contains(target)
      // The next item's scan would sell the marked product in its place.
      if (scanner.end(timeStamp)) showScanFault(NOT_SCANNED)
      else if (!isOnRow && target instanceof HTMLButtonElement) return
      else if (!repeat && timeStamp - data.openedAt >= SCANNER_ENTER_MS) choose(products[at])
    } else if (key.length === 1) scanner.add(key, timeStamp)
    else return
    // Keeps the browser from also clicking the focused row on Enter, which would choose it in
    // spite of the tests above.
    event.preventDefault()
  })
  // Reads the position and products of the latest drawing, although the effect below runs once for
  // each till.
  const confirm = useEffectEvent(() => choose(products[at]))
  useEffect(
    () => takeKeypad(till, { type() {}, backspace() {}, clear() {}, submit: () => confirm() }),
    [till],
  )

  const footer = (
    <Button variant="quiet" size="lg" onClick={close}>
      Cancel
    </Button>
  )
  return (
    <Dialog title="Multiple products" place="inside" footer={footer} onClose={close}>
      <div className="-mt-2.5 text-sm text-muted [overflow-wrap:anywhere]">
        <p>
          {MATCHED[data.matchType]}: <b className="font-semibold text-ink">{data.code}</b> · {products.length}{' '}
          items
        </p>
        <p>Press Enter twice to add, or click an item:</p>
      </div>
      <ul ref={list} className="-mx-2 grid grid-cols-1">
        {products.map((product, position) => (
          <li
            key={productIds(product)[0]}
            onFocus={() => setAt(position)}
            onPointerMove={event => event.currentTarget.querySelector('button')?.focus()}
          >
            <ListRow
              start={<Picture address={getProductImageUrls(product)[0]} className="size-11 rounded-small" />}
              title={[product.product_name || 'Unnamed Product', product.variant_name]
                .filter(Boolean)
                .join(' · ')}
              note={[product.item_code || 'N/A', product.barcode].filter(Boolean).join(' · ')}
              end={formatRupeesCompact(product.selling_price || product.unit_price)}
              endNote={<Stock count={stockOf(product)} />}
              selected={position === at}
              onClick={() => choose(product)}
            />
          </li>
        ))}
      </ul>
    </Dialog>
  )
}

/**
 * Zero and below is what choose refuses as well; 1 to 10 gets the warning colour.
 */
function Stock({ count }: { count: number }) {
  if (count <= 0) return <span className="text-bad">Out of stock</span>
  return <span className={count <= LOW_STOCK ? 'text-warn' : undefined}>Stock: {formatQuantity(count)}</span>
}
