/*
 * Asks how long a voucher being sold stays valid and hands the result to data.answer. The chosen
 * position picks a ready-made period, or the custom length and unit when it points past the end of
 * the presets. The expiry, the previewed last day and the visible fields are derived from that
 * state on each render. Keys and clicks change the same state, so Enter and the "Add to bill"
 * button give the same answer.
 */
import { useId, useRef, useState } from 'react'
import { formatBusinessDateYmd } from '../../../common/time/time'
import {
  computeVoucherExpiryDate,
  type ExpiryUnit,
  formatVoucherExpiryDate,
  makeVoucherExpiry,
  printedVoucherExpiry,
  VOUCHER_EXPIRY_LIMITS,
  VOUCHER_EXPIRY_PRESETS,
} from '../../../common/vouchers/expiry'
import { formatVoucherMoney } from '../../../common/vouchers/voucher'
import { classes } from '../../ui/classes'
import { Button } from '../../ui/controls/Button'
import { Kbd } from '../../ui/controls/Kbd'
import { Select } from '../../ui/controls/Select'
import { undoIfScanned } from '../../ui/form/fieldScans'
import { NumberField } from '../../ui/form/NumberField'
import { Dialog } from '../../ui/layers/Dialog'
import { useLayerKeys } from '../../ui/layers/useLayerKeys'
import { closeLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import type { ValidityQuestion } from './questions'

const UNITS = [
  { value: 'day', label: 'Days' },
  { value: 'week', label: 'Weeks' },
  { value: 'month', label: 'Months' },
  { value: 'year', label: 'Years' },
] as const

const STEPS: Partial<Record<string, number>> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }

