import { useState } from 'react'
import { Select } from '../../../../ui/controls/Select'
import { TextField } from '../../../../ui/form/TextField'

interface SelectOrCustomFieldProps {
  label: string
  /** Of the text field, and its name. */
  placeholder: string
  suggestions: readonly string[]
  value: string
  onChange: (value: string) => void
}

/** No suggestion is blank, so none is taken for it. */
const CUSTOM = ' '

/** One of the usual words, or one's own. */
export function SelectOrCustomField({
  label,
  placeholder,
  suggestions,
  value,
  onChange,
}: SelectOrCustomFieldProps) {
  // Typing "Sales" on the way to "Sales East" must not take the field away.
  const [isTyping, setTyping] = useState(false)
  const isSuggested = suggestions.includes(value.trim())
  const isCustom = isTyping || (value.trim() !== '' && !isSuggested)
  const options = [
    { value: '', label: 'Select…' },
    ...suggestions.map(text => ({ value: text, label: text })),
    { value: CUSTOM, label: 'Custom…' },
  ]

  function choose(chosen: string) {
    setTyping(chosen === CUSTOM)
    if (chosen !== CUSTOM) onChange(chosen)
    else if (isSuggested) onChange('')
  }
  function type(text: string) {
    setTyping(true)
    onChange(text)
  }

  return (
    <div className="grid grid-cols-1 content-start gap-2">
      <Select
        label={label}
        placeholder="Select…"
        options={options}
        value={isCustom ? CUSTOM : value.trim()}
        onChange={choose}
      />
      {isCustom && (
        <TextField hideLabel label={placeholder} placeholder={placeholder} value={value} onChange={type} />
      )}
    </div>
  )
}
