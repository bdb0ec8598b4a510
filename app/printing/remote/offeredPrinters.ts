import { isPrinter, type Printer, type PrinterRole } from '../printers/printer'

export type Host = 'web' | 'android' | 'windows'

/** The printers of this device on which others may print now. Their jobs go to the first. */
export function offeredPrinters(
  printers: readonly Printer[],
  role: PrinterRole,
  choice: string | null,
  host: Host,
): Printer[] {
  const ofRole = printers.filter(printer => printer.role === role)
  const chosen = ofRole.find(printer => isPrinter(printer, choice ?? ''))
  const isReady = (printer: Printer) =>
    // Nobody can see whether a network printer is on; whoever has chosen one vouches for it.
    printer.type === 'network'
      ? host === 'web' && printer === chosen
      : printer.type === (host === 'web' ? 'usb' : host) && printer.status === 'connected'
  const ready = ofRole.filter(isReady).sort((a, b) => Number(b === chosen) - Number(a === chosen))
  if (host === 'web') return ready
  // An app shares one printer for each role, and no other takes the place of the chosen one.
  return chosen || host === 'windows' ? ready.filter(printer => printer === chosen) : ready.slice(0, 1)
}

export interface PrinterStatusReport {
  has_connected_printer: boolean
  printer_count: number
  printer_names: string[]
  has_connected_barcode_printer: boolean
  barcode_printer_count: number
  barcode_printer_names: string[]
}

export const toReport = (receipt: string[], barcode: string[]): PrinterStatusReport => ({
  has_connected_printer: receipt.length + barcode.length > 0,
  printer_count: receipt.length,
  printer_names: receipt,
  has_connected_barcode_printer: barcode.length > 0,
  barcode_printer_count: barcode.length,
  barcode_printer_names: barcode,
})
