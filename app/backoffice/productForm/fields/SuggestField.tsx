import { type ComponentProps, type KeyboardEvent, type ReactNode, useEffect, useId, useState } from 'react'
import { Button } from '../../../ui/controls/Button'
import { TextField, type TextFieldProps } from '../../../ui/form/TextField'
import { useKeptText } from '../../../ui/form/useKeptText'
import type { EntryName } from '../state/enterOrder'
import { useProductFormStore } from '../state/store'

interface Suggestions {
  options: readonly { label: string; pick: () => void }[]
  hint?: string
}

interface SuggestFieldProps
  extends Pick<
    TextFieldProps,
    'label' | 'value' | 'onChange' | 'placeholder' | 'help' | 'onFocus' | 'onBlur'
  > {
  entry: EntryName
  /** Asked only while the list is open. */
  suggest: () => Suggestions
  /** This text was taken over from the last product, or is a code: the first click marks it, so that it is typed over. */
  kept?: string
  /** Offers "✕ Clear". */
  onClear?: false | (() => void)
  actions?: ReactNode
}

const MOST_SHOWN = 100

/** A text of one's own, with those that the shop has used below it. Enter takes one only after the Down arrow chose it. */
export function SuggestField({ entry, suggest, onClear, actions, kept, ...field }: SuggestFieldProps) {
  const form = useProductFormStore()
  const id = useId()
  const [isOpen, setOpen] = useState(false)
  const [marked, setMarked] = useState(-1)
  const typeOver = useKeptText(Boolean(kept) && kept === field.value)
  const { options: all, hint }: Suggestions = isOpen ? suggest() : { options: [] }
  const options = all.slice(0, MOST_SHOWN)
  const chosen = options[marked]
  useEffect(() => {
    document.getElementById(`${id}-${marked}`)?.scrollIntoView({ block: 'nearest' })
  }, [id, marked])

  function show(open: boolean) {
    setOpen(open)
    setMarked(-1)
  }
  function pick(option: Suggestions['options'][number]) {
    show(false)
    option.pick()
  }
  function onKeyDown(event: KeyboardEvent) {
    if (event.key === 'ArrowDown') {
      setOpen(true)
      setMarked(Math.min(marked + 1, options.length - 1))
    } else if (event.key === 'ArrowUp' && chosen) setMarked(marked - 1)
    else if (event.key === 'Enter' && chosen) pick(chosen)
    else if (event.key === 'Escape' && isOpen) show(false)
    else return
    event.preventDefault()
  }

  return (
    <div className="relative min-w-0">
      <LabelActions>
        {onClear && <LabelButton onClick={onClear}>✕ Clear</LabelButton>}
        {actions}
      </LabelActions>
      <TextField
        {...field}
        data-entry={entry}
        data-code={entry === 'barcode' ? '' : undefined}
        inputClass="*:text-ellipsis"
        autoComplete="off"
        role="combobox"
        aria-autocomplete="list"
        aria-expanded={options.length > 0}
        aria-controls={options.length > 0 ? id : undefined}
        aria-activedescendant={chosen && `${id}-${marked}`}
        onKeyDown={onKeyDown}
        onChange={text => {
          field.onChange(text)
          show(true)
        }}
        onFocus={event => {
          field.onFocus?.(event)
          // A save leads back to the name, and the list would lie over what is chosen for the next product.
          show(!form.getState().saving)
        }}
        onMouseDown={typeOver.onMouseDown}
        onClick={event => {
          typeOver.onClick(event)
          if (!isOpen) show(true)
        }}
        onBlur={event => {
          typeOver.onBlur()
          field.onBlur?.(event)
          show(false)
        }}
      />
      {(options.length > 0 || hint) && (
        // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the focus in the field
        <div
          className="ui-popup absolute inset-x-0 top-full z-10 mt-1"
          onMouseDown={event => event.preventDefault()}
        >
          {options.length > 0 && (
            <div
              id={id}
              role="listbox"
              aria-label="Suggestions"
              tabIndex={-1}
              className="max-h-56 overflow-auto"
            >
              {options.map((option, place) => (
                // biome-ignore lint/a11y/useKeyWithClickEvents: the keys arrive in the field
                <div
                  key={`${id}-${place.toString()}`}
                  id={`${id}-${place}`}
                  role="option"
                  tabIndex={-1}
                  aria-selected={place === marked}
                  data-highlighted={place === marked || undefined}
                  className="ui-option hover:bg-line"
                  onClick={() => pick(option)}
                >
                  <span className="min-w-0 leading-snug [overflow-wrap:anywhere]">{option.label}</span>
                </div>
              ))}
            </div>
          )}
          {hint && <p className="px-2.5 py-1.5 text-xs text-muted">{hint}</p>}
        </div>
      )}
    </div>
  )
}

/** Small buttons at the right of a label, within a positioned box around the field. */
export function LabelActions({ children }: { children: ReactNode }) {
  return <div className="absolute -top-1.5 -right-1.5 flex">{children}</div>
}

export function LabelButton(props: ComponentProps<'button'>) {
  return <Button variant="ghost" size="sm" className="px-1.5" {...props} />
}
