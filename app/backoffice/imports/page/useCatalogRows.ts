/*
 * Holds the filters, the paging position and the rows that the server has sent for them. A change
 * of filter returns to the top and the reading effect asks again; loading more moves the cursor
 * and appends. A timer, a finished sync and a returning connection reload the list, but only while
 * nobody is busy in it. Changes made to a row on the page are patched into the shown rows without
 * a request.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { CatalogRow, CatalogRows } from '../../../../common/imports/catalog'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { onAppEvent } from '../../../foundation/events'
import { useTask } from '../../../ui/form/useTask'
import type { View } from '../card/ViewSwitch'
import type { Importer } from '../editor/request'
import { requestProductImports } from '../sharing/requests'
import { useFileSelection, useSearchText } from '../store/choices'
import type { CatalogState } from './useCatalog'

export type RowList = ReturnType<typeof useCatalogRows>

export const MOST_ROWS = 90
const TYPING_PAUSE_MS = 250
const RELOAD_EVERY_MS = 20_000
const NOTHING: CatalogRows = { rows: [], totals: { items: 0, history: 0 }, next: null }

export const cardKeyOf = (row: CatalogRow) => `${row.sourceBusinessId}:${row.fileId}:${row.id}`

/** A row that a later page repeats stands once, at its later place. */
function append(shown: CatalogRow[], page: CatalogRow[]): CatalogRow[] {
  const repeated = new Set(page.map(cardKeyOf))
  // With a, b, c shown and a page of c, d, the result is a, b, c, d. Beyond the limit rows fall
  // off the top: 80 kept and 30 new ones make 110, so the first 20 go.
  return [...shown.filter(row => !repeated.has(cardKeyOf(row))), ...page].slice(-MOST_ROWS)
}

/** Which rows the page lists, and those that the server has sent of them. */
export function useCatalogRows(user: Importer, { reloads, reload }: CatalogState, isPaused: boolean) {
  const [search, setSearch] = useSearchText(user.id)
  const [selection, setSelection] = useFileSelection(user.id)
  const [view, setView] = useState<View>('items')
  const [sourceBusiness, setSourceBusiness] = useState('')
  const [cursor, setCursor] = useState(0)
  const [expanded, setExpanded] = useState<string | null>(null)
  const [shown, setShown] = useState(NOTHING)
  const [isLoading, setLoading] = useState(true)
  // Faults of reading are reported through this task, while deletion has its own, so neither
  // message overwrites the other.
  const update = useTask()
  const deletion = useTask()
  const { setFault } = update

  useEffect(() => {
    // Pausing is a dependency of this effect, so the rows are read again as soon as the pause
    // ends.
    if (isPaused) return
    // An empty selection means no files, so no request is needed. Null sends no file keys at all,
    // which is how the list asks for every file.
    if (selection?.length === 0) {
      setShown(NOTHING)
      return setLoading(false)
    }
    const asking = new AbortController()
    async function read() {
      const query = {
        q: search,
        view,
        cursor,
        source_business: sourceBusiness,
        file_keys: selection?.join(','),
      }
      try {
        const page = await requestProductImports<CatalogRows>('/rows', query, asking.signal)
        if (asking.signal.aborted) return
        setShown(now => ({ ...page, rows: cursor === 0 ? page.rows : append(now.rows, page.rows) }))
        setFault('')
      } catch (error) {
        // Aborting makes the request fail too, and that is no fault to show. Leaving here also
        // skips the loading flag, which by then belongs to the next run.
        if (asking.signal.aborted) return
        setFault(errorMessage(error))
      }
      setLoading(false)
    }
    setLoading(true)
    // Each keystroke runs the cleanup and starts the pause anew, so only the text that stands for
    // 250 ms is sent. Without a search text the reading starts at once.
    const timer = setTimeout(read, search ? TYPING_PAUSE_MS : 0)
    return () => {
      clearTimeout(timer)
      asking.abort()
    }
  }, [search, view, sourceBusiness, selection, cursor, reloads, isPaused, setFault])

  // The list never moves under somebody who works in it.
  const reloadWhenIdle = useEffectEvent(() => {
    // A reload rereads only the page at the cursor, and new rows could shift an open card, so any
    // of these holds it back.
    const isInUse = isPaused || cursor > 0 || expanded || update.isBusy || deletion.isBusy
    if (!document.hidden && !isInUse) reload()
  })
  useEffect(() => {
    const look = () => reloadWhenIdle()
    const timer = setInterval(look, RELOAD_EVERY_MS)
    const stopListening = onAppEvent('syncCompleted', look)
    window.addEventListener('online', look)
    return () => {
      clearInterval(timer)
      stopListening()
      window.removeEventListener('online', look)
    }
  }, [])

  function toTop() {
    setCursor(0)
    setExpanded(null)
  }
  const fromTop =
    <Value>(set: (value: Value) => void, { isOtherList = false } = {}) =>
    (value: Value) => {
      toTop()
      set(value)
      // Search and view keep the old rows until the answer comes. Another set of files clears them
      // at once, and the reload then guarantees a reading: choosing the same value again would
      // change no filter and leave the list empty.
      if (!isOtherList) return
      setShown(NOTHING)
      reload()
    }

  return {
    ...shown,
    ...{ search, selection, view, sourceBusiness, cursor, expanded, isLoading, update, deletion },
    setSearch: fromTop(setSearch),
    setView: fromTop(setView),
    setSelection: fromTop(setSelection, { isOtherList: true }),
    setSourceBusiness: fromTop(setSourceBusiness, { isOtherList: true }),
    refresh() {
      toTop()
      reload()
    },
    // The same page once more, when it could not be read.
    loadMore: () => (shown.next === cursor ? reload() : setCursor(shown.next ?? cursor)),
    toggle: (row: CatalogRow) => setExpanded(expanded === cardKeyOf(row) ? null : cardKeyOf(row)),
    showChange(row: CatalogRow, change: RowChange) {
      if (change.removed) setExpanded(null)
      setShown(now => withChange(now, row, change, view))
    },
  }
}

export interface RowChange {
  removed?: true
  useOriginalCost?: boolean
}

/**
 * A change without removal is merged into the progress of that one row. A removal drops the row,
 * lowers the item total, though not below zero, and pulls the next position back by one in the
 * items view: from 30 to 29. A null position stays null, as there is no further page.
 */
function withChange(shown: CatalogRows, row: CatalogRow, change: RowChange, view: View): CatalogRows {
  const isOther = (one: CatalogRow) => cardKeyOf(one) !== cardKeyOf(row)
  const { rows, totals, next } = shown
  if (!change.removed) {
    const changed = { ...row, progress: { ...row.progress, ...change } }
    return { ...shown, rows: rows.map(one => (isOther(one) ? one : changed)) }
  }
  return {
    rows: rows.filter(isOther),
    totals: { ...totals, items: Math.max(0, totals.items - 1) },
    // The rows behind it have moved up, and the next page would skip one.
    next: next && view === 'items' ? next - 1 : next,
  }
}
