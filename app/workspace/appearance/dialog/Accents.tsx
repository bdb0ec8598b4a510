/*
 * Lets a person set two accent colours by picker or hex text, or take a ready pair. The fields
 * show the resolved colours, and a valid entry goes through `update` into the preferences, from
 * which the next render resolves them again. Text that is not yet a colour lives only in local
 * state.
 */
import { useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { ACCENT_PAIRS } from '../choices'
import { isHexColor } from '../preferences'
import type { AppearanceState } from '../useAppearance'
import { resolveAccentPair } from '../variables'

/**
 * Label and preference key. The order has to be that of the resolved pair, because the colour is
 * found by index.
 */
const FIELDS = [
  ['Accent', 'primaryColor'],
  ['Accent 2', 'secondaryColor'],
] as const

export function Accents({ preferences, update }: Pick<AppearanceState, 'preferences' | 'update'>) {
  const { accent, primaryColor, secondaryColor } = preferences
  const colors = resolveAccentPair(preferences)
  // What is being typed; everything else shows the colours as they are.
  const [typed, setTyped] = useState<{ field: string; text: string } | null>(null)
  // Clears both own colours together with the new id, since either one left over would keep the
  // pair from being marked as chosen.
  const choose = (id: string) => update({ accent: id, primaryColor: null, secondaryColor: null })

  return (
    <>
      <div className="grid grid-cols-2 gap-3">
        {FIELDS.map(([label, field], index) => {
          const color = colors[index]
          // Text is remembered before it is checked, so half a colour such as `#3b8` on its way to
          // `#3b82f6` can stay in the field. The preference changes only when `isHexColor` accepts
          // the text.
          const take = (text: string) => {
            setTyped({ field, text })
            if (isHexColor(text)) update({ [field]: text })
          }
          return (
            <div key={field} className="ui-field">
              <span className="ui-field__label">{label}</span>
              <div className="appearance-color">
                <input
                  type="color"
                  aria-label={label}
                  value={color}
                  onChange={event => take(event.target.value)}
                />
                <input
                  className="ui-input min-w-0"
                  aria-label={`${label} hex`}
                  maxLength={7}
                  spellCheck={false}
                  value={typed?.field === field ? typed.text : color}
                  onChange={event => take(event.target.value)}
                  onBlur={() => setTyped(null)}
                />
              </div>
            </div>
          )
        })}
      </div>
      <fieldset className="appearance-swatches" aria-label="Accent colour">
        {ACCENT_PAIRS.map(({ id, label, color }) => {
          // A pair counts as chosen only without own colours: `blue` with a `primaryColor` of
          // `#112233` marks no swatch.
          const isChosen = !primaryColor && !secondaryColor && accent === id
          return (
            <button
              key={id}
              type="button"
              aria-label={`${label} accent`}
              aria-pressed={isChosen}
              onClick={() => choose(id)}
            >
              <i style={{ background: color }}>{isChosen && '✓'}</i>
              {label}
            </button>
          )
        })}
      </fieldset>
      <Button variant="ghost" size="sm" onClick={() => choose('orange')}>
        Reset colours
      </Button>
    </>
  )
}
