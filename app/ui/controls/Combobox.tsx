import { Combobox as Base } from '@base-ui/react/combobox'
import { type KeyboardEvent, useState } from 'react'
import { plainText } from '../../../common/text/cleanText'
import { Field, type FieldProps } from '../form/Field'
import { usePopupLayer } from '../layers/usePopupLayer'
import { Icon } from './Icon'
import { check, down } from './icons'
import type { Option } from './Select'

interface ComboboxProps<Value> extends FieldProps {
  options: readonly (Option<Value> & { note?: string })[]
  value: Value | null
  onChange: (value: Value | null) => void
  /** Given when the options come from a search of the caller's own; the text is then not filtered here. */
  onSearch?: (text: string) => void
  placeholder?: string
  disabled?: boolean
  emptyText?: string
}

const MOST_SHOWN = 100

/** A choice from many: typing narrows the list. */
export function Combobox<Value>(props: ComboboxProps<Value>) {
  const {
    options,
    value,
    onChange,
    onSearch,
    placeholder,
    disabled,
    emptyText = 'Nothing found',
    ...field
  } = props
  const popup = usePopupLayer()
  const [typed, setTyped] = useState('')
  // Enter takes the first: "Tea House" must not be "Green Tea House".
  const rankOf = ({ label }: Option<Value>) =>
    plainText(label) === typed ? 0 : plainText(label).startsWith(typed) ? 1 : 2
  const ranked = onSearch || !typed ? options : [...options].sort((a, b) => rankOf(a) - rankOf(b))

  /** Tab would bring the former choice back, though what was typed means one option. */
  function takeTyped({ key, currentTarget: input }: KeyboardEvent<HTMLInputElement>) {
    if (key !== 'Tab' || !typed) return
    const list = document.getElementById(input.getAttribute('aria-controls') ?? '')
    const [option, another] = list?.querySelectorAll<HTMLElement>('[role=option]') ?? []
    if (!another || (ranked[0] && rankOf(ranked[0]) === 0)) option?.click()
  }

  return (
    <Field {...field}>
      {wiring => (
        <Base.Root
          {...popup}
          items={ranked}
          limit={MOST_SHOWN}
          // Enter would send the form with the former choice, whatever was typed.
          autoHighlight
          filter={onSearch ? null : undefined}
          value={options.find(option => option.value === value) ?? null}
          disabled={disabled}
          onValueChange={option => {
            setTyped('')
            onChange(option?.value ?? null)
          }}
          onInputValueChange={(text, { reason }) => {
            if (reason !== 'input-change') return
            setTyped(plainText(text))
            onSearch?.(text)
          }}
        >
          <Base.InputGroup className="ui-input">
            <Base.Input {...wiring} placeholder={placeholder} onKeyDown={takeTyped} />
            <Base.Trigger className="ui-input__end" aria-label="Show all" tabIndex={-1}>
              <Icon of={down} size={16} />
            </Base.Trigger>
          </Base.InputGroup>
          <Base.Portal>
            <Base.Positioner className="ui-popup-place" sideOffset={4}>
              <Base.Popup className="ui-popup">
                <Base.Empty className="ui-popup__note">{emptyText}</Base.Empty>
                <Base.List>
                  {(option: Option<Value> & { note?: string }) => (
                    <Base.Item
                      key={String(option.value)}
                      value={option}
                      disabled={option.disabled}
                      className="ui-option"
                    >
                      {option.icon}
                      <span className="min-w-0">
                        <span className="block truncate">{option.label}</span>
                        {option.note && (
                          <span className="block truncate text-xs text-muted">{option.note}</span>
                        )}
                      </span>
                      <Base.ItemIndicator className="ui-option__mark">
                        <Icon of={check} size={16} />
                      </Base.ItemIndicator>
                    </Base.Item>
                  )}
                </Base.List>
              </Base.Popup>
            </Base.Positioner>
          </Base.Portal>
        </Base.Root>
      )}
    </Field>
  )
}
