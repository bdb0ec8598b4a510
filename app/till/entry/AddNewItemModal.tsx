/*
 * Collects the name and price of something the catalogue lacks and hands them to
 * handleCreateNewProduct. The layer's data and the recent chips pass through the same conversion
 * into one form state, which the fields then edit. Enter walks from field to field until nothing
 * is left to fill, and then submits through TillSheet. The sheet closes only when the sale reports
 * success, so a refusal keeps what was typed.
 */
import { type KeyboardEvent, useRef, useState } from 'react'
import { formatRupeesCompact } from '../../../common/money'
import { readNumber } from '../../../common/text/numbers'
import { Button } from '../../ui/controls/Button'
import { Chip } from '../../ui/controls/Chip'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { TextField } from '../../ui/form/TextField'
import type { LayerData } from '../screen/layerNames'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { FigureField } from './FigureField'
import { handleCreateNewProduct, type NewItemForm } from './newItem'
import { type RecentNewItem, readRecentNewItems } from './recentNewItems'
import { TillSheet } from './TillSheet'

/**
 * Fills each gap with a default, so a layer opened with no data gives an empty, cart-only form.
 * Recent items hold their figures as text, hence the reading of price and cost into numbers.
 */
const toForm = (item: Partial<RecentNewItem>): NewItemForm => ({
  name: item.product_name ?? '',
  price: readNumber(item.selling_price),
  isForInventory: item.add_to_inventory ?? false,
  cost: readNumber(item.average_cost),
  barcode: item.barcode ?? '',
})

/** Sells what the catalogue doesn't know: on this bill alone, or as a new product. */
export function AddNewItemModal({ till, data }: { till: Till; data: LayerData['newItem'] }) {
  const [form, setForm] = useState(() => toForm(data))
  // Read once on mounting, so the chips do not shift while the sheet is open.
  const [recent] = useState(() => readRecentNewItems(till))
  const [isBusy, setBusy] = useState(false)
  const nameField = useRef<HTMLInputElement>(null)
  const priceField = useRef<HTMLInputElement>(null)
  const costField = useRef<HTMLInputElement>(null)
  const barcodeField = useRef<HTMLInputElement>(null)
  // Merging into the latest form lets one change carry several fields: switching the inventory off
  // also empties cost and barcode, so the hidden fields leave no value behind.
  const change = (fields: Partial<NewItemForm>) => setForm(latest => ({ ...latest, ...fields }))
  const close = () => closeLayer(till, 'newItem')
  const { isForInventory } = form
  // A price of 0 passes here and is refused with a message by handleCreateNewProduct.
  const isComplete = form.name.trim() !== '' && form.price !== null

  async function submit() {
    // The keypad submits through requestSubmit, which does not look at the disabled button, so the
    // same conditions are needed here as well. The busy check keeps a repeated Enter from making a
    // second product.
    if (isBusy || !isComplete) return
    setBusy(true)
    const isAdded = await handleCreateNewProduct(till, form)
    setBusy(false)
    if (isAdded) close()
  }

  /** Enter leads on, and back to a name that is still missing; in the last field it sends the form. */
  const enterGoesTo = (next?: typeof costField) => (event: KeyboardEvent) => {
    // The refs are read at the key press, since the cost field exists only while the inventory is
    // on. With it off, Enter in the price finds no cost field: a missing name gets the focus, and
    // with a name given the field is null and the browser's own Enter submits the form.
    const field = next?.current ?? (form.name.trim() ? null : nameField.current)
    if (event.key !== 'Enter' || !field) return
    event.preventDefault()
    field.focus()
  }

  return (
    <TillSheet
      till={till}
      title="Add New Item"
      values={form}
      onClose={close}
      onSubmit={submit}
      footer={
        <>
          <Button variant="quiet" size="lg" onClick={close}>
            Cancel
          </Button>
          <Button type="submit" size="lg" disabled={!isComplete} busy={isBusy}>
            {isForInventory ? 'Create & Add' : 'Add to Cart'}
          </Button>
        </>
      }
    >
      {recent.length > 0 && (
        <fieldset className="flex flex-wrap gap-2">
          <legend className="sr-only">Recently saved items</legend>
          {recent.map(item => {
            const known = toForm(item)
            // Case and outer spaces typed in the name do not matter: "tea " at 50.5 lights the
            // chip of Tea at 50.5. Cost and barcode are not compared.
            const isChosen =
              known.name.toLowerCase() === form.name.trim().toLowerCase() && known.price === form.price
            // The key joins all values, because name and price alone would not tell apart two
            // items that differ in their barcode.
            return (
              <Chip
                key={Object.values(item).join('|')}
                on={isChosen}
                onClick={() => {
                  // Replaces the whole form instead of merging, so no cost or barcode of an
                  // earlier entry stays with the chosen item.
                  setForm(known)
                  priceField.current?.focus()
                }}
              >
                <span className="max-w-40 truncate">{known.name}</span> {formatRupeesCompact(known.price)}
              </Chip>
            )
          })}
        </fieldset>
      )}
      <TextField
        ref={nameField}
        label="Product Name *"
        placeholder="Enter product name"
        value={form.name}
        onChange={name => change({ name })}
        onKeyDown={enterGoesTo(priceField)}
      />
      <FigureField
        ref={priceField}
        autoFocus
        label="Sale Price * (use keypad)"
        placeholder="0.00"
        value={form.price}
        onChange={price => change({ price })}
        onKeyDown={enterGoesTo(costField)}
      />
      <ToggleRow
        label="Add product to inventory"
        help={
          isForInventory
            ? 'Name + sale price required. Cost & barcode optional.'
            : 'Name + sale price only — cart only, not saved to inventory.'
        }
        checked={isForInventory}
        onChange={next => change({ isForInventory: next, ...(!next && { cost: null, barcode: '' }) })}
      />
      {isForInventory && (
        <div className="grid grid-cols-2 gap-3">
          <FigureField
            ref={costField}
            label="Cost Price"
            placeholder="0.00"
            value={form.cost}
            onChange={cost => change({ cost })}
            onKeyDown={enterGoesTo(barcodeField)}
          />
          <TextField
            ref={barcodeField}
            label="Barcode"
            placeholder="Optional"
            data-first-code=""
            value={form.barcode}
            onChange={barcode => change({ barcode })}
            onKeyDown={enterGoesTo()}
          />
        </div>
      )}
    </TillSheet>
  )
}
