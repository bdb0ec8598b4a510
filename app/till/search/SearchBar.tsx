import './search.css'
import { type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { onAppEvent } from '../../foundation/events'
import { markUiActivity } from '../../storage/database/busy'
import { Icon } from '../../ui/controls/Icon'
import { IconButton } from '../../ui/controls/IconButton'
import { arrowLeft, close, gear, search } from '../../ui/controls/icons'
import { SEARCH_FIELD_ID } from '../screen/keys'
import { clearSearch, closeLayer, openLayer } from '../screen/openLayers'
import { SettingsDialogContext } from '../screen/SettingsLayer'
import { setSearchText, type Till } from '../screen/tillStore'

/** The one field of the till: codes, names, amounts and commands. */
export function SearchBar({
  till,
  onBack,
  children,
}: {
  till: Till
  onBack: () => void
  children?: ReactNode
}) {
  const searchText = useStore(till, state => state.entry.searchText)
  const field = useRef<HTMLInputElement>(null)
  /** The device's own keyboard covers half of a small screen: it comes only when the field itself is pressed. */
  const [hasKeyboard, setKeyboard] = useState(false)
  const typed = useRef('')

  // With a mouse and real keys the caret shows where they type.
  useEffect(() => {
    const focus = () => {
      if (matchMedia('(pointer: fine)').matches) field.current?.focus()
    }
    focus()
    return onAppEvent('posPageActivated', focus)
  }, [])

  // What was typed has been taken: the screen keyboard gives the bill back.
  useEffect(() => {
    if (hasKeyboard && searchText === '' && typed.current !== '') field.current?.blur()
    typed.current = searchText
  }, [hasKeyboard, searchText])

  const hasSettings = Boolean(useContext(SettingsDialogContext))
  return (
    <div className="till-search" data-takes-scans="">
      <IconButton name="Back" icon={arrowLeft} size="lg" onClick={onBack} />
      <Icon of={search} className="till-search__icon" />
      <input
        ref={field}
        id={SEARCH_FIELD_ID}
        aria-label="Search"
        placeholder="Search products, @customer, &employee, #bill, or EXCH-token..."
        autoComplete="off"
        autoCapitalize="off"
        spellCheck={false}
        enterKeyHint="enter"
        inputMode={hasKeyboard ? 'text' : 'none'}
        value={searchText}
        onChange={event => {
          markUiActivity()
          typed.current = event.target.value
          setSearchText(till, event.target.value)
          closeLayer(till, 'searchHistory')
        }}
        onPointerDown={event => {
          if (event.pointerType !== 'mouse' && !hasKeyboard) {
            // The keyboard opens for a field that gets the focus in this very mode.
            event.currentTarget.blur()
            event.currentTarget.inputMode = 'text'
            setKeyboard(true)
          }
          if (!searchText) openLayer(till, 'searchHistory')
        }}
        onBlur={({ relatedTarget }) => {
          setKeyboard(false)
          if (!relatedTarget?.closest('.till-history')) closeLayer(till, 'searchHistory')
        }}
      />
      {/* Hidden by its style while there is nothing to clear: a scan then costs no drawing here. */}
      <IconButton
        className="till-search__clear"
        name="Clear search"
        icon={close}
        size="lg"
        onClick={() => clearSearch(till)}
      />
      {children}
      {hasSettings && (
        <IconButton name="Settings" icon={gear} size="lg" onClick={() => openLayer(till, 'settings')} />
      )}
    </div>
  )
}
