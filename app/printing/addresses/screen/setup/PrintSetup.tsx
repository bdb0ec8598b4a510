/*
 * Lets the user choose the sheet layout, the printed extras, the color style, a note and a bill
 * number, with a preview of the result below. It keeps no state: each control passes just the
 * changed options to setOptions, and the new options and sheet come back through printing. The
 * selection is used for the preview title alone, which names sample data while there are no
 * labels.
 */
import type { ReactNode } from 'react'
import { counted } from '../../../../../common/text/counted'
import { Card } from '../../../../ui/controls/Card'
import { Chip } from '../../../../ui/controls/Chip'
import { State } from '../../../../ui/controls/State'
import { TextField } from '../../../../ui/form/TextField'
import { LayoutPicture } from '../../LayoutPicture'
import { ADDRESS_LABEL_LAYOUTS } from '../../sheets/layouts'
import type { Selection } from '../useSelection'
import { COLOR_STYLES } from './printSettings'
import { SheetPreview } from './SheetPreview'
import type { Printing } from './usePrinting'

/**
 * A chip replaces the whole note with its text and is lit on an exact match: "COD" lights the
 * first, "COD Rs. 3,500" lights none.
 */
const NOTES = ['COD', 'URGENT', 'CALL BEFORE']
/**
 * The names double as keys of the options, and each has to be a yes-or-no option because toggle
 * flips it with a negation.
 */
type Switch = 'printFragile' | 'showBalance' | 'printSummary' | 'showBoxNumbers' | 'showFooterPhones'

export function PrintSetup({
  printing: { options, setOptions, sheet },
  selection,
}: {
  printing: Printing
  selection: Selection
}) {
  // Builds a chip for one switch. The computed key sends that option alone, so setOptions has to
  // keep the others. The mark follows the label while the switch is on, and the fragile sticker
  // uses the word "on" in place of the tick.
  const toggle = (name: Switch, label: string, mark = '✓') => (
    <Chip on={options[name]} onClick={() => setOptions({ [name]: !options[name] })}>
      {label} {options[name] && mark}
    </Chip>
  )
  // A layout button counts as pressed when it is the very object in sheet.layout, so the sheet has
  // to use an entry of ADDRESS_LABEL_LAYOUTS, as an equal copy would light none. The bill number
  // is stored as typed, while addBillId follows the trimmed text: a few spaces leave it false, and
  // "42" makes it true. Emptying the field therefore also switches the bill number off.
  return (
    <Card
      title="Label layout and preview"
      headerExtra={
        <span className="ml-auto">
          <State>A4 · {sheet.layout.label}</State>
        </span>
      }
    >
      <div className="grid grid-cols-1 gap-3">
        <Chips label="A4 Layout:">
          {ADDRESS_LABEL_LAYOUTS.map(layout => (
            <button
              key={layout.id}
              type="button"
              className="ui-chip"
              title={layout.hint}
              aria-pressed={layout === sheet.layout}
              onClick={() => setOptions({ layoutId: layout.id })}
            >
              <LayoutPicture
                layout={layout}
                className={layout.orientation === 'portrait' ? 'h-4.5' : 'h-3.25'}
              />
              <b>{layout.label}</b> ({layout.orientation})
            </button>
          ))}
        </Chips>
        <Chips label="Options:">
          {toggle('printFragile', 'Fragile sticker', 'on')}
          {toggle('showBalance', 'Balance')}
          {COLOR_STYLES.map(({ value, chip, title }) => (
            <button
              key={value}
              type="button"
              className="ui-chip"
              title={title}
              aria-pressed={value === options.colorMode}
              onClick={() => setOptions({ colorMode: value })}
            >
              {chip}
            </button>
          ))}
          {toggle('printSummary', 'Delivery Summary')}
          {toggle('showBoxNumbers', 'Box Numbers')}
          {toggle('showFooterPhones', 'Footer Phones')}
        </Chips>
        <div className="grid grid-cols-1 gap-x-3 gap-y-2 sm:grid-cols-[2fr_1fr]">
          <TextField
            label="Note:"
            placeholder="e.g. COD Rs. 3,500 · Call before delivery"
            maxLength={200}
            value={options.note}
            onChange={note => setOptions({ note })}
          />
          <div className="col-span-full flex flex-wrap gap-2 sm:order-last">
            {NOTES.map(note => (
              <Chip key={note} isShortcut on={options.note === note} onClick={() => setOptions({ note })}>
                {note}
              </Chip>
            ))}
            {options.note && (
              <Chip isShortcut name="Clear note" onClick={() => setOptions({ note: '' })}>
                ✕
              </Chip>
            )}
          </div>
          <TextField
            label="Bill ID:"
            placeholder="Optional Invoice #"
            maxLength={60}
            value={options.billId}
            onChange={billId => setOptions({ billId, addBillId: billId.trim() !== '' })}
          />
        </div>
        <SheetPreview
          sheet={sheet}
          title={
            selection.labelTotal
              ? `Live sheet preview · ${counted(selection.labelTotal, 'label')}`
              : 'Demo preview (sample data)'
          }
        />
      </div>
    </Card>
  )
}

/**
 * A fieldset with a legend gives the group of buttons a name for screen readers. Browsers keep a
 * fieldset at least as wide as its content, so min-w-0 is needed to let it shrink and the chips
 * wrap on a narrow screen.
 */
function Chips({ label, children }: { label: string; children: ReactNode }) {
  return (
    <fieldset className="min-w-0">
      <legend className="ui-field__label mb-1.25">{label}</legend>
      <div className="flex flex-wrap gap-2">{children}</div>
    </fieldset>
  )
}
