/*
 * Shows which printers other devices report online, lets one of their users be preferred, and
 * reloads the list on demand. The list and its loader come from the caller; until the list is
 * there, a loading text replaces the preference field and both printer lists draw nothing. The
 * preference itself lives in a shared store, so the field also follows changes made elsewhere.
 */
import { showToast } from '../../../foundation/events'
import { Card } from '../../../ui/controls/Card'
import { IconButton } from '../../../ui/controls/IconButton'
import { refresh } from '../../../ui/controls/icons'
import { Select } from '../../../ui/controls/Select'
import { State } from '../../../ui/controls/State'
import { useTask } from '../../../ui/form/useTask'
import type { OnlinePrinterUser } from '../../remote/onlinePrinters'
import type { PrinterRole } from '../printer'
import { preferRemoteUser, usePreferredRemoteUser } from './preferredRemoteUser'
import { ROLE_NAMES } from './printerOptions'
import { OTHER_DEVICE, printerNamesOf, userLabel } from './remoteOptions'
import type { StaffPrinterList } from './useStaffPrinters'

/**
 * One login can be in use on several devices, so an entry of the same account is marked; its bare
 * name would look like this very device.
 */
const labelOf = (user: OnlinePrinterUser) => userLabel(user) + (user.is_same_account ? OTHER_DEVICE : '')

export function StaffPrinters({ users, load }: StaffPrinterList) {
  // Covers the refresh button alone: a load that was started elsewhere does not make it look busy.
  const task = useTask()
  return (
    <Card
      title="Staff printers"
      headerExtra={
        <IconButton
          name="Refresh online staff printers"
          icon={refresh}
          className="-my-2"
          busy={task.isBusy}
          onClick={() => task.run(load)}
        />
      }
    >
      <div className="grid grid-cols-1 gap-3">
        <p className="text-muted">
          Other staff online with a connected printer. Select them in Choose printers above.
        </p>
        {users ? <PreferredUser users={users} /> : <p className="text-muted">Loading…</p>}
        {users?.length === 0 && (
          <p className="text-sm text-muted">
            No remote printers online. Open this app on another device (same login is OK) with USB or
            localhost printer connected so it reports online. Then pick it under Choose printers as “this
            account — other device”.
          </p>
        )}
        <OnlinePrinters job="receipt" users={users ?? []} />
        <OnlinePrinters job="barcode" users={users ?? []} />
      </div>
    </Card>
  )
}

function PreferredUser({ users }: { users: OnlinePrinterUser[] }) {
  const preferred = usePreferredRemoteUser()
  // The ids become strings because the stored preference is compared as one.
  const options = users.flatMap(user => {
    // Both kinds count together: 2 receipt and 1 barcode printer read `3 printer(s)`, while a user
    // with none of either is left out.
    const count = user.printer_count + user.barcode_printer_count
    return count > 0 ? [{ value: String(user.user_id), label: `${labelOf(user)} — ${count} printer(s)` }] : []
  })
  // The empty value of `— None —` arrives here too, hence the two texts.
  function prefer(userId: string) {
    preferRemoteUser(userId)
    showToast(userId ? 'Remote printer set' : 'Remote printer cleared', { type: 'success' })
  }
  // A preferred user who is offline or without printers is not among the options. The field then
  // shows `— None —`, but the stored preference is left alone.
  return (
    <Select
      label="Preferred remote user (optional)"
      options={[{ value: '', label: '— None —' }, ...options]}
      value={options.find(({ value }) => value === preferred)?.value ?? ''}
      placeholder="— None —"
      onChange={prefer}
    />
  )
}

function OnlinePrinters({ job, users }: { job: PrinterRole; users: OnlinePrinterUser[] }) {
  // One line for each printer, not for each user. The index keeps the keys apart when a user has
  // several, even of one name: user 7 with two gives `7:0` and `7:1`.
  const lines = users.flatMap(user =>
    printerNamesOf(user, job).map((name, index) => ({ key: `${user.user_id}:${index}`, name, user })),
  )
  if (lines.length === 0) return null
  return (
    <div>
      <h3 className="text-sm text-muted">{ROLE_NAMES[job]}</h3>
      <ul>
        {lines.map(({ key, name, user }) => (
          <li key={key} className="flex items-center gap-3 py-1.5">
            <span className="min-w-0 flex-1 [overflow-wrap:anywhere]">
              <span className="block font-semibold">
                {name || (job === 'receipt' ? 'POS Printer' : 'Barcode Printer')}
              </span>
              <span className="text-sm text-muted">{labelOf(user)}</span>
            </span>
            <State tone="good">Online</State>
          </li>
        ))}
      </ul>
    </div>
  )
}
