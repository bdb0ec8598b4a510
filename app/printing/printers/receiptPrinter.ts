import type { PaperWidth } from '../receipts/paper'

/** A printer for receipts, as far as printing needs to know it: the road to it and where that road ends. */
export type ReceiptPrinter = { name: string; paperWidth?: PaperWidth } & (
  | { transport: 'usb' /** As `formatUsbPrinterId` writes it. */; usbId: string }
  | { transport: 'localService' /** Host and port. */; address: string }
  | { transport: 'shell' /** The shell's own id of the printer. */; id: string }
  | { transport: 'dialog' }
)

/** The printer that this device prints its receipts on; null until somebody chose one. */
export async function chosenReceiptPrinter(): Promise<ReceiptPrinter | null> {
  return null
}
