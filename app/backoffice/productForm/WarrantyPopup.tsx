/*
 * Lets the user choose a warranty period for one item, from ready-made templates or as a number
 * with a unit. Both ways, and the removal button, end in the same apply function, which hands the
 * period to the caller, remembers unusual ones, reports the outcome and closes. The period travels
 * as plain text such as "6 months", and parseWarrantyText turns that text back into number and
 * unit when the popup opens again.
 */
import { useState } from 'react'
import { plainText } from '../../../common/text/cleanText'
import {
  addCustomWarrantyTemplate,
  getCustomWarrantyTemplates,
  removeCustomWarrantyTemplate,
} from '../../foundation/savedItemSettings'
import { Button } from '../../ui/controls/Button'
import { Chip } from '../../ui/controls/Chip'
import { Choice } from '../../ui/controls/Choice'
import { IconButton } from '../../ui/controls/IconButton'
import { close } from '../../ui/controls/icons'
import { TypedFigureField } from '../../ui/form/TypedFigureField'
import { Dialog } from '../../ui/layers/Dialog'

/**
 * Offered to everyone and without a remove button; apply also uses the list to tell which periods
 * need no saving.
 */
const BUILTIN_WARRANTY_TEMPLATES = ['3 months', '6 months', '1 year', '2 years', 'Lifetime']
const UNITS = [
  ['day', 'Days'],
  ['month', 'Months'],
  ['year', 'Years'],
] as const
/**
 * The values decide which of the two parts is drawn, so they must match the comparisons with mode
 * below.
 */
const MODES = [
  { value: 'template', label: 'Templates' },
  { value: 'custom', label: 'Custom' },
]

interface WarrantyPopupProps {
  targetItem: { product_name: string; variant_name?: string | null; warranty?: string | null } | undefined
  footerHint: string
  /** The chosen period; empty when the warranty is taken away. */
  onApply: (warranty: string) => void
  /** Says in one line what came of a press. */
  onNotice: (message: string) => void
  onClose: () => void
}

/** The number and unit of a text such as "6 months"; null for any other. */
function parseWarrantyText(text = '') {
  // The whole text has to match, in either case and with or without the plural s. "1 Year" gives
  // digits "1" and unit "year", while "Lifetime" and "6 months extra" find nothing, and the empty
  // array lets the destructuring go through.
  const [, digits, unit] = /^(\d+)\s*(day|month|year)s?$/i.exec(text) ?? []
  return digits && unit ? { digits, unit: unit.toLowerCase() } : null
}

/** Chooses the warranty period of an item: a usual one, or a number of days, months or years. */
export function WarrantyPopup({ targetItem, footerHint, onApply, onNotice, onClose }: WarrantyPopupProps) {
  const { product_name, variant_name } = targetItem ?? {}
  const current = targetItem?.warranty?.trim()
  // A current "6 months" opens on Custom with the 6 filled in; "Lifetime" or no warranty opens on
  // Templates. It is read once, so the user's later choice of tab stands.
  const [mode, setMode] = useState(parseWarrantyText(current) ? 'custom' : 'template')

  function apply(period: string) {
    // With no item there is nothing to apply to, so the popup closes without calling onApply or
    // onNotice.
    if (!targetItem) return onClose()
    onApply(period)
    // Both sides go through plainText, so the comparison does not hang on the exact spelling. "6
    // months" is built in and is not saved; "18 months" is, and is offered under Templates
    // afterwards.
    if (!BUILTIN_WARRANTY_TEMPLATES.some(usual => plainText(usual) === plainText(period)))
      addCustomWarrantyTemplate(period)
    const notice = period ? `Warranty "${period}" applied to ${product_name || 'item'}` : 'Warranty removed.'
    onNotice(notice)
    onClose()
  }

  // Offered only when there is a warranty to take away. Text of nothing but spaces is trimmed to
  // empty and counts as none.
  const removal = current && (
    <Button variant="danger" onClick={() => apply('')}>
      Remove warranty
    </Button>
  )
  return (
    <Dialog title="Add warranty" onClose={onClose} footer={removal}>
      <p className="[overflow-wrap:anywhere]">
        {targetItem ? (
          <>
            <span className="text-muted">Item:</span> {product_name || 'Item'}
          </>
        ) : (
          'No item selected.'
        )}
        {variant_name && ` (${variant_name})`}
        {current && <span className="block text-sm text-muted">Current: {current}</span>}
      </p>
      <Choice label="Warranty type" hideLabel options={MODES} value={mode} onChange={setMode} />
      {mode === 'template' ? (
        <Templates current={current} apply={apply} />
      ) : (
        <CustomPeriod current={current} apply={apply} onNotice={onNotice} />
      )}
      <p className="text-xs text-muted">{footerHint}</p>
    </Dialog>
  )
}

