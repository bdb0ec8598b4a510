import type { PrinterRole } from '../../printers/printer'
import type { ReceiptPrinter } from '../../printers/receiptPrinter'
import type { PrintResult } from '../printResult'

export type PrinterOn<Name extends ReceiptPrinter['transport']> = Extract<ReceiptPrinter, { transport: Name }>

export interface PrintOptions {
  /** Somebody pressed a button for it: the browser or the shell may ask for the device. */
  isAsked: boolean
  /** By this id a shell knows a job that comes twice. */
  job?: string
  /** What the printer is for, where a failure has to name it; receipts unless said. */
  role?: PrinterRole
  /** Over USB in small pieces with pauses: some printers drop a QR code that comes at once. */
  isSlow?: boolean
}

/** A road to a printer that takes bytes. It never throws. */
export interface Transport {
  print(bytes: Uint8Array, options: PrintOptions): Promise<PrintResult>
  openDrawer(): Promise<PrintResult>
}
