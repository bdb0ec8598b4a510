/*
 * Draws the rows that sortOut has gathered from the open workbooks as cards, with a switch between
 * items and history and a search over both. Each listed row carries its own list, so a card's
 * buttons act on the workspace that the row came from. Imports and removals pass through one
 * wrapper that reports the use and shows an error, while cost and rate changes go to the row
 * actions directly.
 */
import { useRef, useState } from 'react'
import { resolveRowRateSettings } from '../../../../common/imports/landedCosts'
import { findLinkedProduct } from '../../../../common/imports/receipts'
import { showToast } from '../../../foundation/events'
import { Notice } from '../../../ui/lists/ListNotice'
import { RenderWindow } from '../../../ui/lists/RenderWindow'
import { LoadListCard } from '../card/LoadListCard'
import { type View, ViewSwitch } from '../card/ViewSwitch'
import { useSearchText } from '../store/choices'
import { removeRowFromLoadList, setRowOriginalCost, setRowRates, startRowImport } from './rowActions'
import { type ListedRow, productCodesOf, type sortOut } from './rowsOf'
import type { Listing } from './useListings'
import type { Workspace } from './workspace'

type Sorted = ReturnType<typeof sortOut<Listing>>
type Row = ListedRow<Listing>

interface WorkspaceRowsProps {
  userId: number
  sorted: Sorted
  isLocked: boolean
  /** Somebody is at work in this list now. */
  onUse?: (list: Workspace) => void
}

/**
 * Several workbooks can stand in one list, so the row id alone is not relied on to be unique: user
 * and file go in front of it.
 */
const keyOf = ({ list, row }: Row) => `${list.workspace.userKey}:${list.open.file.fileId}:${row.id}`

/**
 * Asked only when no card is shown, so the order of the cases matters. If items exist at all, the
 * search must have hidden them. Removed rows are named before a missing column, and full import is
 * what remains when nothing else explains the empty list.
 */
function whyEmpty(view: View, { items, history, removed, isIncomplete }: Sorted): string {
  if (view === 'history')
    return history.length > 0 ? 'No history matches your search.' : 'No imported items in this workbook yet.'
  if (items.length > 0) return 'No items match your search.'
  if (removed > 0) return 'No items left to import. Completed and removed items are hidden.'
  if (isIncomplete) return 'Select the missing item code, name or quantity column in Column mapping.'
  return 'All items are fully imported.'
}

/** The rows of the open workbooks, as cards. */
export function WorkspaceRows({ userId, sorted, isLocked, onUse }: WorkspaceRowsProps) {
  const [view, setView] = useState<View>('items')
  const [search, setSearch] = useSearchText(userId)
  // Holds the key of one card, so opening a card closes the one before it.
  const [expanded, setExpanded] = useState<string | null>(null)
  const list = useRef<HTMLDivElement>(null)
  const wanted = search.trim().toLocaleLowerCase()
  // The fields are joined with spaces, so a search can run across neighbours: "lamp l-20" finds
  // the product "Desk Lamp" with the code "L-20". An empty search is contained in every text and
  // keeps all rows.
  const shown = sorted[view].filter(({ row, entry, list }) =>
    [row.product_name, row.code, list.open.file.name, productCodesOf(row, entry)]
      .join(' ')
      .toLocaleLowerCase()
      .includes(wanted),
  )

  function drawRow(listed: Row) {
    const { row, entry, remaining } = listed
    const { workspace, open, settings, products } = listed.list
    const key = keyOf(listed)
    async function use(action: () => Promise<void>) {
      onUse?.(workspace)
      await action()
      // The screen says it at its top, which may be far from this card.
      const { error } = workspace.get()
      // Read from the store after the action has ended, since the actions leave their refusals
      // there.
      if (error) showToast(error, { type: 'error' })
    }
    async function beginImport() {
      await startRowImport(workspace, row.id)
      // A refused import leaves no draft, and then the card stays open with its buttons at hand.
      if (workspace.get().draft) setExpanded(null)
    }
    async function remove() {
      await removeRowFromLoadList(workspace, row)
      setExpanded(null)
      // Collapsing the card can take away the button that had the focus, so the focus moves to the
      // search field of this list.
      list.current?.querySelector<HTMLElement>('[type="search"]')?.focus()
    }
    return (
      <LoadListCard
        {...{ row, remaining }}
        file={open.source}
        rates={resolveRowRateSettings(settings, settings.rowRates?.[row.id])}
        linkedCode={
          findLinkedProduct(entry, products, workspace.destination)?.item_code || productCodesOf(row, entry)
        }
        useOriginalCost={entry?.useOriginalCost}
        busy={isLocked}
        actions={{
          expanded: expanded === key,
          importDisabled: remaining <= 0,
          onToggle: () => setExpanded(expanded === key ? null : key),
          onImport: () => use(beginImport),
          onRemove: () => use(remove),
          onOriginalCostChange: isChosen => setRowOriginalCost(workspace, row.id, isChosen),
          onSaveRowRates: values => setRowRates(workspace, row.id, values),
        }}
      />
    )
  }

  return (
    <div ref={list} className="grid grid-cols-1 gap-space">
      <ViewSwitch
        view={view}
        totals={{ items: sorted.items.length, history: sorted.history.length }}
        search={search}
        placeholder="Name, item code, product code or filename"
        onView={next => {
          setView(next)
          setExpanded(null)
        }}
        onSearch={text => {
          setSearch(text)
          setExpanded(null)
        }}
      />
      {shown.length === 0 && <Notice title={whyEmpty(view, sorted)} />}
      <RenderWindow
        items={shown}
        initialCount={30}
        step={30}
        rootMargin="200px"
        resetKey={`${view}:${search}`}
        getKey={keyOf}
        renderItem={drawRow}
      />
    </div>
  )
}
