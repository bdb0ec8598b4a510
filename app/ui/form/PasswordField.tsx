/*
 * Wraps TextField with a button that switches the input between hidden and readable text. A caller
 * may replace the defaults for completion and spelling, but not `type` or `end`, which are set
 * after the props.
 */
import { useState } from 'react'
import { Icon } from '../controls/Icon'
import { eye, eyeOff } from '../controls/icons'
import { TextField, type TextFieldProps } from './TextField'

export function PasswordField(props: Omit<TextFieldProps, 'type' | 'end'>) {
  const [shown, setShown] = useState(false)
  return (
    <TextField
      autoComplete="current-password"
      autoCapitalize="none"
      spellCheck={false}
      {...props}
      type={shown ? 'text' : 'password'}
      end={
        <button
          type="button"
          className="ui-input__end"
          aria-label={shown ? 'Hide password' : 'Show password'}
          disabled={props.disabled}
          onClick={() => setShown(!shown)}
        >
          <Icon of={shown ? eyeOff : eye} />
        </button>
      }
    />
  )
}
