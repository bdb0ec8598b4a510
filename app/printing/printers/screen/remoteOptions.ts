import {
  getRemoteBarcodeCandidates,
  getRemotePosCandidates,
  type OnlinePrinterUser,
} from '../../remote/onlinePrinters'
import { remoteUserOf } from '../../remote/remoteChoice'
import type { PrinterRole } from '../printer'

interface Staff {
  role: PrinterRole
  choice: string | null
  staff: readonly OnlinePrinterUser[]
}

export const OTHER_DEVICE = ' (this account — other device)'

export const userLabel = ({ full_name, username, user_id }: OnlinePrinterUser) =>
  full_name || username || `User ${user_id}`

export const printerNamesOf = (user: OnlinePrinterUser, role: PrinterRole) =>
  role === 'receipt' ? user.printer_names : user.barcode_printer_names

const candidates = ({ role, staff }: Staff) =>
  role === 'receipt' ? getRemotePosCandidates(staff) : getRemoteBarcodeCandidates(staff)

/** The person whose printer is chosen, while he is online with it. */
export const chosenRemoteUser = (given: Staff) =>
  candidates(given).find(({ user_id }) => user_id === remoteUserOf(given.choice))

/** The printers at other devices. A chosen one stays in the list while its device is away. */
export function remoteOptions(given: Staff): { value: string; label: string }[] {
  const { role, choice } = given
  const online = candidates(given).flatMap(user => {
    const [first = '', ...further] = printerNamesOf(user, role)
    const holder = userLabel(user) + (user.is_same_account ? OTHER_DEVICE : ' (remote)')
    const names = role === 'receipt' ? [first || 'POS / Receipt'] : [first, ...further]
    return names.map((name, index) => ({
      value: index === 0 ? `remote:${user.user_id}` : `remote:${user.user_id}:${index}`,
      label: `${name || 'Barcode'} — ${holder}`,
    }))
  })
  const userId = remoteUserOf(choice)
  if (!userId || chosenRemoteUser(given)) return online
  return [...online, { value: `remote:${userId}`, label: `Remote user ${userId} (offline)` }]
}

export function remoteName(given: Staff): string {
  const user = chosenRemoteUser(given)
  if (!user) return `Remote user ${remoteUserOf(given.choice)} · Offline`
  return `${printerNamesOf(user, given.role)[0] || userLabel(user)} (remote) · Online`
}
