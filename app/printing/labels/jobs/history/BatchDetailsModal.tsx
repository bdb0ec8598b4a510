/*
 * Shows the items of one batch in a dialog, where they can be printed again, recalled to pending
 * or removed from the history. The batch is read live, so the rows follow what the actions write.
 * Each action goes through `run` into one shared `task`, whose busy state locks the action buttons
 * and whose fault appears in the footer. Quantities stay as typed text until `print` checks them.
 * An action that succeeds leaves a notice, except a reprint of the whole batch, which hands over
 * to `onReprinted`.
 */
import { useState } from 'react'
import { Refusal } from '../../../../../common/refusal'
import { counted } from '../../../../../common/text/counted'
import { formatApiDateTime } from '../../../../../common/time/dateDisplay'
import {
  type Batch,
  type BatchItem,
  getBatchDetailsLocal,
  removeBatchHistoryItemsLocal,
  stickersOfBatch,
} from '../../../../data/stickers/batchHistory'
import { recallBatchLocal } from '../../../../data/stickers/stickerWrites'
import { BATCH_HISTORY } from '../../../../storage/database/schema'
import { useLive } from '../../../../storage/live/useLive'
import { Button } from '../../../../ui/controls/Button'
import { Message } from '../../../../ui/form/Message'
import { useTask } from '../../../../ui/form/useTask'
import { Dialog } from '../../../../ui/layers/Dialog'
import { List } from '../../../../ui/lists/List'
import { MOST_REPRINTED } from '../printRuns'
import { BatchBadge } from './BatchBadge'
import { BatchItemRow } from './BatchItemRow'
import type { PrintBatch } from './printBatch'

interface BatchDetailsProps {
  jobId: string
  /**
   * Without it the dialog still recalls and removes, but offers no printing.
   */
  onPrintBatch?: PrintBatch
  onRecall?: () => void
  /** Every item has moved to a new batch. */
  onReprinted: () => void
  onClose: () => void
}

/**
 * Digits only, so an empty text, `2.5`, `-1` and `1e3` all fail, while `007` passes and prints 7.
 * Callers trim first.
 */
const isQuantity = (text: string) => /^\d+$/.test(text) && Number(text) >= 1 && Number(text) <= MOST_REPRINTED
const verbOf = (batch?: Batch | null) => (batch?.status === 'cancelled' ? 'Cancelled' : 'Printed')

