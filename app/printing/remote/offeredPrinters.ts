import { isPrinter, type Printer, type PrinterRole } from '../printers/printer'

export type Host = 'web' | 'android' | 'windows'

/** The printer of this device on which others may print now. No other takes the place of the chosen one. */
export function offeredPrinter(
  printers: readonly Printer[],
  role: PrinterRole,
  choice: string | null,
  host: Host,
): Printer | undefined {
  const ofRole = printers.filter(printer => printer.role === role)
  const chosen = ofRole.find(printer => isPrinter(printer, choice ?? ''))
  const isReady = (printer: Printer) =>
    // Nobody can see whether a network printer is on; whoever has chosen one vouches for it.
    printer.type === 'network'
      ? host === 'web' && printer === chosen && printer.status !== 'refused'
      : printer.type === (host === 'web' ? 'usb' : host) && printer.status === 'connected'
  if (chosen || host === 'windows') return chosen && isReady(chosen) ? chosen : undefined
  return ofRole.find(isReady)
}

type Named = Pick<Printer, 'name'>

export interface PrinterStatusReport {
  has_connected_printer: boolean
  printer_count: number
  printer_names: string[]
  has_connected_barcode_printer: boolean
  barcode_printer_count: number
  barcode_printer_names: string[]
}

export const toReport = (receipt: Named | null, barcode: Named | null): PrinterStatusReport => ({
  has_connected_printer: Boolean(receipt || barcode),
  printer_count: receipt ? 1 : 0,
  printer_names: receipt ? [receipt.name] : [],
  has_connected_barcode_printer: Boolean(barcode),
  barcode_printer_count: barcode ? 1 : 0,
  barcode_printer_names: barcode ? [barcode.name] : [],
})
