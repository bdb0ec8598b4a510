/*
 * Turns the choice stored on this device into the road that a receipt takes. A remote user, the
 * print dialog and the print service are recognised by the stored text itself; any other choice is
 * looked up among the person's printers. `roadTo` then maps the type of the printer found to a
 * transport, and the label printer goes through the same mapping. A missing choice, a failed read
 * and a printer that is gone all end in null.
 */
import { toPaperWidth } from '../../../common/receipt/paper'
import { isWindowsDeviceApp } from '../../foundation/shells/nativeDevice'
import { NO_PRINTER, PRINTER_GONE } from '../dispatch/printResult'
import { getLocalhostPrintServerUrl } from '../dispatch/transports/localPrintService'
import { remoteUserOf } from '../remote/remoteChoice'
import { isPrinter, type Printer } from './printer'
import { PRINT_DIALOG, PRINT_SERVICE, readChoice } from './printerChoice'
import { getAllLocalPrinters } from './printerRegistry'
import type { ReceiptPrinter } from './receiptPrinter'

/**
 * The printer that this device prints its receipts on; null until somebody chose one. No other printer ever takes its
 * place: a receipt in the wrong room is lost.
 */
export async function chosenReceiptPrinter(): Promise<ReceiptPrinter | null> {
  const choice = readChoice('receipt')
  if (!choice) return null
  try {
    // The fixed roads get an empty list, so they still work when the saved printers cannot be
    // read.
    return findReceiptPrinter(choice, isRoad(choice) ? [] : await getAllLocalPrinters())
  } catch (error) {
    console.warn('[Printers] The chosen receipt printer could not be read:', error)
    return null
  }
}

/** The sentence for a job without a printer. */
export const whyNoPrinter = () => (readChoice('receipt') ? PRINTER_GONE : NO_PRINTER)

/**
 * Has to agree with the first three cases of `findReceiptPrinter`; a road left out here would fail
 * together with the printer list.
 */
const isRoad = (choice: string) =>
  choice === PRINT_DIALOG || choice === PRINT_SERVICE.receipt || remoteUserOf(choice) !== null

export function findReceiptPrinter(choice: string, printers: readonly Printer[]): ReceiptPrinter | null {
  const userId = remoteUserOf(choice)
  if (userId) return { transport: 'remote', name: `Remote user ${userId}`, userId }
  if (choice === PRINT_DIALOG) {
    return isWindowsDeviceApp() ? { transport: 'dialog', name: 'Web print dialog' } : null
  }
  if (choice === PRINT_SERVICE.receipt) {
    return { transport: 'localService', name: 'Localhost POS', address: getLocalhostPrintServerUrl() }
  }
  // The role counts as well: the id of a label printer stored as the receipt choice finds nothing.
  const printer = printers.find(one => one.role === 'receipt' && isPrinter(one, choice))
  return printer ? roadTo(printer) : null
}

/** Null for kinds that receipts cannot be sent to. */
export function roadTo({ id, name, type, connection, paperWidth, shell }: Printer): ReceiptPrinter | null {
  const common = { name, ...(paperWidth ? { paperWidth: toPaperWidth(paperWidth) } : null) }
  if (type === 'usb') return { ...common, transport: 'usb', usbId: connection }
  if (type === 'localhost') return { ...common, transport: 'localService', address: connection }
  if (type === 'network') return { ...common, transport: 'network', id }
  // Printers of a shell have the type "android" or "windows" and so pass the three checks above; a
  // saved record of another type stops here.
  if (!shell) return null
  const windowsName = shell.transport === 'system' ? shell.device : undefined
  return { ...common, transport: 'shell', id: connection, windowsName }
}
