import { useRef } from 'react'
import { Icon } from '../controls/Icon'
import { close, search } from '../controls/icons'
import { TextField, type TextFieldProps } from './TextField'

type SearchFieldProps = Omit<TextFieldProps, 'type' | 'icon' | 'end' | 'ref'> & { clearName?: string }

/** The label is only spoken, unless `hideLabel` is false; the placeholder says what can be searched for. */
export function SearchField({ clearName = 'Clear', ...props }: SearchFieldProps) {
  const input = useRef<HTMLInputElement>(null)
  function clear() {
    props.onChange('')
    input.current?.focus()
  }
  return (
    <TextField
      hideLabel
      autoComplete="off"
      enterKeyHint="search"
      {...props}
      ref={input}
      onKeyDown={event => {
        props.onKeyDown?.(event)
        // The next scan takes the place of this one.
        if (event.key === 'Enter') event.currentTarget.select()
      }}
      type="search"
      icon={search}
      inputClass="ui-input--search"
      end={
        props.value && (
          <button
            type="button"
            className="ui-input__end"
            aria-label={clearName}
            disabled={props.disabled}
            onClick={clear}
          >
            <Icon of={close} size={16} />
          </button>
        )
      }
    />
  )
}
