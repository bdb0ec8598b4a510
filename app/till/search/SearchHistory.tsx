/*
 * Draws the remembered searches as chips, split into much used and recent ones. The list is held
 * in state, filtered by the typed text at each drawing, and read from the store again after a
 * removal. A press on a chip hands its text to pickFromHistory; a hold or a right click forgets
 * it.
 */
import { useState } from 'react'
import { usePress } from '../keypad/usePress'
import type { Till } from '../screen/tillStore'
import { pickFromHistory } from './enter'
import {
  readSearchHistory,
  removeSearchHistoryEntry,
  type SearchHistoryEntry,
  searchHistoryView,
} from './searchHistory'

/** What was searched for before, to pick with one press. Nothing while there is nothing that fits the text. */
export function SearchHistory({ till, typed }: { till: Till; typed: string }) {
  // The initializer runs only at mounting, so a search recorded while this is on the screen shows
  // up after the next mounting or removal.
  const [entries, setEntries] = useState(() => readSearchHistory(till.scope))
  const { mostUsed, recent } = searchHistoryView(entries, typed)
  if (mostUsed.length + recent.length === 0) return null
  const remove = (entry: SearchHistoryEntry) => {
    removeSearchHistoryEntry(till.scope, entry.q)
    setEntries(readSearchHistory(till.scope))
  }
  const chip = (entry: SearchHistoryEntry) => (
    <HistoryChip
      key={entry.q}
      entry={entry}
      onPick={() => pickFromHistory(till, entry.q)}
      onRemove={() => remove(entry)}
    />
  )
  return (
    <div className="till-history">
      {mostUsed.length > 0 && (
        <fieldset>
          <legend>Most used</legend>
          <div>{mostUsed.map(chip)}</div>
        </fieldset>
      )}
      {recent.length > 0 && (
        <fieldset>
          <legend>Recent</legend>
          <div>{recent.map(chip)}</div>
        </fieldset>
      )}
    </div>
  )
}

interface HistoryChipProps {
  entry: SearchHistoryEntry
  onPick: () => void
  onRemove: () => void
}

function HistoryChip({ entry: { q, useCount }, onPick, onRemove }: HistoryChipProps) {
  const press = usePress({ onPress: onPick, onHold: onRemove })
  const isMuchUsed = useCount > 1
  return (
    <button
      type="button"
      className="ui-chip"
      title={`${isMuchUsed ? `Most used (${useCount}×): ` : ''}${q} — long-press to remove`}
      {...press}
      onContextMenu={event => {
        // The browser's menu is kept away whatever raised the event, but only button 2, the right
        // one, removes here. A hold is left to onHold.
        event.preventDefault()
        if (event.button === 2) onRemove()
      }}
    >
      {isMuchUsed && '★ '}
      {q}
    </button>
  )
}
