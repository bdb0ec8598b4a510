/*
 * Adds a suggestion list and the on-screen keypad to a figure field. The list depends on focus, on
 * not having been dismissed, on the field being open and on what is typed; choosing from it writes
 * the figure and moves the focus on. Typing or clicking brings a dismissed list back. The input
 * keeps the focus while the arrow keys move through the list, so the active option is announced by
 * its id.
 */
import { type KeyboardEvent, useId, useMemo, useState } from 'react'
import { formatRupeesCompact } from '../../../../common/money'
import { isHandheldDevice } from '../../../foundation/isHandheldDevice'
import { findEntry, focusNextEntryField } from '../state/enterOrder'
import { useProductForm, useProductFormStore } from '../state/store'
import { FigureField, type FigureFieldProps } from './FigureField'
import { openMoneyPad, type PadField } from './pad/padControl'
import { NumericSuggestionList } from './suggestions/NumericSuggestionList'
import { matchNumericSuggestions, type NumericSuggestion } from './suggestions/numericSuggestions'
import { useSuggestionListKeys } from './suggestions/useSuggestionListKeys'

interface MoneyFieldProps extends FigureFieldProps {
  name: PadField
  /** The figures of other products. */
  offer?: { label: string; all: readonly NumericSuggestion[]; take: (figure: number) => void }
}

/**
 * One shared array keeps the identity of the shown list steady while it is closed, even as the
 * typed text changes.
 */
const NONE: readonly NumericSuggestion[] = []

/** A figure that can also be chosen from a list or typed on the keypad. */
export function MoneyField({ name, offer, onKeyDown, ...input }: MoneyFieldProps) {
  const form = useProductFormStore()
  const { [name]: typed, fieldSettings } = useProductForm(name, 'fieldSettings')
  const [hasFocus, setFocus] = useState(false)
  const [isDismissed, setDismissed] = useState(false)
  const listId = useId()
  const isMoney = name !== 'quantity'
  const isLocked = input.readOnly || input.disabled
  // Undefined stands for a closed list and spares the matching for fields that are not in use.
  const all = hasFocus && !isDismissed && !isLocked ? offer?.all : undefined
  const shown = useMemo(
    () => (all ? matchNumericSuggestions(all, typed, { isMoney }) : NONE),
    [all, typed, isMoney],
  )
  const isOpen = shown.length > 0
  const list = useSuggestionListKeys(shown, { choose, close: () => setDismissed(true) })

  // Dismissal is set explicitly because the focus may stay here if there is no next field, and the
  // list would otherwise remain open.
  function choose({ value }: NumericSuggestion) {
    offer?.take(value)
    setDismissed(true)
    focusNextEntryField(form, name)
  }

  function afterTyping() {
    setDismissed(false)
    // The first digit of a price brings the save bar, which must not lie over it.
    if (!form.getState().moneyPadField) findEntry(form, name)?.scrollIntoView({ block: 'nearest' })
  }

  // Runs on click as well as on focus, since a click into a field that already has the focus
  // raises no focus event. A locked field takes the focus but opens no keypad.
  function begin() {
    setFocus(true)
    setDismissed(false)
    if (!isLocked) openMoneyPad(form, name)
  }

  return (
    <div className="relative min-w-0" data-money-field>
      <FigureField
        {...input}
        {...(offer && { role: 'combobox', 'aria-autocomplete': 'list', 'aria-expanded': isOpen })}
        name={name}
        // Before the field is touched: afterwards the keyboard of the device would be on its way.
        inputMode={fieldSettings.onScreenKeyboardEnabled && isHandheldDevice() ? 'none' : 'decimal'}
        aria-controls={isOpen ? listId : undefined}
        aria-activedescendant={list.activeIndex < 0 ? undefined : `${listId}-${list.activeIndex}`}
        onFocus={begin}
        onClick={begin}
        onBlur={() => setFocus(false)}
        onTyped={afterTyping}
        onKeyDown={(event: KeyboardEvent<HTMLInputElement>) => {
          // The handler of the caller sees the key before the list does.
          onKeyDown?.(event)
          list.onKeyDown(event)
        }}
      />
      {offer && isOpen && (
        <NumericSuggestionList
          id={listId}
          label={offer.label}
          suggestions={shown}
          activeIndex={list.activeIndex}
          formatValue={({ value }) => (isMoney ? formatRupeesCompact(value) : String(value))}
          onSelect={choose}
        />
      )}
    </div>
  )
}
