import { type ComingRecords, useRecordsComing } from '../../storage/live/useRecordsComing'

interface EarlierRecordsNoticeProps {
  /** What the figures are made of. */
  of: Exclude<ComingRecords, 'goods'>
  /** What is true of them meanwhile. */
  children?: string
}

/** Stands above figures that a new device adds up from records, as long as it does not have all of them. */
export function EarlierRecordsNotice({
  of,
  children = 'Until they are here, the figures lack them.',
}: EarlierRecordsNoticeProps) {
  if (!useRecordsComing(true, of)) return null
  return (
    <p role="status" className="rounded-control bg-warn-soft px-3 py-2.5 text-sm text-warn">
      Earlier {of === 'bills' ? 'bills' : 'records'} are still on their way to this device. {children}
    </p>
  )
}
