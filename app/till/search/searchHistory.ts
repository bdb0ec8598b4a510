import { readNumber } from '../../../common/text/numbers'
import { posScopeKey } from '../../data/tillScope'
import { readJsonSetting } from '../../foundation/settingsStore'
import { lsColon } from '../../foundation/slot'
import type { TillScope } from '../screen/tillStore'

export interface SearchHistoryEntry {
  /** The text as it was first typed. */
  q: string
  useCount: number
  lastUsed: number
}

const SEARCH_HISTORY_LIMIT = 80
const MOST_CHARACTERS = 80

const keyOf = (scope: TillScope) => lsColon(`pos:search:${posScopeKey(scope)}`)
const isSameText = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()

/** What this person searched for in this branch, newest first. Earlier versions stored plain texts. */
export function readSearchHistory(scope: TillScope): SearchHistoryEntry[] {
  const stored = readJsonSetting(keyOf(scope))
  const entries: unknown[] = Array.isArray(stored) ? stored : []
  return entries
    .map(entry => {
      const { q, useCount, lastUsed } = (typeof entry === 'string' ? { q: entry } : (entry ?? {})) as Partial<
        Record<keyof SearchHistoryEntry, unknown>
      > // checked field by field
      return {
        q: typeof q === 'string' ? q.trim() : '',
        useCount: Math.max(1, readNumber(useCount) ?? 1),
        lastUsed: readNumber(lastUsed) ?? 0,
      }
    })
    .filter(({ q }) => q !== '')
}

function store(scope: TillScope, entries: SearchHistoryEntry[]): void {
  try {
    localStorage.setItem(keyOf(scope), JSON.stringify(entries.slice(0, SEARCH_HISTORY_LIMIT)))
  } catch {
    // Only the shortcuts are lost.
  }
}

const COMMAND = /^(\d+([.,]\d+)?\s*[%+-]|[%-]\s*\d+([.,]\d+)?)$/
/** Vouchers are as good as cash, and staff cards approve discounts: nobody may read them off the screen. */
const SECRET = /^(&[a-z0-9]{19}|GV-.*|EXCH-.*)$/i

export function isSearchHistoryWorthy(typed: string): boolean {
  const text = typed.trim()
  return text.length <= MOST_CHARACTERS && /[a-z0-9]/i.test(text) && !COMMAND.test(text) && !SECRET.test(text)
}

export function recordSearchHistory(scope: TillScope, typed: string): void {
  if (!isSearchHistoryWorthy(typed)) return
  const text = typed.trim()
  const entries = readSearchHistory(scope)
  const known = entries.find(({ q }) => isSameText(q, text))
  const newest = { q: known?.q ?? text, useCount: (known?.useCount ?? 0) + 1, lastUsed: Date.now() }
  store(scope, [newest, ...entries.filter(entry => entry !== known)])
}

export function removeSearchHistoryEntry(scope: TillScope, text: string): void {
  store(
    scope,
    readSearchHistory(scope).filter(({ q }) => !isSameText(q, text.trim())),
  )
}

export interface SearchHistoryView {
  mostUsed: SearchHistoryEntry[]
  recent: SearchHistoryEntry[]
}

/** What to offer beside a text: everything while there is none, and then what contains it. */
export function searchHistoryView(entries: readonly SearchHistoryEntry[], typed: string): SearchHistoryView {
  const text = typed.trim().toLowerCase()
  const isOffered = ({ q }: SearchHistoryEntry) =>
    !text || (/[a-z0-9]/.test(text) && q.toLowerCase().includes(text) && q.toLowerCase() !== text)
  const offered = entries.filter(isOffered).sort((a, b) => b.lastUsed - a.lastUsed)
  return {
    mostUsed: offered.filter(({ useCount }) => useCount > 1).sort((a, b) => b.useCount - a.useCount),
    recent: offered.filter(({ useCount }) => useCount === 1),
  }
}
