import { Select as Base } from '@base-ui/react/select'
import { type CSSProperties, type KeyboardEvent, type ReactNode, useRef } from 'react'
import { plainText } from '../../../common/text/cleanText'
import { Field, type FieldProps } from '../form/Field'
import { usePopupLayer } from '../layers/usePopupLayer'
import { Icon } from './Icon'
import { check, down } from './icons'

export interface Option<Value> {
  value: Value
  label: string
  icon?: ReactNode
  /** For words that show what they name, such as a typeface. */
  style?: CSSProperties
  disabled?: boolean
}

interface SelectProps<Value> extends FieldProps {
  options: readonly Option<Value>[]
  value: Value | null
  onChange: (value: Value) => void
  placeholder?: string
  disabled?: boolean
}

/** One of a few known choices. For long lists, with a search, there is `Combobox`. */
export function Select<Value>({
  options,
  value,
  onChange,
  placeholder,
  disabled,
  ...field
}: SelectProps<Value>) {
  const popup = usePopupLayer()
  const list = useRef<HTMLDivElement>(null)
  /** What the keys have marked. The pointer moves the mark on its way out of the list. */
  const keyed = useRef<{ text: string; option?: Option<Value> }>({ text: '' })

  function readMark({ key }: KeyboardEvent) {
    const isLetter = key.length === 1
    if (!isLetter && !/^(Arrow|Home|End|Page)/.test(key)) return
    if (isLetter) keyed.current.text += key
    const items = [...(list.current?.querySelectorAll('[role=option]') ?? [])]
    const marked = options[items.findIndex(item => item.hasAttribute('data-highlighted'))]
    if (marked && (!isLetter || plainText(marked.label).startsWith(plainText(keyed.current.text))))
      keyed.current.option = marked
  }

  /** As in the lists of a browser, what was typed counts however the list is left. */
  function takeKeyed() {
    const { option } = keyed.current
    if (option && option.value !== value) onChange(option.value)
  }
  return (
    <Field {...field}>
      {wiring => (
        <Base.Root
          open={popup.open}
          onOpenChange={(isOpen, { reason }) => {
            if (!isOpen && reason !== 'item-press') takeKeyed()
            keyed.current = { text: '' }
            popup.onOpenChange(isOpen)
          }}
          modal={false}
          items={options}
          value={value}
          disabled={disabled}
          onValueChange={next => next !== null && onChange(next)}
        >
          <Base.Trigger {...wiring} className="ui-input">
            <Base.Value
              placeholder={placeholder}
              className="min-w-0 flex-1 truncate"
              style={options.find(option => option.value === value)?.style}
            />
            <Icon of={down} size={16} className="text-muted" />
          </Base.Trigger>
          <Base.Portal>
            <Base.Positioner className="ui-popup-place" alignItemWithTrigger={false} sideOffset={4}>
              <Base.Popup ref={list} className="ui-popup" onKeyUp={readMark}>
                {options.map(option => (
                  <Base.Item
                    key={String(option.value)}
                    value={option.value}
                    disabled={option.disabled}
                    className="ui-option"
                  >
                    {option.icon}
                    <Base.ItemText className="min-w-0 [overflow-wrap:anywhere]" style={option.style}>
                      {option.label}
                    </Base.ItemText>
                    <Base.ItemIndicator className="ui-option__mark">
                      <Icon of={check} size={16} />
                    </Base.ItemIndicator>
                  </Base.Item>
                ))}
              </Base.Popup>
            </Base.Positioner>
          </Base.Portal>
        </Base.Root>
      )}
    </Field>
  )
}
