/*
 * Shows the settings of barcodes and QR codes together with an estimate of how they will come out
 * on the printer. Both sections pass the inspected element through `asPrinted`, which yields the
 * printed size and value, and feed that pair to the metrics function for their symbol. The metrics
 * are counted in dots; `inMm` turns them into millimetres for the text, and `Estimate` shows the
 * text as an alert once the symbol outgrows its box. `PrintedValue` is the shared input for the
 * encoded value.
 */
import { counted } from '../../../../../common/text/counted'
import { Select } from '../../../../ui/controls/Select'
import { TextField } from '../../../../ui/form/TextField'
import { buildSampleTestLabel } from '../../engine/label'
import { computeBarcodeMetrics, computeQrMetrics } from '../../engine/layout/symbols'
import { LABEL_DOTS_PER_MM } from '../../engine/layout/units'
import { Alert, fieldsOf, Group, Hint, optionsOf } from '../fields'
import type { Inspected } from './inspected'

const SYMBOLOGIES = optionsOf({ CODE128: 'CODE 128', EAN13: 'EAN-13', EAN8: 'EAN-8', CODE39: 'CODE 39' })

/**
 * Dots divided by dots per millimetre, as text with a fixed number of decimals. The bar width list
 * asks for three, because single dots differ by fractions of a millimetre.
 */
const inMm = (dots: number, decimals = 2) => `${(dots / LABEL_DOTS_PER_MM).toFixed(decimals)} mm`

/**
 * The array keys run from 0 to 10, which gives "Auto fit to box" for 0 and then widths of 1 to 10
 * dots.
 */
const BAR_WIDTHS = [...Array(11).keys()].map(dots => ({
  value: dots,
  label: dots ? `${counted(dots, 'dot')} (${inMm(dots, 3)} at 203 dpi)` : 'Auto fit to box',
}))

/** The element at the size at which it is printed, and the value that the estimates are made for. */
const asPrinted = ({ element, template, inBox }: Inspected) =>
  [{ ...element, ...inBox?.size }, element.content || buildSampleTestLabel(template).item_code] as const

/**
 * `children` is typed as one string, which is why the callers join their parts before passing
 * them.
 */
function Estimate({ isTooLarge, children }: { isTooLarge: boolean; children: string }) {
  return isTooLarge ? <Alert>{children}</Alert> : <Hint>{children}</Hint>
}

/**
 * A new value also clears `preview_content`, so a text left from the canvas does not stay beside a
 * different printed value. The remaining props, label and placeholder, pass straight to the input.
 */
function PrintedValue({
  element,
  change,
  ...field
}: Pick<Inspected, 'element' | 'change'> & { label: string; placeholder?: string }) {
  return (
    <TextField
      {...field}
      className="col-span-full"
      value={element.content ?? ''}
      onChange={content => change({ content, preview_content: '' })}
    />
  )
}

/**
 * Zero in the width list stands for automatic fitting. It is stored as null and read back as 0, so
 * the field holds either a real number of dots or nothing.
 */
export function BarcodeSection(inspected: Inspected) {
  const { element, change } = inspected
  const field = fieldsOf(element, change)
  // `printed` may differ from `element`: inside a text box the size given by the box replaces the
  // element's own, and without such a size the spread adds nothing. A blank content falls back to
  // the item code of the sample label, so an estimate exists before a value is typed.
  const [printed, value] = asPrinted(inspected)
  const { moduleW, barHDots, barWidthDots, fitsWidth } = computeBarcodeMetrics(printed, value)
  // The optional sentences start with a space and are empty when they do not apply, so joining
  // without a separator reads correctly. Passing the width through `toFixed` and `Number` drops
  // trailing zeros: 30.00 shows as 30 and 30.456 as 30.46.
  const estimate = [
    `Printer bars: ${counted(moduleW, 'dot')} wide × ${inMm(barHDots)} high.`,
    ` Estimated total width: ${inMm(barWidthDots)} in a ${Number(printed.width.toFixed(2))} mm box.`,
    fitsWidth ? '' : ' Bars exceed the box; widen it or reduce bar width.',
    moduleW === 1 ? ' One dot is the narrowest ZPL bar at this printer resolution.' : '',
  ]
  return (
    <Group title="Barcode">
      {field.choice('Symbology', 'barcode_symbology', SYMBOLOGIES)}
      <Select
        label="Printer bar width"
        className="col-span-full"
        options={BAR_WIDTHS}
        value={element.barcode_module_width ?? 0}
        onChange={dots => change({ barcode_module_width: dots || null })}
      />
      <Estimate isTooLarge={!fitsWidth}>{estimate.join('')}</Estimate>
      {field.check(
        'Show number under barcode (uses extra height — turn off if you have Item Code field)',
        'barcode_show_text',
      )}
      {field.check('Show decorative bars in preview', 'barcode_fake_bars', true)}
      <PrintedValue label="Printed barcode value (blank uses product item code)" {...{ element, change }} />
      <Hint>
        Decorative bars are preview only. Turn them off to inspect the real barcode. Printing always uses the
        actual value and printer bar width. Double-click the barcode to change the printed value.
      </Hint>
    </Group>
  )
}

/**
 * The estimate is left out altogether when the metrics come back empty; the value input and the
 * hint stay.
 */
export function QrSection(inspected: Inspected) {
  const { element, change } = inspected
  // The pair from `asPrinted` is spread into the two arguments, so its order, element first and
  // value second, has to match `computeQrMetrics`.
  const metrics = computeQrMetrics(...asPrinted(inspected))
  return (
    <Group title="QR Code">
      <PrintedValue
        label="Printed QR value (blank uses product item code)"
        placeholder="Item code or link"
        {...{ element, change }}
      />
      {metrics && (
        <Estimate isTooLarge={!metrics.fitsBox}>
          {[
            `Printer QR: ${counted(metrics.mag, 'dot')} per square. Estimated code size: ${inMm(metrics.printedDots)}.`,
            metrics.fitsBox ? '' : ' The QR code exceeds this box; enlarge it or shorten the value.',
            metrics.mag === 1
              ? ' One-dot squares may be difficult to scan; a larger box is recommended.'
              : '',
          ].join('')}
        </Estimate>
      )}
      <Hint>
        The canvas matches the printed QR size. Double-click to edit its value. Leave clear label space around
        the QR for reliable scanning.
      </Hint>
    </Group>
  )
}
