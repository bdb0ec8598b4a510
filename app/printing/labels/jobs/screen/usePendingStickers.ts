/*
 * Joins the stored pending rows with counts just typed here, then keeps the view and the selection
 * on top of them. A typed count shows at once while its write runs, and gives way to the stored
 * one after a load that began later. The selection is held as row keys, so it survives reloads
 * that replace the row objects. Selection and filters are adjusted during render when the rows
 * they refer to disappear.
 */
import { useMemo, useRef, useState } from 'react'
import {
  listPendingStickers,
  PENDING_KINDS,
  type PendingStickerItem,
} from '../../../../data/stickers/pendingStickers'
import { flushStickerCountWrites, updateStickerCountLocal } from '../../../../data/stickers/stickerWrites'
import { useLive } from '../../../../storage/live/useLive'
import { skipNextAutoPrintForProduct } from '../automatic/typedCounts'
import { isProductReadyForLabel } from '../printableProducts'
import { messageOf, showLabelToast } from '../showLabelToast'
import { GROUPS, type GroupField, groupsOf, shownRows, type View, WHOLE_LIST } from './shownStickers'

type Row = PendingStickerItem

export type PendingStickers = ReturnType<typeof usePendingStickers>

const keysOf = (rows: readonly Row[]) => new Set(rows.map(row => row.key))
/**
 * Stricter than readiness alone: a product with a count of 0 has nothing to print.
 */
const canPrint = (row: Row) => row.sticker_count > 0 && isProductReadyForLabel(row)

/** The stored rows, with each count that was set here from the moment it was set. */
export function usePendingRows(tellFailure: (error: unknown) => void) {
  // Numbers the edits so that a load can tell which of them came after it began. A ref, because a
  // running load must see the current value.
  const edits = useRef(0)
  const [typed, setTyped] = useState(new Map<string, { count: number; edit: number }>())
  const { data, forms } = useLive(PENDING_KINDS, async () => {
    // Read before the first await: an edit made while the load runs then counts as newer than its
    // result.
    const lastEdit = edits.current
    // Writes still waiting are stored first, or the list could bring back an older count.
    await flushStickerCountWrites()
    return { lastEdit, rows: await listPendingStickers() }
  })
  const rows = useMemo(
    () =>
      data?.rows.map(row => {
        const own = typed.get(row.key)
        // If edit 3 is made during a load that began at edit 2, the typed count stays. The next
        // load carries 3 and the stored count takes over.
        return own && own.edit > data.lastEdit ? { ...row, sticker_count: own.count } : row
      }) ?? [],
    [data, typed],
  )

  /** True once another count is stored. */
  async function setCount(row: Row, count: number): Promise<boolean> {
    if (count === row.sticker_count) return false
    const edit = ++edits.current
    setTyped(former => new Map(former).set(row.key, { count, edit }))
    // Announced before the write, so that the mark is in place by the time the stored change is
    // noticed.
    skipNextAutoPrintForProduct(row.key, count)
    try {
      await updateStickerCountLocal(row.id, count)
      return true
    } catch (error) {
      tellFailure(error)
      // The new load starts at this edit's number or above, so the count that failed to store
      // gives way to the stored one.
      forms.onRetry()
      return false
    }
  }
  return { rows, forms, setCount }
}

/** The products that wait for stickers, which of them are shown, and which are chosen for the print. */
export function usePendingStickers() {
  const { rows, forms, setCount } = usePendingRows(error =>
    showLabelToast(messageOf(error, 'Could not save sticker count'), 'error'),
  )
  const [view, setView] = useState(WHOLE_LIST)
  // Null means that nothing has been chosen yet and lets the first rows select themselves; an
  // empty set is a choice of nothing.
  const [selection, setSelection] = useState<ReadonlySet<string> | null>(null)
  // Five selected keys with four rows left make the selection shrink to those four below. The
  // sizes then agree, which ends the repeated render.
  const selected = rows.filter(row => selection?.has(row.key))
  // After a delivery one press is to print everything. What has left the list does not come back chosen.
  if (!selection && rows.length > 0) setSelection(keysOf(rows.filter(canPrint)))
  else if (selection && selection.size > keysOf(selected).size) setSelection(keysOf(selected))

  const groups = GROUPS.map(group => ({ ...group, names: groupsOf(rows, group.field) }))
  const change = (changes: Partial<View>) => setView(former => ({ ...former, ...changes }))
  // A filter whose name is no longer offered would hide rows with no way to switch it off. That
  // includes the last remaining name, since groupsOf then returns nothing.
  const outdated = groups.find(
    ({ field, names }) => view[field] && !names.some(([name]) => name === view[field]),
  )
  // Clears one field per render; if both are outdated, the next render finds the other.
  if (outdated) change({ [outdated.field]: '' })
  const shown = useMemo(() => shownRows(rows, view), [rows, view])

  return {
    rows,
    shown,
    forms,
    view,
    groups,
    selected,
    stickers: selected.reduce((sum, row) => sum + row.sticker_count, 0),
    isFiltered: Boolean(view.search.trim() || view.supplier_name || view.category_name),
    change,
    setCount,
    isSelected: (row: Row) => selection?.has(row.key) ?? false,
    // Takes the rows that pass the current filters and replaces the former selection, without
    // canPrint's test on the count.
    selectShown: () => setSelection(keysOf(shown.filter(isProductReadyForLabel))),
    // An empty set and not null, which would select the printable rows again on the next render.
    deselect: () => setSelection(new Set()),
    toggle(row: Row) {
      const next = new Set(selection)
      // delete returns false when the key was not there, and then it is added.
      if (!next.delete(row.key)) next.add(row.key)
      setSelection(next)
    },
    /** A supplier or a category is picked in order to print its stickers. */
    pick(field: GroupField, name: string) {
      // Picking the active name again clears the filter and leaves the selection as it is.
      const isOff = name === '' || name === view[field]
      change({ [field]: isOff ? '' : name })
      // Chosen from all rows and not from the shown ones, so a search or the other filter does not
      // narrow it.
      if (!isOff) setSelection(keysOf(rows.filter(row => row[field] === name && canPrint(row))))
    },
  }
}