interface PeriodProps {
  current?: string
  apply: (period: string) => void
}

function Templates({ current, apply }: PeriodProps) {
  // Read when this part is first drawn. Removing a template returns the list that remains, which
  // becomes the new state, so the chip disappears at once.
  const [saved, setSaved] = useState(getCustomWarrantyTemplates)
  // A chip is marked by exact comparison with the trimmed current text, so "6 Months" would not
  // light up "6 months".
  const chipOf = (period: string) => (
    <Chip key={period} on={period === current} onClick={() => apply(period)}>
      {period}
    </Chip>
  )
  return (
    <div className="flex flex-wrap gap-2">
      {BUILTIN_WARRANTY_TEMPLATES.map(chipOf)}
      {saved.map(period => (
        <span key={period} className="flex items-center">
          {chipOf(period)}
          <IconButton
            name={`Remove saved template ${period}`}
            icon={close}
            iconSize={14}
            size="sm"
            onClick={() => setSaved(removeCustomWarrantyTemplate(period))}
          />
        </span>
      ))}
    </div>
  )
}

function CustomPeriod({ current, apply, onNotice }: PeriodProps & Pick<WarrantyPopupProps, 'onNotice'>) {
  const known = parseWarrantyText(current)
  const [digits, setDigits] = useState(known?.digits ?? '')
  // An empty field gives 0, which disables the unit buttons and makes Enter ask for a number
  // instead of applying.
  const number = Number(digits)
  // Built from the number and not the typed text, so "05" becomes "5 months", and 1 takes the
  // singular: "1 year".
  const periodIn = (unit: string) => `${number} ${unit}${number === 1 ? '' : 's'}`
  // Typing is cut at four characters, so the largest number that can be entered is 9999.
  return (
    <>
      <TypedFigureField
        label="Number"
        hideLabel
        autoFocus
        kind="whole"
        placeholder="Enter number (e.g. 5)"
        help={number > 0 && 'Tap Days, Months, or Years to apply.'}
        value={digits}
        onChange={text => setDigits(text.slice(0, 4))}
        onKeyDown={event => {
          if (event.key !== 'Enter') return
          // Keeps Enter from also setting off its usual action, such as submitting a form around
          // the popup.
          event.preventDefault()
          // Enter takes the unit of the current warranty, or months when there is none: 5 on an
          // item with "1 year" applies "5 years".
          if (number > 0) apply(periodIn(known?.unit ?? 'month'))
          else onNotice('Enter a number first (e.g. 5), then pick Days, Months, or Years.')
        }}
      />
      <fieldset aria-label="Warranty unit" className="grid grid-cols-3 gap-2" disabled={!number}>
        {UNITS.map(([unit, label]) => (
          <Button
            key={unit}
            variant={unit === known?.unit ? 'accent-soft' : 'quiet'}
            aria-pressed={unit === known?.unit}
            title={number ? `Apply ${periodIn(unit)}` : 'Enter a number first'}
            onClick={() => apply(periodIn(unit))}
          >
            {label}
          </Button>
        ))}
      </fieldset>
    </>
  )
}
