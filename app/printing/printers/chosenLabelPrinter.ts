import { getLocalhostPrintServerUrl } from '../dispatch/transports/localPrintService'
import { remoteUserOf } from '../remote/remoteChoice'
import { roadTo } from './chosenReceiptPrinter'
import { isPrinter, type Printer } from './printer'
import { PRINT_SERVICE, readChoice } from './printerChoice'
import { getAllLocalPrinters } from './printerRegistry'
import type { ReceiptPrinter } from './receiptPrinter'

/** Labels take the same roads as receipts. Under `key` this device keeps the printer's model, speed and darkness. */
export type LabelPrinter = ReceiptPrinter & { key: string }

/** The printer that this device prints its labels on; null until somebody chose one. */
export async function chosenLabelPrinter(): Promise<LabelPrinter | null> {
  const choice = readChoice('barcode')
  if (!choice) return null
  try {
    return findLabelPrinter(choice, await getAllLocalPrinters())
  } catch (error) {
    console.warn('[Printers] The chosen label printer could not be read:', error)
    return null
  }
}

export function findLabelPrinter(choice: string, printers: readonly Printer[]): LabelPrinter | null {
  const userId = remoteUserOf(choice)
  if (userId) return { transport: 'remote', name: `Remote user ${userId}`, userId, key: `remote:${userId}` }
  if (choice === PRINT_SERVICE.barcode) {
    const address = getLocalhostPrintServerUrl()
    return { transport: 'localService', name: 'Localhost Barcode', address, key: choice }
  }
  const printer = printers.find(one => one.role === 'barcode' && isPrinter(one, choice))
  const road = printer && roadTo(printer)
  // Its first id, since the other one changes when the server has heard of the printer.
  return road ? { ...road, key: printer.localId ?? printer.id } : null
}
