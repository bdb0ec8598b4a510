/*
 * Draws two groups of controls for the print design of vouchers, one for the QR code and one for
 * the cells of the sheet. Neither keeps state of its own: the current values come in through
 * `design.style`, and a change goes straight out through `save`. Each control sends only the field
 * it governs, such as `{ style: { gap: 2.5 } }`, and so relies on `save` to keep the rest of the
 * design.
 */
import { ChipGroup } from '../../../../ui/controls/Chip'
import { ColorPicker } from '../../../../ui/controls/ColorPicker'
import { Slider } from '../../../../ui/controls/Slider'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import type { SectionProps } from './PictureSections'
import { Section } from './Section'

/**
 * `as const` keeps each `value` a literal type instead of widening it to `string`, so a misspelt
 * pattern can be caught by the type check.
 */
const QR_PATTERNS = [
  { value: 'rounded', label: 'Rounded' },
  { value: 'dots', label: 'Dots' },
  { value: 'square', label: 'Square' },
] as const
const QR_COLORS = ['#111111', '#ffffff', '#7f1d1d', '#1e3a8a', '#065f46', '#581c87', '#9d174d']
const BORDER_COLORS = ['#ffffff', '#111111', '#d4af37', '#ec4899', '#38bdf8', '#9ca3af']
const WITHOUT_PLATE =
  'Without a background, choose a QR colour that stands out from the card, and test-scan one print.'

/**
 * The warning goes with the plate: with `qrPlate` false, `help` is the text, and with it true the
 * expression gives `false`, so no text is passed.
 */
export function QrSection({ design: { style }, save }: SectionProps) {
  return (
    <Section title="QR code" hint="A modern pattern that still scans.">
      <ChipGroup
        label="QR pattern"
        options={QR_PATTERNS}
        value={style.qrStyle}
        onChange={qrStyle => save({ style: { qrStyle } })}
      />
      <ToggleRow
        label="White background behind the QR code"
        help={!style.qrPlate && WITHOUT_PLATE}
        checked={style.qrPlate}
        onChange={qrPlate => save({ style: { qrPlate } })}
      />
      <ColorPicker
        label="QR colour"
        swatches={QR_COLORS}
        value={style.qrColor}
        onChange={qrColor => save({ style: { qrColor } })}
      />
    </Section>
  )
}

/**
 * Border thickness and colour are drawn only while `borderOn` is true. Switching it off saves that
 * one flag and sends no change to width or colour. The thickness slider starts at 0.1 mm because
 * having no border is said by the flag, not by a width of zero; gap and margin have no such flag
 * and do start at 0.
 */
export function CellsSection({ design: { style }, save }: SectionProps) {
  return (
    <Section
      title="Cells"
      hint="Cells touch each other by default. Add a gap or a border if you want to cut them out."
    >
      <Slider
        label="Gap between cells"
        min={0}
        max={12}
        step={0.5}
        unit="mm"
        value={style.gap}
        onChange={gap => save({ style: { gap } })}
      />
      <Slider
        label="Page margin"
        min={0}
        max={20}
        step={0.5}
        unit="mm"
        value={style.margin}
        onChange={margin => save({ style: { margin } })}
      />
      <ToggleRow
        label="Add a border to each cell"
        checked={style.borderOn}
        onChange={borderOn => save({ style: { borderOn } })}
      />
      {style.borderOn && (
        <>
          <Slider
            label="Border thickness"
            min={0.1}
            max={3}
            step={0.1}
            unit="mm"
            value={style.borderWidth}
            onChange={borderWidth => save({ style: { borderWidth } })}
          />
          <ColorPicker
            label="Border colour"
            swatches={BORDER_COLORS}
            value={style.borderColor}
            onChange={borderColor => save({ style: { borderColor } })}
          />
        </>
      )}
    </Section>
  )
}
