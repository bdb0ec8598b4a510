import { isNativeDeviceApp, isWindowsDeviceApp } from '../../foundation/shells/nativeDevice'
import {
  getLocalhostPrintServerStatus,
  serviceHasPrinter,
} from '../dispatch/transports/localPrintServiceStatus'
import { findLabelPrinter, type LabelPrinter } from '../printers/chosenLabelPrinter'
import { findReceiptPrinter } from '../printers/chosenReceiptPrinter'
import { detectedPrinters } from '../printers/detection'
import type { PrinterRole } from '../printers/printer'
import { PRINT_SERVICE, readChoice } from '../printers/printerChoice'
import type { ReceiptPrinter } from '../printers/receiptPrinter'
import { type Host, offeredPrinter } from './offeredPrinters'
import { isSharingPrinters } from './remoteChoice'

export const thisHost = (): Host =>
  isWindowsDeviceApp() ? 'windows' : isNativeDeviceApp() ? 'android' : 'web'

/** The id of a printer that stands at this device, so that a job is never handed on to a third one. */
async function sharedId(role: PrinterRole): Promise<string | null> {
  if (!isSharingPrinters()) return null
  const choice = readChoice(role)
  if (thisHost() === 'web' && choice === PRINT_SERVICE[role])
    return serviceHasPrinter(await getLocalhostPrintServerStatus(), role) ? choice : null
  return offeredPrinter(detected(), role, choice, thisHost())?.id ?? null
}

const detected = () => detectedPrinters.getState().printers ?? []

/** What this device reports is what it prints the jobs of others on. */
export const sharedReceiptPrinter = async (): Promise<ReceiptPrinter | null> =>
  findReceiptPrinter((await sharedId('receipt')) ?? '', detected())

export const sharedLabelPrinter = async (): Promise<LabelPrinter | null> =>
  findLabelPrinter((await sharedId('barcode')) ?? '', detected())
