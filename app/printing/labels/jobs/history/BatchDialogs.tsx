import { useState } from 'react'
import { BatchDetailsModal } from './BatchDetailsModal'
import { BatchHistoryModal } from './BatchHistoryModal'
import type { PrintBatch } from './printBatch'

interface BatchDialogsProps {
  onPrintBatch?: PrintBatch
  onRecall?: () => void
  onClose: () => void
}

/** The history of batches, and one of them in its place once it is opened. Without `onPrintBatch` nothing prints. */
export function BatchDialogs({ onPrintBatch, onRecall, onClose }: BatchDialogsProps) {
  const [opened, setOpened] = useState<string | null>(null)
  if (!opened)
    return <BatchHistoryModal onViewDetails={setOpened} onPrintBatch={onPrintBatch} onClose={onClose} />
  return (
    <BatchDetailsModal
      jobId={opened}
      onPrintBatch={onPrintBatch}
      onRecall={onRecall}
      onReprinted={() => setOpened(null)}
      onClose={onClose}
    />
  )
}
