/*
 * Turns one typed figure into a discount on the bill, read as a percentage or as rupees depending
 * on the mode. The preview is worked out anew at each render from the discountable items, in whole
 * cents, while the field itself holds percent or rupees. Switching the mode converts the figure.
 * Applying passes on the figure as entered, not the previewed result, and the popup closes once
 * discountBill accepts it.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { formatRupeesCompact, toCents, toRupees } from '../../../common/money'
import { getGeneralSettings, setGeneralSettings } from '../../foundation/generalSettings'
import { Button } from '../../ui/controls/Button'
import { Choice } from '../../ui/controls/Choice'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { discountable, itemsCentsOf } from '../cart/bill'
import { discountBill } from '../cart/discounts'
import { roundBillDiscount } from '../cart/percentOff'
import { showTillFault } from '../screen/feedback'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { FigureField } from './FigureField'
import { TillSheet } from './TillSheet'

type Mode = 'percent' | 'flat'

const MODES = [
  { value: 'percent', label: '% off bill' },
  { value: 'flat', label: 'Rs off bill' },
] as const

const twoDecimals = (value: number) => Math.round(value * 100) / 100
const money = (cents: number) => formatRupeesCompact(toRupees(cents))

/** Takes a percentage or an amount off the whole bill, and shows what is left before it is applied. */
export function BillDiscountPopup({ till }: { till: Till }) {
  // The selector yields a plain number, so the popup follows the sum of the items and ignores
  // other changes of the bill.
  const items = useStore(till, state => itemsCentsOf(discountable(state.bill.lines)))
  const [mode, setMode] = useState<Mode>('percent')
  const [value, setValue] = useState<number | null>(null)
  const [isRounded, setRounded] = useState(() => getGeneralSettings().roundBillDiscount)

  // The cap serves the preview alone; apply sends the typed value, and the bill's own rule refuses
  // more than 100 percent.
  const percent = Math.min(value ?? 0, 100)
  // On a bill of Rs 1234, 12 percent is 123400 * 12 / 100 = 14808 cents. Rounded to the nearest
  // ten rupees this becomes 15000, which is 12.16 percent in effect.
  const exact = items > 0 ? Math.round((items * percent) / 100) : 0
  const discount = mode === 'percent' ? roundBillDiscount(exact, isRounded) : toCents(value ?? 0)
  const effective = items > 0 ? (discount / items) * 100 : 0
  // The margin of 0.02 keeps the notice away when rounding hardly moves the percentage; 12 against
  // 12.16 is shown.
  const isRoundedNoticeably = mode === 'percent' && discount > 0 && Math.abs(effective - percent) > 0.02

  /** The amount stays what it is when it is said in the other way. */
  function changeMode(next: Mode) {
    if (next === mode) return
    // The field is keyed by the mode, so a new one is mounted here and takes the focus again
    // through autoFocus.
    setMode(next)
    if (value === null) return
    // Takes the amount before rounding: 12 percent of Rs 1234 becomes 148.08, not 150.
    if (next === 'flat') return setValue(toRupees(exact))
    const asPercent = items > 0 ? Math.min(100, (toCents(value) / items) * 100) : 0
    // While rounding is on, the percentage becomes a whole number: Rs 100 off Rs 1234 is 8.10
    // percent and turns into 8.
    setValue(isRounded ? Math.round(asPercent) : twoDecimals(asPercent))
  }

  const close = () => closeLayer(till, 'billDiscount')

  async function apply() {
    if (value === null) return showTillFault('Enter a discount amount')
    const entered = mode === 'percent' ? { percent: value } : { cents: toCents(value) }
    if (await discountBill(till, entered)) close()
  }

  return (
    <TillSheet
      till={till}
      title="Bill discount"
      values={value}
      onClose={close}
      onSubmit={apply}
      footer={
        <Button type="submit" size="lg">
          Apply
        </Button>
      }
    >
      <div className="grid gap-1">
        <output className="text-2xl font-semibold tabular-nums">
          {mode === 'percent' ? `${value ?? 0}% = ${money(discount)}` : `${money(discount)} off bill`}
        </output>
        <span className="text-sm text-muted">
          {items > 0
            ? `Bill total ${money(items)} · After discount ${money(Math.max(0, items - discount))}`
            : 'Add items to see bill total'}
        </span>
        {isRoundedNoticeably && (
          <span className="text-sm text-muted">≈ {twoDecimals(effective)}% of bill after round</span>
        )}
      </div>
      <FigureField
        key={mode}
        autoFocus
        label="Amount"
        kind={mode === 'percent' ? 'quantity' : 'money'}
        value={value}
        onChange={setValue}
        end={mode === 'percent' ? '%' : 'Rs'}
        onKeyDown={event => {
          const next = {
            ArrowRight: 'flat',
            '-': 'flat',
            ArrowLeft: 'percent',
            '%': 'percent',
            '@': 'percent',
          }[event.key]
          // Other keys pass through to the field untouched. For those in the table, preventDefault
          // keeps the character out of the figure, also when it comes from the keypad, which types
          // only if its keydown was not cancelled.
          if (!next) return
          event.preventDefault()
          changeMode(next as Mode) // the values of the table above
        }}
      />
      <Choice label="Discount type" hideLabel options={MODES} value={mode} onChange={changeMode} />
      <ToggleRow
        label="Round discount"
        help="For percent off the bill, round the discount to the nearest Rs. 10. Fixed Rs amounts stay exact."
        checked={isRounded}
        onChange={next => {
          setRounded(next)
          setGeneralSettings({ roundBillDiscount: next })
        }}
      />
    </TillSheet>
  )
}
