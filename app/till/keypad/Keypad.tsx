/*
 * Draws the till's keypad from rows of keys, taken from a saved layout or else a default one. Each
 * key is resolved by its meaning: a character, Enter, Backspace, an action of the till or a custom
 * button; one that means nothing at the moment is left out. Presses go through `usePress` to the
 * same handlers for typing and searching, whichever layout is shown. The actions are worked out
 * anew on each render, so the hooks at the end exist largely to cause one when something changes.
 */
import './keypad.css'
import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react'
import { useStore } from 'zustand'
import { type CustomButton, getLocalCustomButtons } from '../../data/customButtons'
import { onAppEvent } from '../../foundation/events'
import { useLive } from '../../storage/live/useLive'
import { classes } from '../../ui/classes'
import { Icon } from '../../ui/controls/Icon'
import { backspace, box, scan } from '../../ui/controls/icons'
import { useMediaQuery } from '../../ui/page/useMediaQuery'
import { handleKeyboardBackspace, handleKeyboardInput } from '../cart/typing'
import { clearSearch, closeLayer, openLayer } from '../screen/openLayers'
import type { Till } from '../screen/tillStore'
import { handleKeyboardEnter } from '../search/enter'
import { CameraScanner } from './CameraScanner'
import { pressCustomButton } from './customButton'
import { type FunctionKey, functionKeys, PRECISE_POINTER } from './functionKeys'
import { buttonOfKey, defaultLayout, type KeypadKey, meaningOf, readSavedLayout } from './keypadLayout'
import { usePress } from './usePress'

const ACTION_PAUSE_MS = 300
const CUSTOM_PAUSE_MS = 500
/**
 * This id and the next also name the keys in layouts, so `leftOut` and `useFunctionKeys` must use
 * the same ones.
 */
const SCANNER_KEY = 'barcode-scanner'
const ALL_ITEMS_KEY = 'show-all-items'

/** Digits, commands and what else the till can do, for a finger. The keyboard has the same keys. */
export function Keypad({ till }: { till: Till }) {
  const buttons = useCustomButtons()
  const saved = useSavedLayout()
  const [isScanning, setScanning] = useState(false)
  const hasKeyboard = useMediaQuery(PRECISE_POINTER)
  const actions = useFunctionKeys(till, hasKeyboard, () => setScanning(!isScanning))
  const isNarrow = useMediaQuery('(max-width: 599px)')
  // Beside a keyboard lies a hand scanner; a phone has no room for every key.
  const leftOut = [hasKeyboard && SCANNER_KEY, isNarrow && ALL_ITEMS_KEY]
  // Only the default layout leaves keys out; a saved one shows them wherever it has put them.
  const usual = [...actions.keys()].filter(id => !leftOut.includes(id))
  const rows = saved ?? defaultLayout(usual, buttons)

  // The order matters: characters, Enter and Backspace are settled before actions and custom
  // buttons are considered.
  function keyOf(key: KeypadKey) {
    const meaning = meaningOf(key)
    const action = actions.get(meaning)
    const button = key.type === 'custom' && buttonOfKey(key, buttons, till.scope.id)
    // Exactly one character: "7" or "+" matches, a longer meaning such as "00" does not.
    if (/^[\d.+%-]$/.test(meaning)) return <CharacterKey key={key.id} till={till} character={meaning} />
    if (meaning === 'enter')
      return (
        <Key
          key={key.id}
          className="till-key--enter"
          onPress={() => handleKeyboardEnter(till)}
          pauseMs={ACTION_PAUSE_MS}
        >
          Enter
        </Key>
      )
    if (meaning === 'backspace')
      return (
        <Key key={key.id} name="Backspace" isInstant onPress={() => handleKeyboardBackspace(till)}>
          <Icon of={backspace} size={24} />
        </Key>
      )
    if (action) return <ActionKey key={key.id} {...action} />
    // The name joins icon and label for screen readers. The set drops a repeat, so a button with
    // "Tea" as both is read once, and a missing part leaves only a space, which is trimmed.
    if (button)
      return (
        <Key
          key={key.id}
          className="till-key--own"
          name={[...new Set([button.icon, button.label])].join(' ').trim()}
          hint={button.label ?? undefined}
          onPress={() => pressCustomButton(till, button)}
          pauseMs={CUSTOM_PAUSE_MS}
        >
          {button.icon || button.label}
        </Key>
      )
    return null
  }

  return (
    <div className="till-pad">
      {rows.map(row => {
        const keys = row.map(keyOf).filter(key => key !== null)
        // One digit or custom button in a row is enough to make it an ordinary one.
        const isActions = row.every(key => actions.has(meaningOf(key)))
        // A row whose keys are all left out would otherwise stand as an empty gap.
        if (keys.length === 0) return null
        return (
          <div
            key={row.map(({ id }) => id).join()}
            className={classes('till-pad__row', isActions && 'till-pad__row--actions')}
          >
            {keys}
          </div>
        )
      })}
      {isScanning && <CameraScanner till={till} onClose={() => setScanning(false)} />}
    </div>
  )
}

