import { Combobox as Base } from '@base-ui/react/combobox'
import { useRef, useState } from 'react'
import { plainText } from '../../../common/text/cleanText'
import { Field, type FieldProps } from '../form/Field'
import { useTypeOver } from '../form/useTypeOver'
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

/**
 * A choice from many: typing narrows the list. However the field is left, the name that was typed counts, and a text that
 * means nobody stays as a fault. The former choice never comes back by itself: it would be saved in place of the new one.
 */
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
  const popup = usePopupLayer(true, () => {
    arrowed.current = null
    setDraft(null)
  })
  const typeOver = useTypeOver()
  const { contains } = Base.useFilter()
  const [draft, setDraft] = useState<{ text: string; over: Value | null; fault?: string } | null>(null)
  // A choice that comes from elsewhere replaces what was typed.
  if (draft && draft.over !== value) setDraft(null)

  const chosen = options.find(option => option.value === value) ?? null
  const typed = plainText(draft?.text)
  // Enter takes the first: "Tea House" must not be "Green Tea House".
  const rankOf = ({ label }: Option<Value>) =>
    plainText(label) === typed ? 0 : plainText(label).startsWith(typed) ? 1 : 2
  const isChosen = (option: Option<Value>) => Number(option.value === value)
  // Of several with one name, the chosen one is meant again.
  const ranked = typed
    ? [...options].sort((a, b) => rankOf(a) - rankOf(b) || isChosen(b) - isChosen(a))
    : options
  const isMeant = ({ label, note }: (typeof options)[number]) =>
    contains(`${label} ${(onSearch && note) || ''}`, typed)

  /** The line that the arrow keys have marked, until the text changes. */
  const arrowed = useRef<Option<Value> | null>(null)

  function settle() {
    const marked = arrowed.current
    arrowed.current = null
    if (marked) {
      setDraft(null)
      if (marked.value !== value) onChange(marked.value)
      return
    }
    if (!draft) return
    const meant = ranked.filter(isMeant)
    const named = meant.filter(one => rankOf(one) === 0)
    const [first, another] = named.length > 0 ? named : meant
    // Of several with one name, only the person who types knows which is meant.
    const option = named.find(one => one.value === value) ?? (another ? undefined : first)
    const next = option?.value ?? null
    setDraft(option || !typed ? null : { ...draft, over: next, fault: 'Choose one from the list.' })
    if (next !== value) onChange(next)
  }

  return (
    <Field {...field} fault={draft?.fault ?? field.fault}>
      {wiring => (
        <Base.Root
          open={popup.open}
          onOpenChange={(isOpen, { reason }) => {
            // At the till a pressed button takes no focus, so that the field is not left.
            if (reason === 'outside-press') settle()
            popup.onOpenChange(isOpen)
          }}
          // Beside what a search finds stands the former choice, for its name.
          items={ranked.filter(option => !onSearch || !typed || option.value !== value || isMeant(option))}
          limit={MOST_SHOWN}
          // Enter would send the form with the former choice, whatever was typed.
          autoHighlight
          filter={onSearch ? null : undefined}
          value={chosen}
          disabled={disabled}
          onItemHighlighted={(option, { reason }) => {
            if (reason === 'keyboard') arrowed.current = option ?? null
          }}
          onValueChange={option => {
            arrowed.current = null
            setDraft(null)
            onChange(option?.value ?? null)
          }}
          inputValue={draft?.text ?? chosen?.label ?? ''}
          onInputValueChange={(text, { reason }) => {
            if (reason !== 'input-change') return
            arrowed.current = null
            setDraft({ text, over: value })
            onSearch?.(text)
          }}
        >
          <Base.InputGroup className="ui-input">
            <Base.Input
              {...wiring}
              {...typeOver}
              placeholder={placeholder}
              // So that no form is saved with the former choice.
              ref={(input: HTMLInputElement | null) => input?.setCustomValidity(draft?.fault ?? '')}
              onBlur={settle}
              onKeyDown={({ key, currentTarget: input }) =>
                key === 'Enter' && !input.hasAttribute('aria-activedescendant') && settle()
              }
            />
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
