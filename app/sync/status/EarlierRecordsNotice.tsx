import { type ComingRecords, useRecordsComing } from '../../storage/live/useRecordsComing'

interface EarlierRecordsNoticeProps {
  /** What the figures are made of. */
  of: Exclude<ComingRecords, 'goods'>
  /** What is true of them meanwhile on a new device, which has the server's balances first. */
  children?: string
}

/** Stands above figures that are added up from records, as long as this device does not have all of them. */
export function EarlierRecordsNotice({ of, children }: EarlierRecordsNoticeProps) {
  const areChangesComing = useRecordsComing(true, 'changes')
  if (!useRecordsComing(true, of)) return null
  return (
    <p role="status" className="rounded-control bg-warn-soft px-3 py-2.5 text-sm text-warn">
      Earlier {of === 'books' ? 'records' : 'bills'} are still on their way to this device.{' '}
      {(!areChangesComing && children) || 'Until they are here, the figures lack them.'}
    </p>
  )
}
