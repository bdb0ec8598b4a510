/*
 * A barcode field that suggests the codes already used with the current item name. The text lives
 * in the form store, and typing and picking both go through `setBarcode`. Taking the focus also
 * clears `moneyPadField`.
 */
import { isHandheldDevice } from '../../../foundation/isHandheldDevice'
import { useProductForm, useProductFormStore } from '../state/store'
import { contains } from '../suggestions/textSuggestions'
import { SuggestField } from './SuggestField'

const MOST_BARCODES = 12

export function BarcodeField() {
  const form = useProductFormStore()
  const { barcode, productName, known } = useProductForm('barcode', 'productName', 'known')
  const setBarcode = (barcode: string) => form.setState({ barcode })
  // Until `known` is there, the list is empty and the help line shows the device's tip instead.
  const used = known?.index.usedWithName(productName, 'barcode') ?? []
  // Sorting comes before the cut, so the twelve most used matches remain, with ties in text order.
  // `filter` returns a new array, so the sort leaves `used` as it was.
  const suggest = () => ({
    options: used
      .filter(({ text }) => contains(text, barcode))
      .sort((a, b) => b.count - a.count || a.text.localeCompare(b.text))
      .slice(0, MOST_BARCODES)
      .map(({ text, count }) => ({
        label: count > 1 ? `${text} · ${count} items` : text,
        // Sets the bare code, without the count in the label: "479 · 3 items" fills in 479.
        pick: () => setBarcode(text),
      })),
  })
  const tip = isHandheldDevice()
    ? 'Tip: uncheck and re-check Barcode to open the camera scanner again.'
    : 'Tip: type the barcode or use a USB scanner; the camera scanner opens automatically only on phones/tablets.'
  return (
    <SuggestField
      entry="barcode"
      label="Barcode"
      placeholder={
        productName.trim() ? 'Scan, type, or pick a barcode for this item' : 'Scan or type barcode'
      }
      help={used.length > 0 ? 'Suggestions use barcodes already used for this item name.' : tip}
      value={barcode}
      kept={barcode}
      onChange={setBarcode}
      onFocus={() => form.setState({ moneyPadField: null })}
      suggest={suggest}
    />
  )
}
