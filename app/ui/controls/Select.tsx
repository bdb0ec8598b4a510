import { Select as Base } from '@base-ui/react/select'
import { type CSSProperties, type KeyboardEvent, type ReactNode, useRef } from 'react'
import { plainText } from '../../../common/text/cleanText'
import { Field, type FieldProps } from '../form/Field'
import { undoIfScanned } from '../form/fieldScans'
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

/** After it another name begins. */
const TYPING_PAUSE_MS = 1_000
const NOTHING_KEYED = { text: '', at: 0 }

const beginsWith = ({ label }: Option<unknown>, text: string) => plainText(label).startsWith(plainText(text))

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
  const keyed = useRef<{ text: string; at: number; option?: Option<Value> }>(NOTHING_KEYED)
  const itemsOf = () => [...(list.current?.querySelectorAll<HTMLElement>('[role=option]') ?? [])]

  /** Letters mark the name that begins with all of them; a text with which none begins changes nothing. */
  function hearLetter(event: KeyboardEvent) {
    const { key, timeStamp, ctrlKey, metaKey, altKey } = event
    const { text, at, option = options.find(one => one.value === value) } = keyed.current
    const typed = timeStamp - at < TYPING_PAUSE_MS ? text + key : key
    if (key.length > 1 || ctrlKey || metaKey || altKey || !typed.trim()) return
    event.preventDefault()
    event.stopPropagation()
    const isSame = [...typed].every(letter => letter === key)
    const meant = options.filter(one => !one.disabled && beginsWith(one, isSame ? key : typed))
    const place = option ? meant.indexOf(option) : -1
    // The same letter again goes on to the next name.
    const next = place >= 0 && !isSame ? option : meant[(place + 1) % meant.length]
    keyed.current = { text: typed, at: timeStamp, option: next ?? keyed.current.option }
    if (!next) return
    if (popup.open) itemsOf()[options.indexOf(next)]?.focus()
    else if (next.value !== value) {
      undoIfScanned(() => onChange(value as Value)) // nothing, where nothing was chosen
      onChange(next.value)
    }
  }

  function hearArrow({ key }: KeyboardEvent) {
    if (!/^(Arrow|Home|End|Page)/.test(key)) return
    const marked = options[itemsOf().findIndex(item => item.hasAttribute('data-highlighted'))]
    if (marked && !marked.disabled) keyed.current = { ...keyed.current, option: marked }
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
            keyed.current = NOTHING_KEYED
            popup.onOpenChange(isOpen)
          }}
          modal={false}
          items={options}
          value={value}
          disabled={disabled}
          onValueChange={next => next !== null && onChange(next)}
        >
          <Base.Trigger {...wiring} className="ui-input" onKeyDownCapture={hearLetter}>
            <Base.Value
              placeholder={placeholder}
              className="min-w-0 flex-1 truncate"
              style={options.find(option => option.value === value)?.style}
            />
            <Icon of={down} size={16} className="text-muted" />
          </Base.Trigger>
          <Base.Portal>
            <Base.Positioner className="ui-popup-place" alignItemWithTrigger={false} sideOffset={4}>
              <Base.Popup ref={list} className="ui-popup" onKeyDownCapture={hearLetter} onKeyUp={hearArrow}>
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
