/*
 * Draws catalog rows as cards, with actions for those who may import, and loads further rows as
 * the end of the list comes near. A row is joined with its file, its shared settings and progress,
 * and the rates kept on this device. Changes to progress go to the server first and then into the
 * list and the catalog, whereas row rates are stored locally only.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { CatalogFile, CatalogRow } from '../../../../common/imports/catalog'
import { applyColumnMapping, detectColumnMapping } from '../../../../common/imports/columnMapping'
import type { FileImportSettings } from '../../../../common/imports/fileSettings'
import { resolveRowRateSettings } from '../../../../common/imports/landedCosts'
import { type ImportReceipt, receiptInScope } from '../../../../common/imports/receipts'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { errorMessage } from '../../../foundation/errors/errorMessage'
import { Button } from '../../../ui/controls/Button'
import { box } from '../../../ui/controls/icons'
import { LoadingArea } from '../../../ui/controls/Spinner'
import { Message } from '../../../ui/form/Message'
import { Notice } from '../../../ui/lists/ListNotice'
import { asNumber } from '../card/figures'
import { type CardFacts, LoadListCard } from '../card/LoadListCard'
import { ViewSwitch } from '../card/ViewSwitch'
import { FOR_LOAD_LISTS } from '../editor/forLoadLists'
import type { Importer, PageRequest } from '../editor/request'
import { productCodesOf } from '../editor/rowsOf'
import { withClient } from '../sharing/withClient'
import { getRowRates, saveRowRates, userKeyOf } from '../store/fileStore'
import { useIsNear } from '../viewer/useIsNear'
import { type CatalogState, fileKeyOf, namesOf } from './useCatalog'
import type { CatalogFiles } from './useCatalogFiles'
import { cardKeyOf, MOST_ROWS, type RowChange, type RowList } from './useCatalogRows'

export interface PaneProps {
  user: Importer
  catalog: CatalogState
  list: RowList
  files: CatalogFiles
  /** He may not import, and only looks at the lists. */
  isReader: boolean
  onOpen: (request: PageRequest) => void
}

/** The rows of all chosen files, as cards. */
export function CatalogList({ user, catalog, list, files, isReader, onOpen }: PaneProps) {
  const ownRates = useOwnRates(user.id, catalog.files)
  // One message at a time: a failed change hides a catalog fault, which in turn hides a fault of
  // the local rates.
  const fault = list.update.fault || catalog.fault || ownRates.fault

  function drawRow(listed: CatalogRow) {
    const file = catalog.files.find(
      one => one.businessId === listed.sourceBusinessId && one.fileId === listed.fileId,
    )
    // Rows and files come from separate states, so a row whose file is not in the catalog is left
    // out.
    if (!file) return null
    const { settings, progress, remaining, pending } = listed
    const receipts = progress?.receipts ?? []
    const own = receipts.filter(receipt => receiptInScope(receipt, user))
    // The last receipt in the user's scope that has a code wins; later ones without a code are
    // passed over.
    const ownCode = own.findLast(receipt => receipt.item_code)?.item_code?.toString()
    const card: CardFacts = {
      row: applyColumnMapping(listed, { ...detectColumnMapping([listed]), ...settings.columnMapping }),
      file: files.sourceOf(file),
      rates: resolveRowRateSettings(settings, ownRates.of(file)?.[listed.id]),
      useOriginalCost: progress?.useOriginalCost,
      remaining,
      // Units that another branch has imported have its code, and wait for nothing here.
      linkedCode: ownCode ?? productCodesOf(listed, progress),
    }
    // Sends only the given fields for this one row. A rejected push skips everything after it, so
    // the list shows a change only once the server has taken it.
    const change = (fields: RowChange) =>
      list.update.run(async () => {
        const [changed] = await withClient(user.id, file, async client => {
          await client.push(file.fileId, { progress: { [listed.id]: fields } })
          return client.files()
        })
        list.showChange(listed, fields)
        // Else his own change would refuse his deletion of the file, as if another device had made it.
        if (changed) catalog.replace(changed)
      })
    // Only receipts in the user's own scope count: none gives "Create product", one with code 120
    // gives "Add stock · 120", and one still without a code gives plain "Add stock". A pending row
    // shows its own label instead and can't be imported.
    const label = own.length > 0 ? `Add stock${ownCode ? ` · ${ownCode}` : ''}` : 'Create product'
    return (
      <LoadListCard
        key={cardKeyOf(listed)}
        {...card}
        busy={list.update.isBusy}
        actions={
          isReader
            ? undefined
            : {
                expanded: list.expanded === cardKeyOf(listed),
                actionLabel: pending ? 'Import pending sync' : label,
                importDisabled: pending,
                onToggle: () => list.toggle(listed),
                // The card's facts go along, so the import starts from the same mapped row, rates
                // and remaining quantity that are on screen.
                onImport: () => onOpen({ kind: 'import', file, card }),
                onRemove: () => change({ removed: true }),
                onOriginalCostChange: useOriginalCost => change({ useOriginalCost }),
                onSaveRowRates: values => ownRates.save(file, listed.id, values),
              }
        }
      >
        {list.view === 'history' && <ReceiptLines receipts={receipts} catalog={catalog} />}
      </LoadListCard>
    )
  }

  // Only an empty selection asks for files. A missing one has no length to equal 0, and falls
  // through to the second text.
  const nothing =
    list.selection?.length === 0 ? 'Select Excel files to see their items.' : 'No items match this view.'
  return (
    <div className="grid grid-cols-1 gap-space">
      <ViewSwitch
        view={list.view}
        totals={list.totals}
        search={list.search}
        placeholder="Item name, code, product code or file"
        onView={list.setView}
        onSearch={list.setSearch}
      />
      <Message isFault>{fault}</Message>
      {list.cursor >= MOST_ROWS && (
        <Button variant="quiet" onClick={list.refresh}>
          Back to first items
        </Button>
      )}
      {list.rows.map(drawRow)}
      {list.rows.length === 0 &&
        (list.isLoading ? (
          <LoadingArea />
        ) : (
          !fault && <Notice icon={box} title={nothing} text={catalog.files.length === 0 && FOR_LOAD_LISTS} />
        ))}
      {list.next !== null && <LoadMore key={list.next} isLoading={list.isLoading} onLoad={list.loadMore} />}
    </div>
  )
}

