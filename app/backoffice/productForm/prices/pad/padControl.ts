import { findEntry, getEnabledFields } from '../../state/enterOrder'
import type { ProductFormState, ProductFormStore } from '../../state/store'
import { formatFixed2 } from '../formulas'

export type PadField = NonNullable<ProductFormState['moneyPadField']>

/** The tap that closes the keypad, or a second one on "✓", must not land on "Save". */
const SAVE_PAUSE_MS = 700
const WALKED: readonly (string | undefined)[] = ['quantity', 'costPrice', 'sellingPrice'] satisfies PadField[]

export function openMoneyPad(form: ProductFormStore, field: PadField): void {
  if (form.getState().fieldSettings.onScreenKeyboardEnabled) form.setState({ moneyPadField: field })
}

export function dismissMoneyPad(form: ProductFormStore): void {
  form.setState({ moneyPadField: null, saveBlockUntil: Date.now() + SAVE_PAUSE_MS })
}

/** On to the next field that the keypad serves and that is not locked, in the order of the Enter key. */
export function completeMoneyPad(form: ProductFormStore): void {
  const field = form.getState().moneyPadField
  if (!field) return
  const inputs = getEnabledFields(form).filter(input => WALKED.includes(input.dataset.entry))
  const next =
    (field === 'totalCost' && inputs.find(input => input.dataset.entry === 'quantity')) ||
    inputs[inputs.findIndex(input => input.dataset.entry === field) + 1]
  if (next) next.focus({ preventScroll: true })
  else {
    dismissMoneyPad(form)
    findEntry(form, field)?.blur()
  }
}

/** What the key "Last" enters: the figure of the product saved last, if there is one. */
export function moneyPadLastValueText(
  field: PadField,
  { lastQty, lastCost, lastPrice }: Pick<ProductFormState, 'lastQty' | 'lastCost' | 'lastPrice'>,
): string | null {
  const figure = { quantity: lastQty, totalCost: lastCost, costPrice: lastCost, sellingPrice: lastPrice }[
    field
  ]
  if (!figure || figure < 0) return null
  return field === 'quantity' ? String(figure) : formatFixed2(figure)
}
