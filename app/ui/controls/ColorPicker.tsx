/*
 * Offers a row of round colour buttons followed by the browser's own colour field. Both report
 * through the same `onChange`, and the caller holds the value; a single button can also be used
 * alone.
 */
import { classes } from '../classes'

/**
 * The offset leaves a gap in the surface colour, so the ring stands apart even from a swatch of
 * its own colour.
 */
const RING = 'ring-2 ring-ink ring-offset-2 ring-offset-surface'
const ROUND = 'size-7 flex-none rounded-full border border-muted pointer-coarse:size-11'

interface SwatchProps {
  color: string
  /** Spoken, since a colour has no words. */
  name: string
  tip?: string
  on: boolean
  onClick: () => void
}

export function Swatch({ color, name, tip, on, onClick }: SwatchProps) {
  return (
    <button
      type="button"
      aria-label={name}
      aria-pressed={on}
      title={tip}
      className={classes(ROUND, on && RING)}
      style={{ background: color }}
      onClick={onClick}
    />
  )
}

interface ColorPickerProps {
  label: string
  swatches: readonly string[]
  /** "#" and six digits, in small letters. */
  value: string
  onChange: (color: string) => void
}

/** A colour for something that is printed: one of a few, or any other. */
export function ColorPicker({ label, swatches, value, onChange }: ColorPickerProps) {
  // Colours are compared as text: "#AA0000" among the swatches would not be marked for "#aa0000",
  // which is how the colour field writes it. Each swatch is also a key, so none may occur twice.
  return (
    <fieldset className="min-w-0">
      <legend className="ui-field__label mb-2">{label}</legend>
      <div className="flex flex-wrap items-center gap-2">
        {swatches.map(color => (
          <Swatch
            key={color}
            color={color}
            name={`${label} ${color}`}
            on={color === value}
            onClick={() => onChange(color)}
          />
        ))}
        <input
          type="color"
          aria-label={`${label} custom`}
          title="Another colour"
          className="h-7 w-9 cursor-pointer rounded-small pointer-coarse:size-11"
          value={value}
          onChange={event => onChange(event.target.value)}
        />
      </div>
    </fieldset>
  )
}
