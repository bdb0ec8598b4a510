/*
 * Sends the drawer order over the transport of the chosen receipt printer. Without a printer, or
 * with one that has no transport, a failure and its sentence come back.
 */
import { chosenReceiptPrinter, whyNoPrinter } from '../printers/chosenReceiptPrinter'
import type { PrintResult } from './printResult'
import { transportTo } from './transports/transportTo'

/** Opens the cash drawer, which hangs on the receipt printer. */
export async function sendCashOpen(): Promise<PrintResult> {
  const printer = await chosenReceiptPrinter()
  if (!printer) return { success: false, message: whyNoPrinter() }
  const transport = transportTo(printer)
  if (transport) return transport.openDrawer()
  return { success: false, message: 'The print dialog cannot open a drawer. Open it with its key.' }
}
