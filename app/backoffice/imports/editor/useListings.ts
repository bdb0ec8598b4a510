import { useCallback, useMemo, useRef, useSyncExternalStore } from 'react'
import type { FileImportSettings } from '../../../../common/imports/fileSettings'
import type { Product } from '../../../data/products/product'
import { rowsOf } from './rowsOf'
import type { OpenFile, Workspace } from './workspace'

/** An open workbook with its items as the mapping of today reads them. */
export interface Listing extends ReturnType<typeof rowsOf> {
  workspace: Workspace
  open: OpenFile
  settings: FileImportSettings
  products: readonly Product[]
}

/** Follows several workspaces at once. */
function useStates(lists: readonly Workspace[]) {
  const latest = useRef<ReturnType<Workspace['get']>[]>([])
  const subscribe = useCallback(
    (onChange: () => void) => {
      const stops = lists.map(list => list.store.subscribe(onChange))
      return () => {
        for (const stop of stops) stop()
      }
    },
    [lists],
  )
  return useSyncExternalStore(subscribe, () => {
    const now = lists.map(list => list.get())
    const isSame = now.length === latest.current.length && now.every((one, at) => one === latest.current[at])
    if (!isSame) latest.current = now
    return latest.current
  })
}

/** Those of the given lists that are open. The same array for as long as nothing in it has changed. */
export function useListings(lists: readonly Workspace[]): Listing[] {
  const states = useStates(lists)
  const known = useRef(new WeakMap<OpenFile, Listing & { key: string }>())
  const latest = useRef<Listing[]>([])
  return useMemo(() => {
    const now = lists.flatMap((workspace, at) => {
      const { open, settings = {}, products = [] } = states[at] ?? {}
      if (!open) return []
      const before = known.current.get(open)
      if (before?.settings === settings && before.products === products) return before
      // Thousands of rows are mapped anew only when it makes a difference: each answer of the server is a new object.
      const key = JSON.stringify([settings.columnMapping, settings.sourceQuantities])
      const rows = before?.key === key ? before : rowsOf(open.workbook, settings)
      const listing = { ...rows, key, workspace, open, settings, products }
      known.current.set(open, listing)
      return listing
    })
    const isSame = now.length === latest.current.length && now.every((one, at) => one === latest.current[at])
    if (!isSame) latest.current = now
    return latest.current
  }, [lists, states])
}
