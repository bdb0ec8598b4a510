import { roadTo } from './chosenReceiptPrinter'
import type { Printer } from './printer'
import { storeChoice } from './printerChoice'
import { setDefaultPrinter } from './printerRegistry'

/** Who makes a printer his default expects the next receipt there. */
export async function makeDefault(printer: Printer): Promise<void> {
  // A shell's default is where receipts go, which a label printer must never become.
  if (!printer.shell) await setDefaultPrinter(printer.id)
  printHere(printer)
}

/** A kind that nothing can be sent to must not take the place of a printer that works. */
export function printHere(printer: Printer): void {
  if (roadTo(printer)) storeChoice(printer.role, printer.id)
}