export function BatchDetailsModal({
  jobId,
  onPrintBatch,
  onRecall,
  onReprinted,
  onClose,
}: BatchDetailsProps) {
  // Not with the products: recalled items of another device's batch would vanish under the notice that tells of them.
  const { data: batch, forms } = useLive([BATCH_HISTORY], () => getBatchDetailsLocal(jobId), jobId)
  const items = batch?.product_snapshots ?? []
  const [selection, setSelection] = useState<string[]>([])
  // Holds only the quantities that were edited, by item id; the others fall back to the item's
  // `printed_count`. An emptied field stays empty, as `??` replaces only a missing entry.
  const [typed, setTyped] = useState<Record<string, string>>({})
  const [notice, setNotice] = useState('')
  /** What was begun last: an action, or the print of the item with this id. */
  const [begun, setBegun] = useState('')
  const task = useTask()
  // `begun` is not cleared when the work ends, so it counts only while the task is busy.
  const running = task.isBusy ? begun : ''
  // Drops ids whose items have left the batch. `remove` relies on this: it leaves `selection` as
  // it is, and the removed items stop counting once the live read no longer has them.
  const selected = items.map(item => item.id).filter(id => selection.includes(id))
  // A cancelled batch can be looked at and recalled, but not printed again.
  const canPrint = Boolean(onPrintBatch) && batch?.status === 'completed'
  const quantityOf = (item: BatchItem) => typed[item.id] ?? String(item.printed_count)

  function run(action: string, work: () => Promise<void>, fallback?: string) {
    setBegun(action)
    return task.run(work, fallback)
  }

  // One bad quantity among the wanted items refuses the whole print before anything is sent.
  // Printing a single row checks that row alone, whatever the others hold.
  async function print(wanted: readonly BatchItem[]) {
    if (!wanted.every(item => isQuantity(quantityOf(item).trim()))) {
      throw new Refusal('Set each print quantity to a whole number from 1 to 10000.')
    }
    // Quantities travel by item id. On false the dialog stays as it is, because the printing
    // function has already told of the failure.
    if (!(await onPrintBatch?.(jobId, new Map(wanted.map(item => [item.id, Number(quantityOf(item))])))))
      return
    // `items` is still the list from when the print began, even if the live read has shrunk it
    // since. One of three items printed leaves a notice here; the only item of a batch counts as
    // the whole batch and calls `onReprinted`.
    if (wanted.length === items.length) onReprinted()
    else setNotice('Printed in a new batch. The reprinted item was removed from this older batch.')
  }

  async function recall() {
    // The count in the notice comes from the write itself, not from the number of ticked rows. If
    // the write fails, the selection stays for another try and `onRecall` is not called.
    const count = await recallBatchLocal(selected, jobId)
    setSelection([])
    setNotice(`${counted(count, 'item')} returned to pending. This printed batch remains in history.`)
    onRecall?.()
  }

  async function remove() {
    const count = await removeBatchHistoryItemsLocal(jobId, selected)
    setNotice(`${counted(count, 'item')} removed from this batch history.`)
  }

  // Looks at `selected`, not `selection`, so leftover ids of removed items cannot enable the
  // buttons.
  const isBlocked = task.isBusy || selected.length === 0
  const footer = (
    <div className="grid w-full gap-2">
      <Message>{notice}</Message>
      <Message isFault>{task.fault}</Message>
      <div className="flex flex-wrap justify-end gap-2 max-sm:*:flex-auto">
        <Button variant="ghost" onClick={() => setSelection(items.map(item => item.id))}>
          Select All
        </Button>
        <Button variant="ghost" onClick={() => setSelection([])}>
          Clear
        </Button>
        <Button variant="ghost" className="mr-auto" onClick={onClose}>
          Close
        </Button>
        {canPrint && (
          <Button
            variant="quiet"
            disabled={task.isBusy || items.length === 0}
            onClick={() => run('all', () => print(items))}
          >
            {running === 'all' ? 'Printing…' : 'Print all items again'}
          </Button>
        )}
        <Button
          variant="quiet"
          disabled={isBlocked}
          onClick={() => run('remove', remove, 'Failed to remove selected items.')}
        >
          {running === 'remove' ? 'Removing…' : 'Remove selected'}
        </Button>
        <Button disabled={isBlocked} onClick={() => run('recall', recall, 'Failed to update this batch.')}>
          {running === 'recall' ? 'Recalling…' : 'Recall Selected'}
        </Button>
      </div>
    </div>
  )

  function drawRow(item: BatchItem) {
    const { id } = item
    const reprint = {
      quantity: quantityOf(item),
      isPrinting: running === id,
      isLocked: task.isBusy,
      onQuantity(quantity: string) {
        setTyped({ ...typed, [id]: quantity })
        // A fault from an earlier attempt would otherwise stay on screen beside the corrected
        // quantity.
        task.setFault('')
      },
      // The item's id serves as the action name, so only this row reads as printing while the lock
      // holds for every row.
      onPrint: () => run(id, () => print([item])),
    }
    const isSelected = selection.includes(id)
    return (
      <BatchItemRow
        item={item}
        verb={verbOf(batch)}
        isSelected={isSelected}
        onToggle={() =>
          setSelection(isSelected ? selection.filter(other => other !== id) : [...selection, id])
        }
        reprint={canPrint ? reprint : undefined}
      />
    )
  }

  return (
    <Dialog
      title="Batch Details"
      closeName="Close batch details"
      size="lg"
      focusesClose
      footer={footer}
      onClose={onClose}
    >
      {batch && <Facts batch={batch} canPrint={canPrint} />}
      <List
        {...forms}
        items={items}
        resetKey={jobId}
        getKey={item => item.id}
        renderItem={drawRow}
        loadingText="Loading details..."
        faultTitle="Batch not found"
        empty={{ title: batch ? 'No items remain in this batch.' : 'Batch not found' }}
      />
    </Dialog>
  )
}

/**
 * A missing `printed_at` shows as a dash. The hint about the current template appears only for a
 * batch that can be printed and holds no template snapshots.
 */
function Facts({ batch, canPrint }: { batch: Batch; canPrint: boolean }) {
  // A time without a zone was read off a device's clock.
  const time = batch.printed_at && formatApiDateTime(new Date(batch.printed_at), { hour12: true })
  return (
    <div className="grid gap-1 text-sm">
      <p className="flex flex-wrap items-center gap-x-2 font-semibold [overflow-wrap:anywhere]">
        {batch.batch_number} <BatchBadge status={batch.status} />
      </p>
      <p className="flex flex-wrap gap-x-4">
        <span>
          {verbOf(batch)}: {time || '—'}
        </span>
        <span>Total: {stickersOfBatch(batch)} stickers</span>
        <span>{counted(batch.product_snapshots.length, 'item')} in this batch</span>
      </p>
      <p className="text-muted">
        Recall returns selected items to pending. Remove only hides them from this batch history.
        {canPrint &&
          batch.template_snapshots.length === 0 &&
          ' This older batch will use your currently selected template.'}
      </p>
    </div>
  )
}
