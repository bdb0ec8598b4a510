/*
 * Lists the batches kept on this device; a row opens the details of its batch and, for a printed
 * one, can offer a reprint. The list is read live, so changes in the stored history show without
 * reopening the dialog. `printing` is shared by all rows: it names the batch at work and locks
 * every reprint button meanwhile.
 */
import { useState } from 'react'
import { counted } from '../../../../../common/text/counted'
import {
  type Batch,
  getBatchHistoryLocal,
  HISTORY_KINDS,
  stickersOfBatch,
} from '../../../../data/stickers/batchHistory'
import { useLive } from '../../../../storage/live/useLive'
import { classes } from '../../../../ui/classes'
import { Button } from '../../../../ui/controls/Button'
import { clock } from '../../../../ui/controls/icons'
import { Dialog } from '../../../../ui/layers/Dialog'
import { List } from '../../../../ui/lists/List'
import { useMediaQuery } from '../../../../ui/page/useMediaQuery'
import { BatchBadge } from './BatchBadge'
import type { PrintBatch } from './printBatch'

interface BatchHistoryProps {
  onViewDetails: (batch: string) => void
  /**
   * Without it the history can only be looked at.
   */
  onPrintBatch?: PrintBatch
  onClose: () => void
}

export function BatchHistoryModal({ onViewDetails, onPrintBatch, onClose }: BatchHistoryProps) {
  const { data = [], forms } = useLive(HISTORY_KINDS, getBatchHistoryLocal)
  const [printing, setPrinting] = useState<string | null>(null)
  const isNarrow = useMediaQuery('(max-width: 480px)')

  // Passes no quantities, so the whole batch is printed. The returned flag is not needed here,
  // since a failure is told by the printing function. That function must resolve even then,
  // because the buttons are released only after the awaited call returns.
  async function reprint(number: string) {
    setPrinting(number)
    await onPrintBatch?.(number)
    setPrinting(null)
  }

  function drawRow(batch: Batch) {
    const { batch_number: number, status } = batch
    const isPrinted = status === 'completed'
    const hasDesign = batch.template_snapshots.length > 0
    // A narrow screen gets the short word in either case; there the row's "Current design" note
    // still tells that the batch holds no design of its own.
    const again = isNarrow ? 'Reprint' : hasDesign ? 'Print again' : 'Print with current design'
    return (
      <div className="ui-row p-0">
        <button
          type="button"
          className={classes('min-w-0 flex-1 rounded-control py-2.5 text-left', !isPrinted && 'text-muted')}
          onClick={() => onViewDetails(number)}
        >
          <span className="flex flex-wrap items-center gap-x-2 text-sm font-semibold [overflow-wrap:anywhere]">
            <span className="sr-only">View batch </span>
            {number} <BatchBadge status={status} />
          </span>
          <span className="ui-row__note">
            {counted(batch.product_snapshots.length, 'item')} · {stickersOfBatch(batch)}{' '}
            {isPrinted ? 'stickers printed' : 'stickers cancelled'}
            {isPrinted && !hasDesign && ' · Current design'}
          </span>
        </button>
        {onPrintBatch && isPrinted && (
          <Button variant="quiet" disabled={printing !== null} onClick={() => reprint(number)}>
            {printing === number ? 'Printing…' : again}
          </Button>
        )}
      </div>
    )
  }

  return (
    <Dialog title="Batch History" closeName="Close batch history" size="lg" focusesClose onClose={onClose}>
      <List
        {...forms}
        items={data}
        getKey={batch => batch.batch_number}
        renderItem={drawRow}
        loadingText="Loading history..."
        faultTitle="Could not load batch history from this device."
        empty={{ icon: clock, title: 'No batch history found' }}
      />
    </Dialog>
  )
}