interface KeyProps {
  onPress: () => void
  /**
   * For a key with a second meaning when it is held down.
   */
  onHold?: () => void
  /**
   * Set for characters and Backspace, which are pressed in quick succession and get no pause.
   */
  isInstant?: boolean
  pauseMs?: number
  className?: string
  /**
   * Needed where the face of the key is an icon; it also serves as the tooltip when there is no
   * hint.
   */
  name?: string
  hint?: string
  children: ReactNode
}

/**
 * What is not named here (`onPress`, `onHold`, `isInstant`, `pauseMs`) goes to `usePress`, which
 * returns the props for the button.
 */
function Key({ className, name, hint, children, ...press }: KeyProps) {
  return (
    <button
      type="button"
      className={classes('till-key', className)}
      aria-label={name}
      title={hint ?? name}
      {...usePress(press)}
    >
      {children}
    </button>
  )
}

function CharacterKey({ till, character }: { till: Till; character: string }) {
  // The decimal point is not among them and looks like a digit key.
  const isCommand = /[+%-]/.test(character)
  // Only "%" has a second character, "@", printed small on the key. The minus is drawn as a longer
  // sign but typed as a plain hyphen.
  const holdsAt = character === '%'
  return (
    <Key
      className={isCommand ? 'till-key--command' : undefined}
      isInstant
      onPress={() => handleKeyboardInput(till, character)}
      onHold={holdsAt ? () => handleKeyboardInput(till, '@') : undefined}
      hint={holdsAt ? 'Click: % | Long Press: @' : undefined}
    >
      {character === '-' ? '−' : character}
      {holdsAt && <small aria-hidden="true">@</small>}
    </Key>
  )
}

/**
 * The hint puts together what there is: a reminder, the hint for holding or else the caption, and
 * the number, as in "All items (F2)" for a key numbered F2.
 */
function ActionKey(props: FunctionKey & { number?: string }) {
  const { id, caption, icon, run, hold, reminder, number } = props
  return (
    <Key
      className={classes('till-key--action', reminder && 'till-key--reminder')}
      hint={[reminder, hold?.hint ?? caption, number && `(${number})`].filter(Boolean).join(' ')}
      onHold={hold?.run}
      onPress={() => run?.()}
      pauseMs={ACTION_PAUSE_MS}
    >
      {number && <b aria-hidden="true">{number}</b>}
      <Icon of={icon} size={20} />
      <span data-key={id}>{caption}</span>
    </Key>
  )
}

/** The action keys that do something now, by their ids, each with its number where a keyboard has it. */
function useFunctionKeys(
  till: Till,
  hasKeyboard: boolean,
  toggleScanner: () => void,
): Map<string, FunctionKey & { number?: string }> {
  // The value is not used: the hook is here to render again when one of the three facts changes.
  // As a string it stays equal while they do, so a second line in the cart causes no render, but
  // emptying the cart does.
  useStore(till, state => `${state.bill.lines.length > 0} ${state.register.isOpen} ${state.remindCashOut}`)
  useFullscreen()
  // Numbered before keys are added or dropped: the third key is F3 even if the second does nothing
  // now. The two keys below have no number.
  const all = functionKeys(till).map((key, index) => ({
    ...key,
    number: hasKeyboard ? `F${index + 1}` : undefined,
  }))
  const scanner = {
    id: SCANNER_KEY,
    caption: 'Barcode scan',
    icon: scan,
    run: toggleScanner,
    number: undefined,
  }
  const allItems = {
    id: ALL_ITEMS_KEY,
    caption: 'All items',
    icon: box,
    run: () => toggleAllItems(till),
    number: undefined,
  }
  // Placed before whichever of the two ids comes first.
  all.splice(
    all.findIndex(({ id }) => id === 'close-register' || id === 'bill-history'),
    0,
    allItems,
    scanner,
  )
  // A map keeps the order of insertion, and the default layout takes the order of its actions from
  // there.
  return new Map(all.filter(({ run }) => run).map(key => [key.id, key]))
}

/**
 * The search is cleared both on opening and on closing the list.
 */
function toggleAllItems(till: Till): void {
  clearSearch(till)
  if (till.getState().layers.some(({ name }) => name === 'allItems')) closeLayer(till, 'allItems')
  else openLayer(till, 'allItems')
}

/**
 * Stands outside the component because `useSyncExternalStore` subscribes anew whenever it is given
 * another function.
 */
function followFullscreen(listener: () => void) {
  document.addEventListener('fullscreenchange', listener)
  return () => document.removeEventListener('fullscreenchange', listener)
}

const useFullscreen = () => useSyncExternalStore(followFullscreen, () => document.fullscreenElement !== null)

/**
 * One shared array, so that renders before the buttons are read all get the same reference.
 */
const NO_BUTTONS: readonly CustomButton[] = []

function useCustomButtons(): readonly CustomButton[] {
  return useLive(['pos_v3_custom_buttons'], getLocalCustomButtons).data ?? NO_BUTTONS
}

function useSavedLayout() {
  // The function itself is passed, so storage is read once on mounting and not at each render.
  const [layout, setLayout] = useState(readSavedLayout)
  // Reads again when the layout is changed, and `onAppEvent` returns what ends the listening.
  useEffect(() => onAppEvent('keyboardLayoutUpdated', () => setLayout(readSavedLayout())), [])
  return layout
}
