import { newLocalId } from '../../../../common/records/ids'
import { getCurrentUserContext } from '../../../auth/scope'
import type { NativeDevice, ShellPrinter } from '../../../foundation/shells/contract'
import {
  hasDesktopCapability,
  isNativeDeviceApp,
  isWindowsDeviceApp,
  nativeDevice,
} from '../../../foundation/shells/nativeDevice'
import { DRAWER_PULSE } from '../../receipts/escpos/commands'
import type { PrintResult } from '../printResult'
import { toBase64 } from './byteText'
import type { PrinterOn, PrintOptions, Transport } from './transport'

// The Android and the Windows shell keep their printers themselves, for each user in each branch.

const MOST_BYTES = 8 * 1024 * 1024

const isInstalledWindowsPrinter = (id: string) => id.startsWith('windows:')

export async function nativePrinterScope(): Promise<string> {
  const { user_id, business_id, branch_id } = await getCurrentUserContext()
  const ids = [user_id, business_id, branch_id]
  if (!ids.every(id => Number.isInteger(id) && Number(id) > 0)) {
    throw new Error('Sign in and select a business/branch first.')
  }
  return ids.join(':')
}

/** The shell's printers of this user and branch; none outside a shell. */
export async function listShellPrinters({ probeNetwork = false } = {}): Promise<ShellPrinter[]> {
  if (!isNativeDeviceApp()) return []
  const { printers } = await nativeDevice.listPrinters({ scope: await nativePrinterScope(), probeNetwork })
  return printers.map(printer => ({ ...printer, status: readStatus(printer) }))
}

/** Older desktop shells cannot tell these states apart and name one of them. */
function readStatus({ transport, status }: ShellPrinter): string | undefined {
  if (!isWindowsDeviceApp() || transport !== 'system') return status
  if (status === 'not_connected' && !hasDesktopCapability('queueStatus')) return 'unknown'
  if (status === 'connected' && !hasDesktopCapability('physicalPrinterStatus')) return 'unknown'
  return status
}

/** Plugged into the phone, or paired with it. */
export interface ShellDevice {
  device: string
  name: string
  /** Android can be told to hand this USB device to the app without asking again. */
  supportsDefaultHandler?: boolean
}

export async function listShellDevices(transport: 'usb' | 'bluetooth'): Promise<ShellDevice[]> {
  const answer = await (transport === 'usb'
    ? nativeDevice.listUsbDevices()
    : nativeDevice.listBluetoothPrinters())
  return (answer.devices ?? []) as ShellDevice[] // the Android shell's own form
}

export async function supportsAndroidBluetoothPrinters(): Promise<boolean> {
  if (isWindowsDeviceApp()) return false
  return (await nativeDevice.getInfo().catch(() => null))?.bluetoothPrinters === true
}

export async function setBluetoothConnection(id: string, isWanted: boolean): Promise<void> {
  const printer = { scope: await nativePrinterScope(), id }
  await (isWanted ? nativeDevice.connectPrinter(printer) : nativeDevice.disconnectBluetoothPrinter(printer))
}

type NewPrinter = Omit<Parameters<NativeDevice['addPrinter']>[0], 'scope'>

export async function addShellPrinter(printer: NewPrinter): Promise<ShellPrinter> {
  const added = await nativeDevice.addPrinter({ ...printer, scope: await nativePrinterScope() } as Parameters<
    NativeDevice['addPrinter']
  >[0]) // the two together are the whole record
  return added.printer
}

export async function removeShellPrinter(id: string): Promise<void> {
  await nativeDevice.removePrinter({ scope: await nativePrinterScope(), id })
}

/** The entry of an installed Windows printer in one role, made when it is missing. */
export async function selectWindowsPrinter(name: string, barcode: boolean, scope?: string): Promise<string> {
  if (scope && scope !== (await nativePrinterScope()))
    throw new Error('The branch changed. Reopen Printer Settings.')
  const known = (await listShellPrinters()).find(
    printer =>
      printer.transport === 'system' && printer.device === name && Boolean(printer.barcode) === barcode,
  )
  return (known ?? (await addShellPrinter({ transport: 'system', device: name, name, barcode }))).id
}

/** Sends bytes to a printer of the shell. Throws what went wrong as a sentence. */
async function printRaw(id: string, bytes: Uint8Array, { isAsked, job }: PrintOptions): Promise<PrintResult> {
  if (!isNativeDeviceApp()) throw new Error('Open TAVRO in the Android app to use this printer.')
  if (bytes.length === 0 || bytes.length > MOST_BYTES) {
    throw new Error('The print request is empty or exceeds 8 MB.')
  }
  const scope = await nativePrinterScope()
  const isWindows = isInstalledWindowsPrinter(id)
  if (isWindows) await nativeDevice.connectPrinter({ scope, id })
  const answer = await nativeDevice.printRaw({
    scope,
    id,
    job: job ?? newLocalId(),
    base64: toBase64(bytes),
    ...(!isAsked && !isWindows && { allowUsbPrompt: false }),
  })
  const { success = true, message = '' } = (answer ?? {}) as Partial<PrintResult> // the shells' own form
  return { success, message: message || (success ? 'Printed' : FAILED) }
}

const FAILED = 'Native print failed. Check the printer before trying again.'

const orMessage = (printing: Promise<PrintResult>) =>
  printing.catch(error => ({ success: false, message: (error instanceof Error && error.message) || FAILED }))

export const shellTransport = ({ id }: PrinterOn<'shell'>): Transport => ({
  print: (bytes, options) => orMessage(printRaw(id, bytes, options)),
  openDrawer: () => orMessage(printRaw(id, DRAWER_PULSE, { isAsked: false })),
})
