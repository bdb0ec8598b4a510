/*
 * Draws an editable list of options that the caller holds: chips that add a preset, a fieldset for
 * each option and a button that adds a blank one. Nothing is kept here. Adding, changing and
 * removing each build a new array for onChange, and the next render shows whatever options then
 * holds.
 */
import type { ReactNode } from 'react'
import { Button } from '../../../ui/controls/Button'
import { Chip } from '../../../ui/controls/Chip'

interface OptionListProps<Option> {
  options: Option[]
  onChange: (options: Option[]) => void
  presets: readonly Option[]
  blank: Option
  idPrefix: string
  words: { quickAdd: string; none: string; each: string; add: string }
  /**
   * The fields given to change are laid over the row, which is found by object identity; the other
   * rows stay the same objects.
   */
  renderFields: (option: Option, change: (fields: Partial<Option>) => void) => ReactNode
}

/**
 * Drops options whose name is empty or only spaces, as a freshly added blank is. The names that
 * stay are not trimmed.
 */
export const namedOnes = <Option extends { name: string }>(options: Option[]) =>
  options.filter(({ name }) => name.trim())

/** What a shopper chooses from at the checkout: common ones at one press, and the shop's own. */
export function OptionList<Option extends { id: string; name: string }>(props: OptionListProps<Option>) {
  const { options, onChange, words } = props
  // The id comes after the spread, to replace the one that a preset or the blank brings along. The
  // random part keeps two added in the same millisecond apart.
  const add = (option: Option) =>
    onChange([
      ...options,
      { ...option, id: `${props.idPrefix}${Date.now()}_${Math.random().toString(36).slice(2)}` },
    ])
  return (
    <>
      <p className="text-sm">{words.quickAdd}</p>
      <div className="flex flex-wrap gap-2">
        {props.presets.map(preset => {
          // A row named ' cash on delivery ' blocks the preset 'Cash on Delivery'. Renaming or
          // removing that row frees the chip again.
          const isThere = options.some(({ name }) => name.trim().toLowerCase() === preset.name.toLowerCase())
          return (
            <Chip key={preset.name} disabled={isThere} onClick={() => add(preset)}>
              {`${isThere ? '✓' : '+'} ${preset.name}`}
            </Chip>
          )
        })}
      </div>
      {options.length === 0 && <p className="py-3 text-sm text-muted">{words.none}</p>}
      {options.map((option, place) => (
        <fieldset
          key={option.id}
          aria-label={`${words.each} ${place + 1}`}
          className="grid min-w-0 grid-cols-3 gap-2 rounded-control border border-line p-3"
        >
          <b className="self-center text-sm font-semibold">{`${words.each} ${place + 1}`}</b>
          <Button
            variant="ghost"
            size="sm"
            className="col-span-2 justify-self-end"
            onClick={() => onChange(options.filter(one => one !== option))}
          >
            ✕ Remove
          </Button>
          {props.renderFields(option, fields =>
            onChange(options.map(one => (one === option ? { ...one, ...fields } : one))),
          )}
        </fieldset>
      ))}
      <Button variant="quiet" className="justify-self-start" onClick={() => add(props.blank)}>
        {words.add}
      </Button>
    </>
  )
}
