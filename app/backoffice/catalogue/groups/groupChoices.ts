import { useMemo } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Product } from '../../../data/products/product'
import { keyOf } from '../../../data/records/links'
import { onAppEvent } from '../../../foundation/events'
import { catalogueState } from '../catalogueState'
import { screenState } from '../screenState'
import { findByKey } from './variantOptions'

// Which group is open, and whose figures each one shows. Both are told by the keys of rows, not by the group's name,
// so that they stay when it is renamed.

type Rows = readonly Product[]
type Keys = ReadonlySet<string>

interface GroupChoices {
  /** The rows of the one open group. Null until somebody opens or closes one: a searched code may do it. */
  opened: Keys | null
  /** At most one row of each group. */
  chosen: Keys
  /** Those of them that were chosen since the search last changed. The others give way to a searched code. */
  chosenInSearch: Keys
}

const NONE: Keys = new Set()
const groupChoices = createStore<GroupChoices>(() => ({ opened: null, chosen: NONE, chosenInSearch: NONE }))
const forget = () => groupChoices.setState(groupChoices.getInitialState())

onAppEvent('scopeChanged', forget)
screenState.subscribe((now, before) => now.filters.groupBy !== before.filters.groupBy && forget())
catalogueState.subscribe((now, before) => {
  if (now.query !== before.query) groupChoices.setState({ opened: null, chosenInSearch: NONE })
})

export const setGroupOpen = (rows: Rows, isOpen: boolean) =>
  groupChoices.setState({ opened: isOpen ? new Set(rows.map(keyOf)) : NONE })

export function chooseRow(rows: Rows, row: Product): void {
  const ofGroup = new Set(rows.map(keyOf))
  const replace = (keys: Keys) => new Set([...keys].filter(key => !ofGroup.has(key))).add(keyOf(row))
  groupChoices.setState(({ chosen, chosenInSearch }) => ({
    chosen: replace(chosen),
    chosenInSearch: replace(chosenInSearch),
  }))
}

export function useGroupChoices(rows: Rows, { isSearched = false, opensItself = false }) {
  const opened = useStore(groupChoices, state => state.opened)
  const keys = useStore(groupChoices, state => (isSearched ? state.chosenInSearch : state.chosen))
  return {
    isOpen: useMemo(() => (opened ? !!findByKey(rows, opened) : opensItself), [rows, opened, opensItself]),
    chosen: useMemo(() => findByKey(rows, keys), [rows, keys]),
  }
}