/** Asked when a voucher is sold. A digit and Enter answer it. */
export function GiftVoucherValidityPicker({ till, data }: { till: Till; data: ValidityQuestion }) {
  const { voucher } = data
  const printedDay = voucher.expiry_date
  // The printed day, if the card has one, goes first, so with chosen starting at 0 a plain Enter
  // accepts it.
  const presets = [...(printedDay ? [printedVoucherExpiry(printedDay)] : []), ...VOUCHER_EXPIRY_PRESETS]
  // One entry longer than presets: the extra last position has no preset, and that is what marks
  // the custom choice. The other positions must match in both arrays.
  const labels = [
    ...presets.map(({ unit, label }) =>
      unit === 'printed' ? `As printed (${formatVoucherExpiryDate(printedDay)})` : label,
    ),
    'Custom…',
  ]
  // The others keep their digits.
  const firstDigit = printedDay ? 0 : 1
  const name = useId()
  const options = useRef<HTMLDivElement>(null)
  const [chosen, setChosen] = useState(0)
  const [length, setLength] = useState<number | null>(3)
  const [unit, setUnit] = useState<ExpiryUnit>('month')
  const preset = presets[chosen]
  const isPrinted = preset?.unit === 'printed'
  // Falsy while the custom length is out of range; the footer button, Enter and the fault text all
  // depend on that.
  const expiry = preset ?? makeVoucherExpiry(unit, length)
  // A preview counted from today's business date. A printed day is shown as it is, since it does
  // not move with the day of sale.
  const lastDay = isPrinted ? printedDay : computeVoucherExpiryDate(expiry, formatBusinessDateYmd())
  const close = () => closeLayer(till, 'voucherValidity')

  // Moves the focus along with the choice. The radios are rendered in label order, so a position
  // finds its own input.
  function choose(position: number) {
    setChosen(position)
    options.current?.querySelectorAll('input')[position]?.focus()
  }

  useLayerKeys(
    options,
    event => {
      const isIn = (selector: string) => event.target instanceof Element && event.target.matches(selector)
      // Added to the position and wrapped round: among five labels, ArrowUp at position 0 gives (0
      // - 1 + 5) % 5 = 4, the custom choice. Adding the length keeps the remainder from going
      // negative.
      const step = STEPS[event.key]
      // Digits and arrows belong to the custom length and unit while one of those has the focus.
      // Enter is tested first, so it still answers from there.
      const isInField = isIn('input[type=text], [role=combobox]')
      if (event.key === 'Enter') {
        // A button that the Tab key led to does what it says.
        if (isIn('button:not([role])')) return
        // A held key repeats, and only its first press may answer. Without a usable expiry nothing
        // is answered, yet the event is still swallowed below.
        if (expiry && !event.repeat) data.answer(expiry)
      } else if (isInField) return
      else if (/^\d$/.test(event.key) && labels[Number(event.key) - firstDigit]) {
        // Somebody may scan the card once more.
        undoIfScanned(() => choose(chosen))
        // With a printed day, key 1 gives 1 - 0 = position 1, the first ready-made period; without
        // one it gives 1 - 1 = position 0, the same period. Key 0 then gives -1, which has no
        // label, and is not handled.
        choose(Number(event.key) - firstDigit)
      } else if (step) choose((chosen + step + labels.length) % labels.length)
      else return
      // Reached only by the keys handled above; the others have returned and keep their usual
      // effect.
      event.preventDefault()
      event.stopPropagation()
    },
    { isFirst: true },
  )

  return (
    <Dialog
      title="Gift voucher validity"
      onClose={close}
      footer={
        <>
          <Button variant="quiet" size="lg" onClick={close}>
            Cancel
          </Button>
          <Button size="lg" disabled={!expiry} onClick={() => expiry && data.answer(expiry)}>
            Add to bill
          </Button>
        </>
      }
    >
      <div className="grid gap-3.5">
        <p className="flex flex-wrap justify-between gap-x-4 tabular-nums">
          <span className="font-mono">{voucher.code}</span>
          <strong className="font-semibold">Value: {formatVoucherMoney(voucher.initial_value)}</strong>
        </p>
        <div className="ui-field">
          <span className="ui-field__label">Valid for (from the sold date)</span>
          <div
            ref={options}
            role="radiogroup"
            aria-label="Validity period"
            className="grid grid-cols-2 gap-2"
          >
            {labels.map((label, position) => (
              <label
                key={label}
                className={classes(
                  'ui-btn ui-btn--lg relative justify-start px-2 has-focus-visible:outline-2 has-focus-visible:outline-accent',
                  position === chosen ? 'ui-btn--accent-soft' : 'ui-btn--quiet',
                  presets[position]?.unit === 'printed' && 'col-span-full',
                )}
              >
                <input
                  type="radio"
                  name={name}
                  className="absolute inset-0 size-full cursor-pointer opacity-0"
                  checked={position === chosen}
                  onChange={() => setChosen(position)}
                />
                <Kbd>{String(position + firstDigit)}</Kbd>
                {label}
              </label>
            ))}
          </div>
        </div>
        {!preset && (
          <div className="grid grid-cols-2 items-start gap-2">
            <NumberField
              label="Custom validity length"
              kind="whole"
              autoFocus
              value={length}
              onChange={setLength}
              fault={!expiry && `Enter 1 to ${VOUCHER_EXPIRY_LIMITS[unit]} ${unit}s`}
            />
            <Select label="Custom validity unit" options={UNITS} value={unit} onChange={setUnit} />
          </div>
        )}
        <p role="status">
          <span className="text-muted">Valid until </span>
          <strong className="font-semibold">
            {lastDay ? formatVoucherExpiryDate(lastDay) : (expiry?.label ?? '—')}
          </strong>
          <span className="block min-h-5 text-sm text-muted">
            {lastDay && !isPrinted && `${expiry?.label}, counted from the day this bill is completed.`}
          </span>
        </p>
        {voucher.discount_percent > 0 && (
          <p className="text-sm text-muted">
            Takes {voucher.discount_percent}% off the whole bill that it pays.
          </p>
        )}
      </div>
    </Dialog>
  )
}
