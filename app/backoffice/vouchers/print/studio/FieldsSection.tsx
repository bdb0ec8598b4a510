/*
 * Lets the user edit the fields printed on a voucher and its footer message. Picking a field
 * reports its id to the caller, which hands it back as the selection, and the panel below then
 * edits that field. Changes are worked out on the fields passed in and saved at once as the
 * design's elements, so the card shown elsewhere follows from the saved design. The one state kept
 * here is the footer text while it is being typed.
 */
import { useState } from 'react'
import { LONGEST_FOOTER } from '../../../../../common/vouchers/printSettings'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { Choice } from '../../../../ui/controls/Choice'
import { ColorPicker } from '../../../../ui/controls/ColorPicker'
import { Slider } from '../../../../ui/controls/Slider'
import { TextField } from '../../../../ui/form/TextField'
import {
  automaticTextColor,
  colorAllText,
  isTextField,
  patchVoucherField,
  type VoucherPrintElement,
} from '../design/fields'
import type { FieldId } from '../design/sampleLayouts'
import type { SectionProps } from './PictureSections'
import { Section } from './Section'

const SWATCHES = ['#111111', '#7f1d1d', '#1e3a8a', '#065f46', '#581c87', '#9d174d', '#92400e', '#fde68a']
/**
 * The value serves as its own label.
 */
const ALIGNMENTS = (['left', 'center', 'right'] as const).map(value => ({ value, label: value }))

interface FieldsSectionProps extends SectionProps {
  /**
   * The fields as they now stand. Every change starts from this list, not from the elements in the
   * design.
   */
  fields: readonly VoucherPrintElement[]
  /**
   * Needed just to work out the text colour that suits the background.
   */
  backgroundId: string
  /**
   * Held by the caller, so that other views can share the same selection.
   */
  selected: FieldId
  onSelect: (id: FieldId) => void
}

/**
 * Showing and selecting are apart: the checkbox changes `enabled` without selecting the field, and
 * a hidden field can still be picked and edited. Text fields get size and colour controls, while
 * the others get a hint to drag them.
 */
export function FieldsSection({
  design,
  save,
  fields,
  backgroundId,
  selected,
  onSelect,
}: FieldsSectionProps) {
  // The stored footer never ends in a blank and is never empty, which a text that is being typed may be.
  const [typedFooter, setTypedFooter] = useState<string>()
  // Undefined if the selected id is not among the fields, and the panel is then left out.
  const field = fields.find(({ id }) => id === selected)
  // Passes on just the changed properties, such as `{ align: 'center' }`, to be put into the field
  // with this id.
  const patch = (id: FieldId, changes: Partial<VoucherPrintElement>) =>
    save({ elements: patchVoucherField(fields, id, changes) })
  // Serves two buttons: one spreads the colour of the picked field, the other a colour worked out
  // from the background.
  const colorAll = (color: string) => save({ elements: colorAllText(fields, color) })

  return (
    <Section title="Text and fields" hint="Pick a field to change its colour, size and position.">
      <div className="grid grid-cols-2 gap-1.5">
        {fields.map(({ id, label, enabled }) => (
          <div
            key={id}
            className={classes(
              'flex items-center rounded-control',
              id === selected ? 'bg-accent-light ring-2 ring-accent' : 'bg-raised',
            )}
          >
            <label className="flex size-control flex-none items-center justify-center">
              <input
                type="checkbox"
                className="ui-check"
                aria-label={`Show ${label}`}
                checked={enabled}
                onChange={event => patch(id, { enabled: event.target.checked })}
              />
            </label>
            <button
              type="button"
              aria-pressed={id === selected}
              className={classes(
                'h-control flex-1 rounded-control text-left text-sm',
                !enabled && 'text-muted line-through',
              )}
              onClick={() => onSelect(id)}
            >
              {label}
            </button>
          </div>
        ))}
      </div>
      {field && (
        <div className="grid grid-cols-1 gap-3 rounded-control border border-line p-3">
          <Choice
            label={field.label}
            options={ALIGNMENTS}
            value={field.align}
            onChange={align => patch(field.id, { align })}
          />
          {isTextField(field.id) ? (
            <>
              <Slider
                label={`${field.label} size`}
                min={2}
                max={28}
                step={0.2}
                value={field.font}
                onChange={font => patch(field.id, { font })}
              />
              <ColorPicker
                label={`${field.label} colour`}
                swatches={SWATCHES}
                value={field.color}
                onChange={color => patch(field.id, { color })}
              />
              <div className="flex flex-wrap gap-2">
                <Button variant="quiet" size="sm" onClick={() => colorAll(field.color)}>
                  Use this colour for all text
                </Button>
                <Button variant="quiet" size="sm" onClick={() => colorAll(automaticTextColor(backgroundId))}>
                  Match the background colour
                </Button>
              </div>
            </>
          ) : (
            <p className="text-sm text-muted">Drag the field to move it and the pink corner to resize it.</p>
          )}
        </div>
      )}
      <TextField
        label="Footer message"
        maxLength={LONGEST_FOOTER}
        value={typedFooter ?? design.footer}
        onChange={footer => {
          // Kept as typed, so "Thank you " keeps its blank while the next word is on its way. An
          // emptied box stays empty too, because `??` falls back to the stored footer for
          // undefined but not for an empty text.
          setTypedFooter(footer)
          // Saved with each change, not on leaving the box. Leaving it drops the typed text, and
          // the box then shows the footer as it was stored.
          save({ footer })
        }}
        onBlur={() => setTypedFooter(undefined)}
      />
    </Section>
  )
}
