/*
 * Keeps the earlier searches of each till scope on the device and picks those to offer. Stored
 * data is brought into one shape first, so the other functions can count on trimmed, non-empty
 * texts and a use count of at least 1. Recording and removing read the whole list and write a new
 * one back.
 */
import { readNumber } from '../../../common/text/numbers'
import { posScopeKey } from '../../data/tillScope'
import { deviceSetting } from '../../foundation/deviceSetting'
import { lsColon } from '../../foundation/slot'
import type { TillScope } from '../screen/tillStore'

export interface SearchHistoryEntry {
  /** The text as it was first typed. */
  q: string
  useCount: number
  /**
   * Milliseconds from Date.now(), or 0 where no time was stored.
   */
  lastUsed: number
}

const SEARCH_HISTORY_LIMIT = 80
const MOST_CHARACTERS = 80

/**
 * Case does not count, so "milk" and "Milk" share one entry.
 */
const isSameText = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()

/** What this person searched for in this branch, newest first. Earlier versions stored plain texts. */
const historyOf = (scope: TillScope) =>
  deviceSetting(lsColon(`pos:search:${posScopeKey(scope)}`), stored => {
    const entries: unknown[] = Array.isArray(stored) ? stored : []
    return entries
      .map((entry): SearchHistoryEntry => {
        // Object() turns null or a number into an object, so that taking it apart cannot throw;
        // without a text it is filtered out below. A plain "Tea" becomes an entry with one use and
        // time 0.
        const { q, useCount, lastUsed } = typeof entry === 'string' ? { q: entry } : Object(entry)
        return {
          q: typeof q === 'string' ? q.trim() : '',
          useCount: Math.max(1, readNumber(useCount) ?? 1),
          lastUsed: readNumber(lastUsed) ?? 0,
        }
      })
      .filter(({ q }) => q !== '')
  })

export const readSearchHistory = (scope: TillScope) => historyOf(scope).read()

/**
 * A figure with a sign, such as "12.5%", "3+" or "-500". A bare "500" does not match and is
 * remembered.
 */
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
  // The first spelling stays: "milk" after "Milk" with 2 uses gives "Milk" with 3, moved to the
  // front. Beyond the limit, the entries at the end drop out.
  const newest = { q: known?.q ?? text, useCount: (known?.useCount ?? 0) + 1, lastUsed: Date.now() }
  historyOf(scope).write([newest, ...entries.filter(entry => entry !== known)].slice(0, SEARCH_HISTORY_LIMIT))
}

export function removeSearchHistoryEntry(scope: TillScope, text: string): void {
  historyOf(scope).write(readSearchHistory(scope).filter(({ q }) => !isSameText(q, text.trim())))
}

interface SearchHistoryView {
  mostUsed: SearchHistoryEntry[]
  recent: SearchHistoryEntry[]
}

/** What to offer beside a text: everything while there is none, and then what contains it. */
export function searchHistoryView(entries: readonly SearchHistoryEntry[], typed: string): SearchHistoryView {
  const text = typed.trim().toLowerCase()
  const isOffered = ({ q }: SearchHistoryEntry) =>
    !text || (/[a-z0-9]/.test(text) && q.toLowerCase().includes(text) && q.toLowerCase() !== text)
  // filter has made a new array, so sorting leaves the caller's entries alone. As sorting is
  // stable, equal use counts below stay newest first.
  const offered = entries.filter(isOffered).sort((a, b) => b.lastUsed - a.lastUsed)
  return {
    mostUsed: offered.filter(({ useCount }) => useCount > 1).sort((a, b) => b.useCount - a.useCount),
    recent: offered.filter(({ useCount }) => useCount === 1),
  }
}
