/*
 * Shows the row of checkboxes that switch parts of the product form on and off. Plain chips write
 * one value to the form store, and the two that affect prices go through priceChange. The barcode
 * and warranty chips also keep local state for a dialog of their own, while their results go to
 * the store. Other components read the same store and show or hide their fields by it.
 */
import { lazy, type ReactNode, Suspense, useState } from 'react'
import { flushSync } from 'react-dom'
import { showToast } from '../../../foundation/events'
import { isHandheldDevice } from '../../../foundation/isHandheldDevice'
import { Kbd } from '../../../ui/controls/Kbd'
import { setImagesMode } from '../photos/newPhotos'
import { priceChange } from '../prices/priceRules'
import { findEntry, focusEntry } from '../state/enterOrder'
import { noNeedSticker } from '../state/memory'
import { useProductForm, useProductFormStore } from '../state/store'
import { WarrantyPopup } from '../WarrantyPopup'

/**
 * Loaded when a scan first opens, so the form does not wait for the scanner's code. lazy wants a
 * default export and the module has a named one, hence the wrapping.
 */
const ScanDialog = lazy(async () => ({
  default: (await import('../../../ui/pictures/ScanDialog')).ScanDialog,
}))

/** What else there is to say about a product. Most of them bring further fields. */
export function OptionChips() {
  const form = useProductFormStore()
  const state = useProductForm(
    'isEdit',
    'fieldSettings',
    'imagesMode',
    'foreignMode',
    'packetMode',
    'allowSaleOutOfStock',
    'barcodeStickerPrinted',
  )
  const { isEdit, fieldSettings } = state
  return (
    <fieldset aria-label="Options" className="grid min-w-0 grid-cols-2 flex-wrap gap-2 @min-[480px]:flex">
      {fieldSettings.barcode && <BarcodeChip />}
      <OptionChip
        label="Product Image"
        shortcut="P"
        checked={state.imagesMode}
        onChange={imagesMode => setImagesMode(form, imagesMode)}
      />
      <OptionChip
        label="Foreign Currency"
        disabled={isEdit}
        checked={state.foreignMode}
        onChange={foreignMode => form.setState(priceChange('foreignMode', foreignMode))}
      />
      <OptionChip
        label="Packet Calculation"
        disabled={isEdit}
        checked={state.packetMode}
        onChange={packetMode => form.setState(priceChange('packetMode', packetMode))}
      />
      <OptionChip
        label="Allow Sale Out of Stock"
        checked={state.allowSaleOutOfStock}
        onChange={allowSaleOutOfStock => form.setState({ allowSaleOutOfStock })}
      />
      <WarrantyChip />
      {fieldSettings.barcode && (
        <OptionChip
          label="No Need Sticker"
          checked={state.barcodeStickerPrinted}
          onChange={barcodeStickerPrinted => {
            // The tick goes to two places: the store, which this chip shows, and noNeedSticker,
            // which holds it outside this form's state.
            form.setState({ barcodeStickerPrinted })
            noNeedSticker.write(barcodeStickerPrinted)
          }}
        />
      )}
    </fieldset>
  )
}

/**
 * Ticking leads straight on to entering the barcode, by camera on a handheld device and by
 * keyboard or scanner elsewhere. Whether the field exists depends on enableBarcode in the store,
 * so the order of steps in onChange matters.
 */
