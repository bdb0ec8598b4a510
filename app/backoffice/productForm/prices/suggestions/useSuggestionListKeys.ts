/*
 * Moves a mark through a list of suggestions by the arrow keys, hands the marked one to the caller
 * on Enter, and lets Escape close the list as a layer while it has entries.
 */
import { type KeyboardEvent, useEffect, useEffectEvent, useState } from 'react'
import { openLayer } from '../../../../ui/layers/layers'
import type { NumericSuggestion } from './numericSuggestions'

interface Handlers {
  choose: (suggestion: NumericSuggestion) => void
  close: () => void
}

/** Works a list from its input. Enter takes a figure only after an arrow has gone to it: what was typed comes first. */
export function useSuggestionListKeys(shown: readonly NumericSuggestion[], { choose, close }: Handlers) {
  const [active, setActive] = useState({ shown, index: -1 })
  // A new array takes the mark away during the render itself, so a caller must pass the same array
  // until its content changes; a fresh one at each render would never settle.
  if (active.shown !== shown) setActive({ shown, index: -1 })
  const { index } = active
  const isOpen = shown.length > 0

  const onEscape = useEffectEvent(close)
  useEffect(() => (isOpen ? openLayer({ onEscape: () => onEscape() }) : undefined), [isOpen])

  function onKeyDown(event: KeyboardEvent) {
    if (!isOpen) return
    const suggestion = shown[index]
    // With 3 entries, Down goes from -1 to 0 and from 2 back to 0; Up goes from -1 or 0 to 2.
    if (event.key === 'ArrowDown') setActive({ shown, index: (index + 1) % shown.length })
    else if (event.key === 'ArrowUp') setActive({ shown, index: (index > 0 ? index : shown.length) - 1 })
    else if (event.key === 'Enter' && suggestion) choose(suggestion)
    else return
    event.preventDefault()
  }

  return { activeIndex: index, onKeyDown }
}
