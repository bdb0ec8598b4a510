import type { PaperWidth } from '../../../common/receipt/paper'

interface UsbPrinter {
  transport: 'usb'
  /** As `formatUsbPrinterId` writes it. */
  usbId: string
}

interface ServicePrinter {
  transport: 'localService'
  /** Host and port of the print service. */
  address: string
}

/** In the shop's network, where the server reaches it. */
interface NetworkPrinter {
  transport: 'network'
  /** The id of its record. */
  id: string
}

interface ShellPrinterChoice {
  transport: 'shell'
  /** The shell's own id of the printer. */
  id: string
  /** By this name Windows knows an installed printer; only those print sheets without a dialog. */
  windowsName?: string
}

/** The printer of somebody who is signed in at another device of the branch. */
interface RemotePrinterChoice {
  transport: 'remote'
  userId: number
}

/** The system's print dialog, for every printer that the computer itself can print on. */
interface DialogPrinter {
  transport: 'dialog'
}

/** A printer for receipts, as far as printing needs to know it: the road to it and where that road ends. */
export type ReceiptPrinter = { name: string; paperWidth?: PaperWidth } & (
  | UsbPrinter
  | ServicePrinter
  | NetworkPrinter
  | ShellPrinterChoice
  | RemotePrinterChoice
  | DialogPrinter
)
