import {
  type OnlinePrinterUser,
  type RemotePrinterPlace,
  remotePrinterPlaces,
} from '../../remote/onlinePrinters'
import { remoteDeviceOf, remoteUserOf } from '../../remote/remoteChoice'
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

const choiceOf = ({ user, deviceId }: RemotePrinterPlace) => `remote:${user.user_id}:${deviceId}`

/** The printer that is chosen, while its device is online with it. */
function chosenPlace({ role, choice, staff }: Staff): RemotePrinterPlace | undefined {
  const device = remoteDeviceOf(choice)
  return remotePrinterPlaces(staff, role).find(
    ({ user, deviceId }) => user.user_id === remoteUserOf(choice) && (!device || device === deviceId),
  )
}

export const isRemoteOnline = (given: Staff) => chosenPlace(given) !== undefined

/** The printers at other devices. A chosen one stays in the list while its device is away. */
export function remoteOptions(given: Staff): { value: string; label: string }[] {
  const { role, choice } = given
  const places = remotePrinterPlaces(given.staff, role)
  const labels = places.map(({ user, printerName }) => {
    const name = printerName || (role === 'receipt' ? 'POS / Receipt' : 'Barcode')
    return `${name} — ${userLabel(user)}${user.is_same_account ? OTHER_DEVICE : ' (remote)'}`
  })
  const online = places.map((place, index) => {
    const label = labels[index] ?? ''
    // One login at two tills with printers of one model: only the device tells them apart.
    const isUnique = labels.indexOf(label) === labels.lastIndexOf(label)
    return { value: choiceOf(place), label: isUnique ? label : `${label} · ${place.deviceId.slice(-4)}` }
  })
  const userId = remoteUserOf(choice)
  if (!choice || !userId || isRemoteOnline(given)) return online
  return [...online, { value: choice, label: `Remote user ${userId} (offline)` }]
}

/** The option of a remote choice, also of one that names only the person. */
export function remoteOptionOf(given: Staff): string | null {
  const place = chosenPlace(given)
  return place ? choiceOf(place) : given.choice
}

export function remoteName(given: Staff): string {
  const place = chosenPlace(given)
  if (!place) return `Remote user ${remoteUserOf(given.choice)} · Offline`
  return `${place.printerName || userLabel(place.user)} (remote) · Online`
}
