import { useRef, useState } from 'react'
import { useStore } from 'zustand'
import { resolveRowRateSettings } from '../../../../common/imports/landedCosts'
import type { LoadListRow } from '../../../../common/imports/loadList'
import { findLinkedProduct, rowRemaining } from '../../../../common/imports/receipts'
import { Notice } from '../../../ui/lists/ListNotice'
import { RenderWindow } from '../../../ui/lists/RenderWindow'
import { LoadListCard } from '../card/LoadListCard'
import { type View, ViewSwitch } from '../card/ViewSwitch'
import { useSearchText } from '../store/choices'
import type { SourceFile } from '../viewer/ExcelWorksheetViewer'
import { removeRowFromLoadList, setRowOriginalCost, setRowRates, startRowImport } from './rowActions'
import { productCodesOf, type sortOut } from './rowsOf'
import type { Workspace } from './workspace'

type Sorted = ReturnType<typeof sortOut>

interface WorkspaceRowsProps {
  workspace: Workspace
  file: SourceFile
  fileName: string
  sorted: Sorted
  isLocked: boolean
}

function whyEmpty(view: View, { items, history, removed, isIncomplete }: Sorted): string {
  if (view === 'history')
    return history.length > 0 ? 'No history matches your search.' : 'No imported items in this workbook yet.'
  if (items.length > 0) return 'No items match your search.'
  if (removed > 0) return 'No items left to import. Completed and removed items are hidden.'
  if (isIncomplete) return 'Select the missing item code, name or quantity column in Column mapping.'
  return 'All items are fully imported.'
}

/** The rows of the open workbook, as cards. */
export function WorkspaceRows({ workspace, file, fileName, sorted, isLocked }: WorkspaceRowsProps) {
  const { settings, products } = useStore(workspace.store)
  const [view, setView] = useState<View>('items')
  const [search, setSearch] = useSearchText(workspace.user.id)
  const [expanded, setExpanded] = useState<string | null>(null)
  const list = useRef<HTMLDivElement>(null)
  const { progress = {} } = settings
  const wanted = search.trim().toLocaleLowerCase()
  const shown = sorted[view].filter(row =>
    [row.product_name, row.code, fileName, productCodesOf(row, progress)]
      .join(' ')
      .toLocaleLowerCase()
      .includes(wanted),
  )

  async function remove(row: LoadListRow) {
    await removeRowFromLoadList(workspace, row)
    setExpanded(null)
    list.current?.querySelector<HTMLElement>('[type="search"]')?.focus()
  }

  function drawRow(row: LoadListRow) {
    const entry = progress[row.id]
    const remaining = rowRemaining(row, entry)
    return (
      <LoadListCard
        {...{ row, file, remaining }}
        rates={resolveRowRateSettings(settings, settings.rowRates?.[row.id])}
        linkedCode={
          findLinkedProduct(entry, products, workspace.destination)?.item_code ||
          productCodesOf(row, progress)
        }
        useOriginalCost={entry?.useOriginalCost}
        busy={isLocked}
        actions={{
          expanded: expanded === row.id,
          importDisabled: remaining <= 0,
          onToggle: () => setExpanded(expanded === row.id ? null : row.id),
          onImport: () => startRowImport(workspace, row.id),
          onRemove: () => remove(row),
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
        getKey={row => row.id}
        renderItem={drawRow}
      />
    </div>
  )
}
