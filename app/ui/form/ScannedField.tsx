/*
 * Marks a text field with `data-code`; what the caller passes wins over the defaults.
 */
import { TextField, type TextFieldProps } from './TextField'
import { useKeptText } from './useKeptText'

/** For a code (`CODE_FIELD`). */
export function ScannedField(field: TextFieldProps) {
  return <TextField autoComplete="off" spellCheck={false} data-code="" {...useKeptText(true)} {...field} />
}
