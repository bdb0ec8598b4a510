/*
 * Picks, from a printer's transport field, the factory that builds its Transport; each case
 * narrows the record to the shape that factory takes.
 */
import type { ReceiptPrinter } from '../../printers/receiptPrinter'
import { remoteTransport } from '../../remote/remoteTransport'
import { localServiceTransport } from './localPrintService'
import { networkTransport } from './network'
import { shellTransport } from './shellPrinters'
import type { Transport } from './transport'
import { usbTransport } from './usb'

/** How bytes reach this printer; null for the print dialog, which takes pages. */
export function transportTo(printer: ReceiptPrinter): Transport | null {
  // There is no default: under strict null checks, a new kind of printer without a case fails to
  // compile instead of returning undefined.
  switch (printer.transport) {
    case 'usb':
      return usbTransport(printer)
    case 'localService':
      return localServiceTransport(printer)
    case 'network':
      return networkTransport(printer)
    case 'shell':
      return shellTransport(printer)
    case 'remote':
      return remoteTransport(printer)
    case 'dialog':
      return null
  }
}
