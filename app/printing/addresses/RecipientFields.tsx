/*
 * Draws the four inputs of an address and keeps none of their texts itself. The values come from
 * the caller, and what is typed goes back through `onChange` one field at a time. Name, street and
 * city offer suggestions out of `known`; the phone is a plain field.
 */
import type { ReactNode } from 'react'
import { LONGEST_ADDRESS_TEXT } from '../../../common/addresses/addressWire'
import { SuggestingField } from '../../ui/form/SuggestingField'
import { TextField } from '../../ui/form/TextField'
import { capitals, type Recipient, suggestFieldValues } from './book/printAddress'

export const SAMPLE: Recipient = {
  shopName: 'SUNRISE STORES',
  street: '12 TEMPLE ROAD',
  city: 'KANDY',
  phone: '0771234567',
}
const LABELS: Recipient = { shopName: 'Name / shop name', street: 'street', city: 'city', phone: 'phone' }

interface RecipientFieldsProps {
  values: Recipient
  onChange: (change: Partial<Recipient>) => void
  labels?: Recipient
  /** Whose texts are suggested. */
  known?: readonly Recipient[]
  nameNote?: ReactNode
  autoFocus?: boolean
}

export function RecipientFields({
  values,
  onChange,
  labels = LABELS,
  known = [],
  nameNote,
  autoFocus,
}: RecipientFieldsProps) {
  const field = (name: keyof Recipient) => ({
    name,
    label: <span className="inline-block first-letter:uppercase">{labels[name]}</span>,
    placeholder: SAMPLE[name],
    maxLength: LONGEST_ADDRESS_TEXT,
    value: values[name],
    // Holds the one field that was typed in, such as { city: 'KANDY' }, so the caller must merge
    // it into the other values.
    onChange: (text: string) => onChange({ [name]: text }),
  })
  const suggesting = (name: keyof Recipient) => ({
    ...field(name),
    suggestions: suggestFieldValues(name, values[name], known),
    // The suggestions are in capitals and the split below heeds case, so the typed text has to be
    // in capitals too.
    renderSuggestion: (text: string) => <Highlighted text={text} typed={capitals(values[name])} />,
  })
  return (
    <>
      <div className="relative min-w-0">
        <SuggestingField {...suggesting('shopName')} autoFocus={autoFocus} />
        <span role="status" className="absolute top-0 right-0 text-xs font-semibold text-warn">
          {nameNote}
        </span>
      </div>
      <SuggestingField {...suggesting('street')} />
      <SuggestingField {...suggesting('city')} />
      <TextField {...field('phone')} type="tel" autoComplete="off" />
    </>
  )
}

function Highlighted({ text, typed }: { text: string; typed: string }) {
  // 'KANDY' split at 'AN' gives 'K' and 'DY', and the mark goes before each part but the first. An
  // empty `typed` would split between all letters, but `suggestFieldValues` suggests nothing for
  // it.
  return text.split(typed).map((rest, place) => (
    <span key={place.toString()}>
      {place > 0 && <mark className="bg-accent-strong text-ink">{typed}</mark>}
      {rest}
    </span>
  ))
}
