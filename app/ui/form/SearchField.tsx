import { useRef } from 'react'
import { Icon } from '../controls/Icon'
import { close, search } from '../controls/icons'
import { TextField, type TextFieldProps } from './TextField'

/** The label is only spoken, unless `hideLabel` is false; the placeholder says what can be searched for. */
export function SearchField(props: Omit<TextFieldProps, 'type' | 'icon' | 'end' | 'ref'>) {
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
      type="search"
      icon={search}
      inputClass="ui-input--search"
      end={
        props.value && (
          <button
            type="button"
            className="ui-input__end"
            aria-label="Clear"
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
