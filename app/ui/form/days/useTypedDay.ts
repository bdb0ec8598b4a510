import { type ChangeEvent, type KeyboardEvent, useState } from 'react'
import { formatApiDateNumeric } from '../../../../common/time/dateDisplay'
import { useTypeOver } from '../useTypeOver'
import { readTypedDay } from './typedDay'

/** The first and the last day that can be chosen, as YYYY-MM-DD. */
export interface DayLimits {
  min?: string
  max?: string
}

interface Options {
  unreadFault?: string
  /** The other end of a range would follow each day on the way to the right one. */
  waitsForEnd?: boolean
}

/**
 * An input for a day. What is typed counts once the year has its four digits, since Back takes the field away before it is
 * left. Anything shorter waits until the field is left or Enter is pressed: 1.2.20 may yet become 1.2.2026.
 */
export function useTypedDay(
  value: string,
  onChange: (day: string) => void,
  limits: DayLimits,
  { unreadFault = 'Enter a day like 31.12.2026.', waitsForEnd }: Options = {},
) {
  const typeOver = useTypeOver()
  const [draft, setDraft] = useState<{ text: string; over: string; fault?: string } | null>(null)
  // A day that comes from elsewhere replaces what was typed.
  if (draft && draft.over !== value) setDraft(null)

  function settle() {
    if (!draft) return
    const day = draft.text.trim() && readTypedDay(draft.text)
    const fault = day === null ? unreadFault : faultOf(day, limits)
    setDraft(fault ? { ...draft, fault } : null)
    if (day !== null && !fault && day !== value) onChange(day)
  }

  function type(text: string) {
    const day = waitsForEnd ? null : readTypedDay(text)
    const isWhole = day !== null && text.trim().endsWith(day.slice(0, 4)) && !faultOf(day, limits)
    setDraft({ text, over: isWhole ? day : value })
    if (isWhole && day !== value) onChange(day)
  }

  return {
    fault: draft?.fault,
    forget: () => setDraft(null),
    input: {
      ...typeOver,
      type: 'text',
      inputMode: 'decimal',
      autoComplete: 'off',
      placeholder: 'dd.mm.yyyy',
      value: draft?.text ?? formatApiDateNumeric(value),
      // So that no form is saved with the day that stood there before.
      ref: (input: HTMLInputElement | null) => input?.setCustomValidity(draft?.fault ?? ''),
      onChange: (event: ChangeEvent<HTMLInputElement>) => type(event.target.value),
      onBlur: settle,
      onKeyDown: (event: KeyboardEvent) => event.key === 'Enter' && settle(),
    } as const,
  }
}

function faultOf(day: string, { min, max }: DayLimits): string | undefined {
  if (day && min && day < min) return `Choose ${formatApiDateNumeric(min)} or later.`
  if (day && max && day > max) return `Choose ${formatApiDateNumeric(max)} or earlier.`
}