function BarcodeChip() {
  const form = useProductFormStore()
  const { enableBarcode } = useProductForm('enableBarcode')
  const [isScanning, setScanning] = useState(false)
  // Set during the render, which React repeats at once. If the barcode is switched off while the
  // scan is open, the dialog goes, and it does not come back by itself at the next tick.
  if (isScanning && !enableBarcode) setScanning(false)
  function onChange(isOn: boolean) {
    // The field must be there before it can take the focus, and before a scanner's first digit.
    // Ticked again, it offers what the edited product has: a scan that fails must not cost it its barcode.
    const barcode = (isOn && form.getState().opened?.barcode) || ''
    // Unticking empties the barcode. Ticking a new product starts with an empty one, while an
    // opened product with "4791" gets "4791" back. Without flushSync the field would not be
    // rendered yet when focusEntry looks for it below.
    flushSync(() => form.setState({ enableBarcode: isOn, barcode }))
    // Only one of the two happens: focusing the field as well would open the phone's keyboard over
    // the scan.
    if (isOn && isHandheldDevice()) setScanning(true)
    else if (isOn) focusEntry(form, 'barcode')
  }
  return (
    <>
      <OptionChip label="Barcode" shortcut="B" checked={enableBarcode} onChange={onChange} />
      {isScanning && (
        <Suspense>
          <ScanDialog
            layout="float"
            onClose={() => setScanning(false)}
            onDetected={barcode => {
              form.setState({ barcode })
              setScanning(false)
              // On a phone it lies below the edge. The focus would bring the keyboard up.
              findEntry(form, 'barcode')?.scrollIntoView({ block: 'nearest' })
            }}
          />
        </Suspense>
      )}
    </>
  )
}

/**
 * Ticking the box does not switch the warranty on yet; it opens the popup, and only an applied
 * period does. Once there is one, the label becomes a button that opens the popup again. A click
 * on a button inside a label does not reach the checkbox, so changing the period does not untick
 * it.
 */
function WarrantyChip() {
  const form = useProductFormStore()
  const { warrantyEnabled, warranty } = useProductForm('warrantyEnabled', 'warranty')
  // Counts as ticked while the popup is open. Closed without applying, the box falls back to
  // warrantyEnabled and is empty again.
  const [isChoosing, setChoosing] = useState(false)
  // The flag follows from the text: "1 year" switches the warranty on, an empty text switches it
  // off. Set both through here so that they cannot disagree.
  const setWarranty = (warranty: string) => form.setState({ warranty, warrantyEnabled: warranty !== '' })
  // Read without subscribing, so typing a name does not render this chip again. Opening the popup
  // renders it, and the names are current then.
  const { productName, variantName } = form.getState()
  return (
    <>
      <OptionChip
        label="Warranty"
        checked={warrantyEnabled || isChoosing}
        onChange={isOn => (isOn ? setChoosing(true) : setWarranty(''))}
      >
        {warrantyEnabled && (
          <button
            type="button"
            className="truncate"
            title="Click to change warranty period"
            onClick={() => setChoosing(true)}
          >
            {warranty ? `Warranty: ${warranty}` : 'Warranty'}
          </button>
        )}
      </OptionChip>
      {isChoosing && (
        <WarrantyPopup
          targetItem={{
            product_name: productName.trim() || 'New product',
            variant_name: variantName,
            warranty,
          }}
          footerHint="Saved on the product and applied automatically when billing."
          onApply={setWarranty}
          onNotice={message => showToast(message, { duration: 2000 })}
          onClose={() => setChoosing(false)}
        />
      )}
    </>
  )
}

interface OptionChipProps {
  label: string
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  /** The letter that ticks it with Alt: Enter passes the chips by. */
  shortcut?: string
  /** In place of the label's words. */
  children?: ReactNode
}

/**
 * The caller owns the tick: checked and disabled pass through box, and a click only reports the
 * wanted value. When children is false, as for a product without warranty, the label's words show
 * instead. The aria-label stays the same in both cases. The shortcut is only announced and
 * displayed here; no key is handled.
 */
function OptionChip({ label, shortcut, children, onChange, ...box }: OptionChipProps) {
  return (
    <label className="flex min-h-control max-w-full items-center gap-2 rounded-control bg-raised px-2.5 text-sm leading-tight font-medium select-none has-disabled:text-muted">
      <input
        {...box}
        type="checkbox"
        className="ui-check"
        aria-label={label}
        aria-keyshortcuts={shortcut && `Alt+${shortcut}`}
        onChange={event => onChange(event.target.checked)}
      />
      {children || label}
      {shortcut && (
        <span aria-hidden="true" className="-mx-1 hidden wide:pointer-fine:flex">
          <Kbd>{`Alt ${shortcut}`}</Kbd>
        </span>
      )}
    </label>
  )
}
