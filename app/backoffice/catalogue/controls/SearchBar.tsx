/*
 * The search field of the products page, with a camera scanner and a mode for booking stock. The
 * text goes into the screen state at once, while the search follows after a pause, on Enter or on
 * a scan. With the mode on, Enter and camera both end in `take`, which opens the stock dialog if
 * exactly one product matches. The paths share one timer, and those that search at once clear it
 * first, or a late search for older text could follow.
 */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { findProductsByCode, searchLocalProducts } from '../../../data/products/tillProducts'
import { createScannerKeys } from '../../../foundation/scannerKeys'
import { Button } from '../../../ui/controls/Button'
import { Icon } from '../../../ui/controls/Icon'
import { IconButton } from '../../../ui/controls/IconButton'
import { box, camera } from '../../../ui/controls/icons'
import { Message } from '../../../ui/form/Message'
import { SearchField } from '../../../ui/form/SearchField'
import { usePageModalHistory } from '../../../ui/layers/usePageModalHistory'
import { ScanDialog } from '../../../ui/pictures/ScanDialog'
import { loadBarcodeScannerLibrary, preloadBarcodeScannerLibrary } from '../../../ui/pictures/scanner/decoder'
import { openStockModal, screenState, search, useScreen } from '../screenState'
import { useProductRights } from '../useProductRights'

const TYPING_PAUSE_MS = 250

/** Finds products by what is typed or scanned. With "Add stock" on, a code opens its product's stock dialog. */
export function SearchBar() {
  const { canEditProducts } = useProductRights()
  const typed = useScreen(state => state.typed)
  // A product's stock dialog is open. The camera pauses meanwhile, so a code still in view is not
  // taken again behind the dialog.
  const isBooking = useScreen(state => state.stockProduct !== null)
  const [wantsStock, setWantsStock] = useState(false)
  const [isCameraOn, setCameraOn] = useState(false)
  const [fault, setFault] = useState('')
  // Made once and kept: a new one at each render would lose the keys gathered so far.
  const [scanner] = useState(createScannerKeys)
  const row = useRef<HTMLDivElement>(null)
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined)
  const field = () => row.current?.querySelector('input')
  // The wish and the right are kept apart, so the mode ends at once if the right to edit is lost.
  const isArmed = wantsStock && canEditProducts
  // What arrived was found after all.
  if (isBooking && fault) setFault('')

  useEffect(preloadBarcodeScannerLibrary, [])
  usePageModalHistory({
    page: 'productsView',
    modalPrefix: 'productsView-ovl-',
    overlayDepth: isCameraOn ? 1 : 0,
    tryDismiss() {
      setCameraOn(false)
      return true
    },
  })

  function type(text: string) {
    setFault('')
    screenState.setState({ typed: text })
    clearTimeout(pause.current)
    // Each key restarts the pause: four letters typed 100 ms apart lead to one search, 250 ms
    // after the last. Emptying the field does not wait.
    pause.current = setTimeout(search, text ? TYPING_PAUSE_MS : 0, text)
  }

  /** A scanned code is that of the goods or none. Of what a hand types, the list below shows what it finds. */
  async function take(code: string, isTyped = false) {
    clearTimeout(pause.current)
    if (!isArmed) return search(code, { isCode: true })
    // Emptied before the look-up: a scanner's next code must not be written behind this one.
    search('')
    // The second match is asked for only to know whether the first is the only one. Typed text
    // goes through the wider search, a scanned code through the look-up by code.
    const [product, another] = await (isTyped ? searchLocalProducts : findProductsByCode)(code)
    if (product && !another) {
      setFault('')
      return openStockModal(product, { isScanned: true })
    }
    // A single match has returned above, so no `another` means nothing was found at all.
    if (!another) setFault('No product found for this barcode.')
    else if (isTyped) setFault('Several products match. Open the one that arrived and press “Stock”.')
    else setFault('Multiple products match this code. Use a unique barcode.')
    // Somebody may have typed or scanned again during the look-up. Their text stays, and the old
    // code is not put back over it.
    if (screenState.getState().typed) return
    search(code)
    // Waits until the field has been drawn with the code, and selects it only if it still stands
    // there. The next scan then replaces it.
    setTimeout(() => field()?.value === code && field()?.select())
  }

  function onKeyDown(event: KeyboardEvent) {
    // Only keys that give one character count; "Shift" and "Enter" have longer names. The times
    // tell the scanner helper how fast they came.
    if (event.key.length === 1) scanner.add(event.key, event.timeStamp)
    // Read from the state and not from `typed`, as a scanner's Enter may come before the last
    // character has been rendered.
    const code = screenState.getState().typed.trim()
    if (event.key !== 'Enter' || !code) return
    event.preventDefault()
    // Null from `end` is taken as typed by hand, which allows the wider search.
    if (isArmed) return void take(code, scanner.end(event.timeStamp) === null)
    clearTimeout(pause.current)
    search(code)
    // The next scan replaces this one.
    field()?.select()
  }

  function toggleStock() {
    // Nothing else turns the mode off, so several deliveries can be scanned one after another.
    setWantsStock(!wantsStock)
    setFault('')
    // A scanner types where the focus is, and its Enter would press this button again.
    field()?.focus()
    field()?.select()
  }

  return (
    <div ref={row} className="grid min-w-0 flex-[1_1_34rem] gap-2">
      <div className="flex items-center gap-2">
        <SearchField
          label="Search products"
          placeholder={
            isArmed ? 'Scan or type what arrived' : 'Search by code, barcode, name... (min 3 characters)'
          }
          className="min-w-0 flex-1 [&_input]:text-ellipsis"
          value={typed}
          onChange={type}
          onKeyDown={onKeyDown}
        />
        {canEditProducts && (
          <Button
            variant={isArmed ? 'accent-soft' : 'quiet'}
            aria-pressed={isArmed}
            title={
              isArmed ? 'Scan barcode (Enter in search or use camera)' : 'Add stock — tap then scan barcode'
            }
            onClick={toggleStock}
          >
            <Icon of={box} />
            <span className="max-sm:sr-only">Add stock</span>
          </Button>
        )}
        <IconButton
          name={isCameraOn ? 'Turn camera off' : 'Scan Barcode'}
          icon={camera}
          variant={isCameraOn ? 'accent-soft' : 'quiet'}
          aria-pressed={isCameraOn}
          onPointerDown={() => loadBarcodeScannerLibrary().catch(() => {})}
          onClick={() => setCameraOn(!isCameraOn)}
        />
      </div>
      <Message isFault onClose={() => setFault('')}>
        {fault}
      </Message>
      {isCameraOn && (
        <ScanDialog
          layout="float"
          paused={isBooking}
          onDetected={code => take(code)}
          onClose={() => setCameraOn(false)}
        />
      )}
    </div>
  )
}
