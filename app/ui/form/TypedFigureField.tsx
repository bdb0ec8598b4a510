import { toPlainFigure } from '../../../common/text/typedAmount'
import { classes } from '../classes'
import { TextField, type TextFieldProps } from './TextField'
import { useTypeOver } from './useTypeOver'

/** How many decimals a figure is shown with, and how many it takes. */
export const DECIMALS = {
  money: [2, 2],
  quantity: [0, 3],
  weight: [0, 3],
  rate: [0, 6],
  whole: [0, 0],
} as const

export interface FigureRules {
  /** money: two decimals. quantity: up to three. weight: the same, with a point or a comma. rate: six. whole: none. */
  kind?: keyof typeof DECIMALS
  negative?: boolean
}

interface TypedFigureFieldProps extends Omit<TextFieldProps, 'type'>, FigureRules {
  /** The text was not typed, so that its commas only group. */
  isFormatted?: boolean
}

/** A figure that is kept as the text that was typed. It takes no letters, and the first key replaces what stood there. */
export function TypedFigureField({
  value,
  onChange,
  kind = 'money',
  negative,
  isFormatted,
  inputClass,
  ...rest
}: TypedFigureFieldProps) {
  const typeOver = useTypeOver()

  /** What the field then holds, or null for what does not fit. */
  function read(text: string): string | null {
    // Also when a key moves the digits between them.
    const isGrouped =
      kind === 'whole' || (isFormatted && value.includes(',') && Math.abs(text.length - value.length) <= 1)
    const ungrouped = text.replace(isGrouped ? /[,\s]/g : /\s/g, '')
    // A scale shows 1,250 for a kilo and a quarter.
    const typed = kind === 'weight' ? ungrouped.replace(',', '.') : ungrouped
    // Taking away is always allowed: a draft or a photo may have left any text.
    return fits(typed, { kind, negative }) || value.startsWith(typed) ? typed : null
  }

  return (
    <TextField
      autoComplete="off"
      inputMode={negative ? 'text' : kind === 'whole' ? 'numeric' : 'decimal'}
      {...rest}
      {...typeOver}
      inputClass={classes('ui-input--number', inputClass)}
      value={value}
      // Refused only after it was entered, a letter would leave the caret behind a figure that was marked.
      onBeforeInput={event => {
        const { value, selectionStart, selectionEnd } = event.currentTarget
        const text = value.slice(0, selectionStart ?? 0) + event.data + value.slice(selectionEnd ?? 0)
        if (read(text) === null) event.preventDefault()
      }}
      onChange={text => {
        const typed = read(text)
        if (typed !== null) onChange(typed)
      }}
      onFocus={event => {
        typeOver.onFocus(event)
        rest.onFocus?.(event)
      }}
      onClick={event => {
        typeOver.onClick(event)
        rest.onClick?.(event)
      }}
    />
  )
}

function fits(typed: string, { kind = 'money', negative }: FigureRules): boolean {
  const plain = toPlainFigure(typed)
  const [, sign, decimals] = /^(-?)\d*(?:\.(\d*))?$/.exec(plain) ?? []
  if (sign === undefined || (sign && !negative)) return false
  const [, most] = DECIMALS[kind]
  // A whole figure keeps the point: without it, 2.5 would go on as 25.
  return decimals === undefined || decimals.length <= most
}