/**
 * Loads by itself when scrolled near, with the button as the manual way. The parent keys it by
 * `list.next`, so a new position mounts a new instance; without that, `isNear` could stay true and
 * the effect would not fire again.
 */
function LoadMore({ isLoading, onLoad }: { isLoading: boolean; onLoad: () => void }) {
  const [isNear, place] = useIsNear('200px')
  // Calls the newest `onLoad` without making it a dependency, so a mere rerender does not load
  // again.
  const load = useEffectEvent(onLoad)
  useEffect(() => {
    if (isNear) load()
  }, [isNear])
  return (
    <Button ref={place} variant="quiet" busy={isLoading} onClick={onLoad}>
      Load more
    </Button>
  )
}

function ReceiptLines({ receipts, catalog }: { receipts: readonly ImportReceipt[]; catalog: CatalogState }) {
  function lineOf({
    business_id,
    branch_id,
    quantity,
    item_code,
    imported_at,
    quantity_change,
  }: ImportReceipt) {
    const { business, branch } = namesOf(catalog, business_id, branch_id)
    // Missing parts are filtered out before joining. A quantity change from 10 to 15 reads "Extra
    // quantity: 5".
    return [
      business || `Business ${business_id}`,
      branch || `Branch ${branch_id}`,
      `${asNumber(quantity)} units`,
      item_code || 'Pending sync',
      imported_at && formatApiDateTime(imported_at),
      quantity_change && `Extra quantity: ${asNumber(quantity_change.after - quantity_change.before)}`,
    ]
      .filter(Boolean)
      .join(' · ')
  }
  return (
    <ul className="grid gap-1 border-t border-line pt-3 text-sm text-muted empty:hidden">
      {receipts.map(receipt => (
        <li key={receipt.id}>{lineOf(receipt)}</li>
      ))}
    </ul>
  )
}

/** The rates that were set for single rows on this device. */
function useOwnRates(userId: number, files: readonly CatalogFile[]) {
  const [byFile, setByFile] = useState<Record<string, FileImportSettings['rowRates']>>({})
  const [fault, setFault] = useState('')
  useEffect(() => {
    // Cleared when the user or files change, so that a slow read for the former files can't
    // overwrite the newer result.
    let isWanted = true
    const reads = files.map(
      async file =>
        [fileKeyOf(file), await getRowRates(userKeyOf(userId, file.businessId), file.fileId)] as const,
    )
    // All or nothing: if one file's rates can't be read, none of this round are taken over and the
    // fault is shown.
    Promise.all(reads).then(
      found => isWanted && setByFile(Object.fromEntries(found)),
      error => isWanted && setFault(`Could not load local item rates: ${errorMessage(error)}`),
    )
    return () => {
      isWanted = false
    }
  }, [userId, files])

  return {
    fault,
    // Undefined until the reads are done, and for a file without stored rates; callers need the
    // optional access.
    of: (file: CatalogFile) => byFile[fileKeyOf(file)],
    async save(file: CatalogFile, rowId: string, values: Parameters<typeof saveRowRates>[3]) {
      const saved = await saveRowRates(userKeyOf(userId, file.businessId), file.fileId, rowId, values)
      // Waits for storage before updating the state, and builds on the current value so that rates
      // saved for other files meanwhile are kept.
      setByFile(now => ({ ...now, [fileKeyOf(file)]: saved }))
    },
  }
}
