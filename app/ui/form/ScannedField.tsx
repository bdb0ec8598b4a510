import { TextField, type TextFieldProps } from './TextField'
import { useKeptText } from './useKeptText'

/** Nobody adds to a code: a click marks it, and the next scan takes its place. */
export const CODE_FIELD = '[data-code]'

export function ScannedField(field: TextFieldProps) {
  return <TextField autoComplete="off" spellCheck={false} data-code="" {...useKeptText(true)} {...field} />
}
