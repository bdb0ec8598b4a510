import { isNativeDeviceApp, isWindowsDeviceApp } from '../../foundation/shells/nativeDevice'
import { getLocalhostPrintServerUrl, readAddress } from '../dispatch/transports/localPrintService'
import { getLocalhostPrintServerStatus } from '../dispatch/transports/localPrintServiceStatus'
import { findLabelPrinter, type LabelPrinter } from '../printers/chosenLabelPrinter'
import { findReceiptPrinter } from '../printers/chosenReceiptPrinter'
import { detectedPrinters } from '../printers/detection'
import type { PrinterRole } from '../printers/printer'
import { PRINT_SERVICE, readChoice } from '../printers/printerChoice'
import type { ReceiptPrinter } from '../printers/receiptPrinter'
import { type Host, offeredPrinters } from './offeredPrinters'
import { isSharingPrinters } from './remoteChoice'

export const thisHost = (): Host =>
  isWindowsDeviceApp() ? 'windows' : isNativeDeviceApp() ? 'android' : 'web'

async function serviceHasPrinter(role: PrinterRole): Promise<boolean> {
  const { host, port } = readAddress(getLocalhostPrintServerUrl())
  const status = await getLocalhostPrintServerStatus(host, port)
  return status.online && (role === 'barcode' ? status.barcode_printer : status.pos_printer)
}

/** The ids of the printers that stand at this device, so that a job is never handed on to a third one. */
async function sharedIds(role: PrinterRole): Promise<string[]> {
  if (!isSharingPrinters()) return []
  const choice = readChoice(role)
  const hasService = thisHost() === 'web' && choice === PRINT_SERVICE[role] && (await serviceHasPrinter(role))
  const offered = offeredPrinters(detected(), role, choice, thisHost())
  return [...(hasService ? [PRINT_SERVICE[role]] : []), ...offered.map(({ id }) => id)]
}

const detected = () => detectedPrinters.getState().printers ?? []

/** What this device reports is what it prints on: jobs go to the first. */
export const sharedReceiptPrinters = async (): Promise<ReceiptPrinter[]> =>
  (await sharedIds('receipt')).flatMap(id => findReceiptPrinter(id, detected()) ?? [])

export const sharedLabelPrinters = async (): Promise<LabelPrinter[]> =>
  (await sharedIds('barcode')).flatMap(id => findLabelPrinter(id, detected()) ?? [])
