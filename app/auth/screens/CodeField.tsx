import { TextField, type TextFieldProps } from '../../ui/form/TextField'
import { useTypeOver } from '../../ui/form/useTypeOver'

export const isCode = (code: string) => /^\d{6}$/.test(code)

/** The six digits of a text message; phones offer them above the keyboard. A wrong code is typed over. */
export function CodeField({ onChange, ...field }: Omit<TextFieldProps, 'type' | 'inputMode'>) {
  return (
    <TextField
      {...field}
      {...useTypeOver()}
      inputMode="numeric"
      autoComplete="one-time-code"
      placeholder="000000"
      onChange={text => onChange(text.replace(/\D/g, '').slice(0, 6))}
    />
  )
}
