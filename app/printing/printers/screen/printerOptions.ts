import { isWindowsDeviceApp } from '../../../foundation/shells/nativeDevice'
import type { Tone } from '../../../ui/controls/State'
import {
  type LocalPrintServiceStatus,
  serviceHasPrinter,
} from '../../dispatch/transports/localPrintServiceStatus'
import type { OnlinePrinterUser } from '../../remote/onlinePrinters'
import { remoteUserOf } from '../../remote/remoteChoice'
import { roadTo } from '../chosenReceiptPrinter'
import { isUsable, REFUSED, type WindowsPrinter } from '../detection'
import { isPrinter, type Printer, type PrinterRole } from '../printer'
import { PRINT_DIALOG, PRINT_SERVICE } from '../printerChoice'
import { refusalOf } from '../refusalOf'
import { typeLabel, windowsStatusLabel } from './printerTexts'
import { isRemoteOnline, remoteName, remoteOptionOf, remoteOptions } from './remoteOptions'

/** What is known of the printers that a role can go to. */
export interface Surroundings {
  role: PrinterRole
  choice: string | null
  printers: readonly Printer[]
  /** Null while nobody has asked the print service. */
  service: LocalPrintServiceStatus | null
  windowsPrinters: readonly WindowsPrinter[]
  /** Who is online with a printer at another device. */
  staff: readonly OnlinePrinterUser[]
}

/** Begins the value of a printer that is not saved yet; its Windows name follows. */
export const WINDOWS_QUEUE = 'windows-queue:'

const SERVICE_NAMES = { receipt: 'Localhost POS', barcode: 'Localhost Barcode' }
export const ROLE_NAMES = { receipt: 'Receipt', barcode: 'Barcode' }

const findChosen = ({ role, choice, printers }: Surroundings) =>
  printers.find(printer => printer.role === role && choice !== null && isPrinter(printer, choice))

/** What can be chosen for a role: first what can print now, then what might later. */
export function printerOptions(given: Surroundings): { value: string; label: string }[] {
  const { role, choice, printers, service, windowsPrinters } = given
  const isWindows = isWindowsDeviceApp()
  const own = printers.filter(printer => printer.role === role && roadTo(printer))
  const isSaved = ({ device }: WindowsPrinter) =>
    own.some(({ shell }) => shell?.transport === 'system' && shell.device === device)
  const isReady = serviceHasPrinter(service, role)
  const options = [
    choice && { value: '', label: labelOfNone(role) },
    isWindows && role === 'receipt' && { value: PRINT_DIALOG, label: 'Web print dialog' },
    ...windowsPrinters
      .filter(printer => !isSaved(printer))
      .map(({ device, name, status }) => ({
        value: WINDOWS_QUEUE + device,
        label: `${name} — ${windowsStatusLabel(status, device)}`,
      })),
    ...own.filter(isUsable).map(toOption),
    (isReady || choice === PRINT_SERVICE[role]) && {
      value: PRINT_SERVICE[role],
      label: `${SERVICE_NAMES[role]} (helper ${isReady ? 'online' : 'offline'})`,
    },
    ...own.filter(printer => !isUsable(printer)).map(toOption),
    ...remoteOptions(given),
  ]
  return options.filter(option => !!option)
}

/** Without a printer receipts go through a dialog, which the Windows app also has as a choice of its own. */
function labelOfNone(role: PrinterRole): string {
  if (isWindowsDeviceApp()) return '— Select printer (none) —'
  return role === 'receipt' ? 'Print dialog of this device' : '— Select —'
}

function toOption(printer: Printer) {
  const state = stateOf(printer)
  return { value: printer.id, label: `${printer.name} (${typeLabel(printer)})${state && ` — ${state}`}` }
}

function stateOf(printer: Printer): string {
  const { type, shell, status } = printer
  if (shell?.transport === 'system') return windowsStatusLabel(status, shell.device)
  if (status === REFUSED) return 'not set up on this server'
  if (isUsable(printer)) return 'connected'
  return type === 'usb' ? 'USB not connected' : ''
}

/** The option that is chosen; null when it is none of this person's. */
export function chosenOption(given: Surroundings): string | null {
  if (remoteUserOf(given.choice)) return remoteOptionOf(given)
  return (
    findChosen(given)?.id ?? printerOptions(given).find(({ value }) => value === given.choice)?.value ?? null
  )
}

/** Where the jobs of a role go now, and whether they would arrive. */
export function printerInUse(given: Surroundings): {
  name: string
  tone?: Tone
  note: string
  hint?: string
} {
  const { role, choice, service } = given
  const ready = (isReady: boolean) => ({
    tone: isReady ? ('good' as const) : ('bad' as const),
    note: `${ROLE_NAMES[role]} printer ${isReady ? '' : 'not '}connected`,
  })
  if (choice === PRINT_SERVICE[role]) {
    return { name: SERVICE_NAMES[role], ...ready(serviceHasPrinter(service, role)) }
  }
  if (remoteUserOf(choice)) return { name: remoteName(given), ...ready(isRemoteOnline(given)) }
  if (choice === PRINT_DIALOG && role === 'receipt' && isWindowsDeviceApp()) {
    return {
      name: 'Web print dialog',
      note: 'Opens when printing',
      hint: 'Choose a printer in the print dialog when printing',
    }
  }
  const printer = findChosen(given)
  if (!printer || !roadTo(printer)) {
    const note = role === 'receipt' ? '“Print” opens the print dialog of this device' : ''
    return { name: 'Not set', note }
  }
  const name = `${printer.name} (${typeLabel(printer)})`
  const { shell, status } = printer
  if (shell?.transport === 'bluetooth' && status === 'available') {
    return { name, note: 'Paired · connects when printing' }
  }
  if (shell?.transport === 'system' && status === 'unknown') {
    return { name, note: windowsStatusLabel(status), hint: 'Windows queue status unverified' }
  }
  const state = ready(isUsable(printer))
  const refusal = refusalOf(printer)
  return {
    name,
    ...state,
    ...(refusal && { note: refusal }),
    ...(shell?.transport === 'system' && { note: windowsStatusLabel(status, shell.device) }),
  }
}
