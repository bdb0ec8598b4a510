/*
 * Turns a printer's type, transport and status into the short texts on screen. `statusText` picks
 * the wording by transport and leaves Windows queues to `windowsStatusLabel`, while `statusHint`
 * gives the longer explanation.
 */
import { REFUSED } from '../detection'
import type { Printer } from '../printer'
import { refusalOf } from '../refusalOf'

const TYPES: Record<string, string> = {
  android: 'Android native',
  windows: 'Windows native',
  usb: 'USB',
  bluetooth: 'Bluetooth (disabled)',
  network: 'Network',
  localhost: 'Localhost',
}

export function typeLabel({ type, shell }: Pick<Printer, 'type' | 'shell'>): string {
  // Must precede the table, which would call this printer `Android native`; the `bluetooth` entry
  // there is for another type. Types missing from the table are shown as they are, an empty one as
  // a dash.
  if (type === 'android' && shell?.transport === 'bluetooth') return 'Bluetooth'
  return TYPES[type.toLowerCase()] ?? (type || '—')
}

/** Windows answers for its queue: behind a shared or a virtual printer nothing may be plugged in. */
export function windowsStatusLabel(status: string | undefined, windowsName = ''): string {
  if (status === 'not_connected') return 'Disconnected'
  // Every other status, undefined included, ends here, so the name matters only for a connected
  // queue.
  if (status !== 'connected') return 'Connection unverified'
  // Two leading backslashes mark a network path such as `\\office\receipt`.
  if (windowsName.startsWith('\\\\')) return 'Shared printer available'
  return windowsName === 'Microsoft Print to PDF' ? 'Available' : 'Connected'
}

const BLUETOOTH: Record<string, string> = {
  connected: 'Connected · ready to print',
  connecting: 'Connecting…',
  available: 'Paired · connects when printing',
  permission_required: 'Allow Nearby devices in Android Settings',
}
/**
 * Serves both remaining transports behind a prefix: `available` over USB reads `USB · Saved · test
 * connection`.
 */
const CABLE_OR_NETWORK: Record<string, string> = {
  connected: 'Connected',
  available: 'Saved · test connection',
  permission_required: 'Allow USB access when printing',
}

/** Whether it can print now; null where nobody can tell. */
export function statusText({
  type,
  shell,
  status = '',
}: Pick<Printer, 'type' | 'shell' | 'status'>): string | null {
  // Decided by type before the transport is looked at, so this type never yields null.
  if (type === 'usb') return status === 'connected' ? 'Connected' : 'Not connected'
  if (status === REFUSED) return 'Not set up on this server'
  if (!shell) return null
  if (shell.transport === 'bluetooth') return BLUETOOTH[status] ?? 'Check Bluetooth and pairing'
  if (shell.transport === 'system') return windowsStatusLabel(status, shell.device)
  const road = shell.transport === 'usb' ? 'USB' : 'Wi-Fi/LAN'
  return `${road} · ${CABLE_OR_NETWORK[status] ?? 'Not connected'}`
}

export function statusHint(printer: Printer): string | undefined {
  if (printer.type !== 'usb') return refusalOf(printer) ?? undefined
  return printer.status === 'connected'
    ? 'USB device is connected and authorized'
    : 'USB device not found. Connect the printer and authorize in browser.'
}
