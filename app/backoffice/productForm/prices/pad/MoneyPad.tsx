import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isHandheldDevice } from '../../../../foundation/isHandheldDevice'
import { classes } from '../../../../ui/classes'
import { Button, type ButtonLook } from '../../../../ui/controls/Button'
import { findEntry } from '../../state/enterOrder'
import { type ProductFormStore, useProductForm, useProductFormStore } from '../../state/store'
import { priceChange } from '../priceRules'
import { completeMoneyPad, dismissMoneyPad, moneyPadLastValueText, type PadField } from './padControl'
import { applyMoneyPadKey, isMoneyPadValueReady } from './padKeys'
import { useTapsOutside } from './useTapsOutside'

const LABELS: Record<PadField, string> = {
  totalCost: 'Total cost keypad',
  quantity: 'Stock quantity keypad',
  costPrice: 'Average cost keypad',
  sellingPrice: 'Sale price keypad',
}
const KEY_NAMES: Partial<Record<string, string>> = { '⌫': 'Backspace', '✓': 'Next' }
/** A cheap screen reports one tap twice. */
const BOUNCE_MS = 90
/** A double tap must not skip a field. */
const ADVANCE_PAUSE_MS = 480

/** Across fields, for each of which the keypad is drawn anew. */
const lastAt = { tap: Number.NEGATIVE_INFINITY, advance: Number.NEGATIVE_INFINITY }

function isTooSoon(what: keyof typeof lastAt, pauseMs: number): boolean {
  if (performance.now() - lastAt[what] < pauseMs) return true
  lastAt[what] = performance.now()
  return false
}

/** The form's own keypad, while one of the named fields is being typed into. */
export function MoneyPad({ serves }: { serves: readonly PadField[] }) {
  const { moneyPadField: field } = useProductForm('moneyPadField')
  return field && serves.includes(field) && <OpenPad key={field} field={field} />
}

/** Kept free under the fields also while the keypad is closed: closing it moves nothing under the finger. */
export function MoneyPadRoom() {
  const { fieldSettings } = useProductForm('fieldSettings')
  return fieldSettings.onScreenKeyboardEnabled && <div className="h-64" />
}

function OpenPad({ field }: { field: PadField }) {
  const form = useProductFormStore()
  const last = moneyPadLastValueText(field, useProductForm('lastQty', 'lastCost', 'lastPrice'))
  const isDocked = isHandheldDevice()
  const pad = useRef<HTMLFieldSetElement>(null)
  const restartPause = useIdleAdvance(form, field)
  const isQty = field === 'quantity'

  const advance = () => !isTooSoon('advance', ADVANCE_PAUSE_MS) && completeMoneyPad(form)
  useTapsOutside({ onControl: () => dismissMoneyPad(form), onNothing: advance })

  useLayoutEffect(() => {
    // For a thumb it comes to stand just above the save bar, whichever field it serves.
    pad.current?.scrollIntoView({ block: isDocked ? 'end' : 'nearest' })
  }, [isDocked])

  function enter(text: string | null) {
    if (text === null) return
    form.setState(priceChange(field, text))
    restartPause()
  }

  function takeLast() {
    enter(last)
    findEntry(form, field)?.animate({ opacity: [0.2, 1] }, 200)
  }

  function type(key: string) {
    const input = findEntry(form, field)
    // A marked figure gives way, as it does to a keyboard.
    const isMarked = input instanceof HTMLInputElement && input.selectionStart !== input.selectionEnd
    enter(applyMoneyPadKey(isMarked ? '' : form.getState()[field], key, { isQty }))
  }
  const key = (label: string, press: () => void, variant: ButtonLook['variant'] = 'quiet') => (
    <Button
      key={label}
      variant={variant}
      size="lg"
      tabIndex={-1}
      aria-label={KEY_NAMES[label]}
      className={classes('touch-manipulation px-1', label.length === 1 ? 'text-lg' : 'text-sm')}
      onClick={() => !isTooSoon('tap', BOUNCE_MS) && press()}
    >
      {label}
    </Button>
  )

  return (
    <fieldset
      ref={pad}
      data-money-pad
      aria-label={LABELS[field]}
      className={classes(
        'absolute top-full right-0 z-10 mt-2 grid w-full scroll-mb-18 grid-cols-3 gap-1.5 rounded-card border border-line bg-bg p-2 shadow-xl',
        !isDocked && 'max-w-80',
      )}
    >
      {[...'123456789', isQty ? 'C' : '.', '0', '⌫'].map(label => key(label, () => type(label)))}
      {isQty ? <span /> : key('C', () => type('C'))}
      {last ? key(`Last ${last}`, takeLast) : <span />}
      {key('✓', advance, 'accent-soft')}
    </fieldset>
  )
}

/** With auto jumping, a pause after a whole figure leads on. Returns what starts the pause without a change of text. */
function useIdleAdvance(form: ProductFormStore, field: PadField): () => void {
  const [entries, setEntries] = useState(0)
  const countEntry = () => setEntries(count => count + 1)

  useEffect(
    () => form.subscribe((state, before) => state[field] !== before[field] && setEntries(count => count + 1)),
    [form, field],
  )

  useEffect(() => {
    const { fieldSettings, [field]: text } = form.getState()
    const isQty = field === 'quantity'
    const isDue = entries > 0 && field !== 'totalCost' && isMoneyPadValueReady(text, { isQty })
    if (!isDue || !fieldSettings.autoJumpEnabled) return
    const pauseMs = isQty ? fieldSettings.autoJumpQtyMs : fieldSettings.autoJumpPriceMs
    const timer = setTimeout(() => completeMoneyPad(form), pauseMs)
    return () => clearTimeout(timer)
  }, [form, field, entries])

  return countEntry
}
