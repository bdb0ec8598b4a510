/*
 * Tracks which entries are chosen, with copies and first box for each. The ids carry the order,
 * while copies and first boxes sit in maps by id. The selected list is derived from these and the
 * current entries, so a changed entry shows its new data without being chosen again.
 */
import { useMemo, useState } from 'react'
import { sumOf } from '../../../../common/money'
import type { AddressListEntry } from './entries'

export type SelectedEntry = AddressListEntry & { copies: number; startBox: number }
export type Selection = ReturnType<typeof useSelection>

const MOST_COPIES = 999
/** A slip of the finger must not freeze the page. */
export const MOST_BOXES = 9999

/**
 * Null, NaN, zero and negative numbers give 1, fractions are cut: 2.7 gives 2, and 12000 with a
 * limit of 9999 gives 9999.
 */
export const wholeUpTo = (most: number, value: number | null) =>
  Math.min(most, Math.max(1, Math.trunc(value ?? 1) || 1))

/** Who is printed, in the order of choosing. His box count and first box are still there when he is chosen again. */
export function useSelection(entries: readonly AddressListEntry[]) {
  const [ids, setIds] = useState<string[]>([])
  const [copies, setCopies] = useState<Record<string, number>>({})
  const [startBoxes, setStartBoxes] = useState<Record<string, number>>({})
  /** Whose whole history is open. */
  const [historyId, setHistoryId] = useState<string | null>(null)

  const byId = useMemo(() => new Map(entries.map(entry => [entry.id, entry])), [entries])
  const selected = useMemo(
    () =>
      ids.flatMap(id => {
        // An id without an entry is skipped but not dropped, so it is selected again once its
        // entry is back. Hence ids can be longer than selected.
        const entry = byId.get(id)
        return entry ? [{ ...entry, copies: copies[id] ?? 1, startBox: startBoxes[id] ?? 1 }] : []
      }),
    [ids, byId, copies, startBoxes],
  )
  // A Set keeps the first place of an id, so choosing it again does not move it.
  const add = (...more: string[]) => setIds(before => [...new Set([...before, ...more])])

  return {
    ids,
    selected,
    labelTotal: sumOf(selected, entry => entry.copies),
    historyId,
    setHistoryId,
    add,
    remove(id: string) {
      setIds(before => before.filter(other => other !== id))
      if (historyId === id) setHistoryId(null)
    },
    clear() {
      setIds([])
      setHistoryId(null)
    },
    setEntryCopies: (id: string, count: number | null, most = MOST_COPIES) =>
      setCopies(before => ({ ...before, [id]: wholeUpTo(most, count) })),
    setAllCopies: (count: number) =>
      setCopies(before => ({
        ...before,
        ...Object.fromEntries(ids.map(id => [id, wholeUpTo(MOST_BOXES, count)])),
      })),
    // Setting the first box also chooses the entry.
    setStartBox(id: string, box: number) {
      setStartBoxes(before => ({ ...before, [id]: wholeUpTo(MOST_BOXES, box) }))
      add(id)
    },
  }
}
