/*
 * Puts the product import together on one page, from the target and the file to the mapping, the
 * totals, the import button and the source rows. One tool object, made when the panel mounts,
 * holds the whole state in a store; the sections read from that store and call the tool's methods.
 * The parts after the file appear once there is a review. From the start of an import until it
 * ends or is reset, a checkpoint exists, and it locks whatever could change the list or its
 * target.
 */
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { formatQuantity, formatRupees } from '../../../../common/money'
import { Button } from '../../../ui/controls/Button'
import { Message } from '../../../ui/form/Message'
import { Figures } from '../../../ui/page/Figures'
import { formatWholeNumber } from '../../console/format'
import type { TenantSelection } from '../../tenants/selection'
import { useUnfinishedImport } from '../../tenants/unfinishedImport'
import { Note } from '../parts'
import { ColumnMappingSection } from './ColumnMappingSection'
import { ImportTarget } from './ImportTarget'
import { ProductFile } from './ProductFile'
import { createProductImport, type ProductImport } from './productImport'
import { SourcePreview } from './SourcePreview'

export function InventoryImportPanel({ selection }: { selection: TenantSelection }) {
  // The function is passed, not called, so React runs it for the first render and keeps its
  // result. Calling it here would build a new, unused store at each render.
  const [tool] = useState(createProductImport)
  const { rows, columns, review, checkpoint, status, error } = useStore(tool.store)
  // A paused or failed import still has its checkpoint and counts as busy. Target, file and
  // mapping therefore stay locked until it is finished or reset, so that a continued import sends
  // the same list to the same branch.
  const isBusy = checkpoint !== null
  // `close` is returned as the cleanup, not called here. It runs when the panel goes away, stops a
  // reading and lets no further batch start.
  useEffect(() => tool.close, [tool])
  useUnfinishedImport(isBusy)

  // The error stands here only while there is no checkpoint. Once there is one, the import
  // button's card shows it instead, so it never appears twice.
  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="ui-card grid grid-cols-1 gap-3">
        <h3 className="font-semibold">Stock & Product Import</h3>
        <Note>
          Upload CSV, XLSX or PDF, match your columns to Products fields, review the rows and import up to
          100,000 items in batches. Keep this page open until finished.
        </Note>
        <ImportTarget selection={selection} disabled={isBusy} />
      </div>
      {!isBusy && <Message isFault>{error}</Message>}
      <ProductFile tool={tool} disabled={isBusy || status !== ''} />
      {review && (
        <>
          <ColumnMappingSection tool={tool} review={review} disabled={isBusy || status !== ''} />
          <Figures
            label="Totals"
            figures={[
              { label: 'Extracted Products', value: `${formatWholeNumber(rows.length)} items` },
              { label: 'Total Stock Quantity', value: `${formatQuantity(review.totals.quantity)} units` },
              { label: 'Total Cost Value', value: formatRupees(review.totals.cost) },
              { label: 'Total Retail Sale Value', value: formatRupees(review.totals.sale) },
            ]}
          />
          <ImportActions tool={tool} selection={selection} />
          <SourcePreview rows={rows} columns={columns} />
        </>
      )}
    </div>
  )
}

/** How the import goes and how it ended stand at its button: the top of the page is far out of sight by then. */
function ImportActions({ tool, selection }: { tool: ProductImport; selection: TenantSelection }) {
  // `saved` is read instead of the checkpoint's offset: the offset is changed in place, which the
  // store does not notice.
  const { rows, checkpoint, saved, isImporting, isPauseWanted, isConfirmed, outcome, error } = useStore(
    tool.store,
  )
  const { selectedBusiness: business, selectedBranch: branch } = selection
  // During an import the checkpoint's list is what is being sent, so progress is measured against
  // it. Before that, the file's rows stand in.
  const total = checkpoint?.products.length ?? rows.length
  // 1500 of 4000 is 37.5, shown as 38%. Without rows this would be NaN, but the percentage is
  // shown only once an import has begun, and none begins without rows.
  const percent = Math.round((saved / total) * 100)
  const start = `Import ${formatWholeNumber(rows.length)} Products to ${branch?.branch_name || 'Branch'}`

  // An outcome keeps the button disabled, so the same list is not sent a second time; a new file
  // or a changed mapping clears it. Pausing only sets a flag, which is looked at before the next
  // batch, so the button stays busy until the current one is answered. Reset is offered only
  // between runs, when no batch is on its way.
  return (
    <div className="ui-card grid grid-cols-1 gap-3">
      <Note>
        Totals use the mapped Products fields. Only the confirmed preview is imported. Existing item codes are
        rejected.
      </Note>
      <div className="flex flex-wrap gap-2">
        <Button
          className="max-w-full"
          disabled={isImporting || outcome !== null || !isConfirmed || !business || !branch}
          onClick={() => tool.startOrContinueImport(business, branch)}
        >
          <span className="truncate">
            {isImporting ? `Importing (${percent}%)...` : checkpoint ? 'Continue import' : start}
          </span>
        </Button>
        {isImporting && (
          <Button variant="quiet" busy={isPauseWanted} onClick={() => tool.set({ isPauseWanted: true })}>
            Pause after current batch
          </Button>
        )}
        {checkpoint && !isImporting && (
          <Button variant="quiet" onClick={tool.reset}>
            Reset review
          </Button>
        )}
      </div>
      {checkpoint && (
        <>
          <progress className="w-full" value={percent} max={100} aria-label="Import" />
          <div className="flex flex-wrap justify-between gap-x-3 tabular-nums">
            <Note role="status">
              {isImporting ? 'Saving batches of 500...' : 'Paused. Continue on this page to resume safely.'}
            </Note>
            <Note>{`${saved} / ${total} (${percent}%)`}</Note>
          </div>
          <Message isFault>{error}</Message>
        </>
      )}
      {outcome && (
        <Message>
          <strong className="block">
            Successfully imported {formatWholeNumber(outcome.count)} products!
          </strong>
          <span className="block">{`Target: ${outcome.businessName} > Branch: ${outcome.branchName}`}</span>
          Total stock units added: {formatQuantity(outcome.totalQty)}.{' '}
          {outcome.refreshed
            ? 'System cache has been refreshed.'
            : 'Products were saved. Refresh Products to load the new stock.'}
        </Message>
      )}
    </div>
  )
}
