import type { ReceiptPrinter } from '../../printers/receiptPrinter'
import type { PrintResult } from '../printResult'

export type PrinterOn<Name extends ReceiptPrinter['transport']> = Extract<ReceiptPrinter, { transport: Name }>

export interface PrintOptions {
  /** Somebody pressed a button for it: the browser or the shell may ask for the device. */
  isAsked: boolean
}

/** A road to a printer that takes bytes. It never throws. */
export interface Transport {
  print(bytes: Uint8Array, options: PrintOptions): Promise<PrintResult>
  openDrawer(): Promise<PrintResult>
}
