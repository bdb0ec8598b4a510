/*
 * Makes the browser's network state available to React and renders the text shown while there is
 * no connection. `useOnline` turns window events into a value that re-renders its caller.
 * `OfflineNotice` does not consult that hook, so the component that renders it decides when it
 * appears.
 */
import { useSyncExternalStore } from 'react'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { readVouchersSyncedAt } from '../../../data/vouchers/refreshVouchers'
import { useLive } from '../../../storage/live/useLive'
import { Icon } from '../../../ui/controls/Icon'
import { wifiOff } from '../../../ui/controls/icons'

function followNetwork(changed: () => void): () => void {
  const listening = new AbortController()
  // The controller itself serves as the listener options, because it has a `signal` property. A
  // single abort then removes both listeners.
  for (const event of ['online', 'offline']) window.addEventListener(event, changed, listening)
  return () => listening.abort()
}

export const useOnline = () => useSyncExternalStore(followNetwork, () => navigator.onLine)

export function OfflineNotice({ showsCopy = false }) {
  const { data: syncedAt } = useLive(['gift_vouchers'], readVouchersSyncedAt)
  const updated = syncedAt ? ` (last updated ${formatApiDateTime(syncedAt)})` : ''
  return (
    <div role="status" className="flex gap-2.5 rounded-control bg-warn-soft px-3 py-2.5 text-sm">
      <Icon of={wifiOff} className="text-warn" />
      <p>
        <strong className="font-semibold">Offline. </strong>
        {showsCopy && `Showing the vouchers saved on this device${updated}. `}
        Scanning, selling and paying with vouchers at the POS still works. Generating, cancelling and
        adjusting need a connection.
      </p>
    </div>
  )
}
