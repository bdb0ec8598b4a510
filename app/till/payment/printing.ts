import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'

/** A sale as it was committed: the record with its lines. */
export type CompletedSale = StoredSale & { items: readonly StoredSaleLine[] }

/** What became of a print. The message says in one sentence what the cashier can do. */
export interface PrintResult {
  success: boolean
  message?: string
}

export interface ReceiptOptions {
  /** The sale has just been paid; false for a later copy. */
  isNew: boolean
}

export type PrintReceipt = (sale: CompletedSale, options: ReceiptOptions) => Promise<PrintResult>

/** What the till needs of printers. Nothing of it delays a sale: each operation runs beside it. */
export interface TillPrinting {
  printReceipt: PrintReceipt
  openDrawer(): Promise<PrintResult>
  /** Goods are in the cart: printer, template and code should be at hand when the customer pays. */
  prepare(): void
}

const noPrinter = async () => ({ success: false, message: 'No printer is set up on this device.' })

const printing: TillPrinting = { printReceipt: noPrinter, openDrawer: noPrinter, prepare: () => {} }

/** Printers are connected by the start-up. */
export function setTillPrinting(connected: Partial<TillPrinting>): void {
  Object.assign(printing, connected)
}

export const preparePrinting = () => printing.prepare()

/** Never fails: a printer that is missing, busy or broken is an answer. */
export async function printReceipt(sale: CompletedSale, options: ReceiptOptions): Promise<PrintResult> {
  try {
    const result = await printing.printReceipt(sale, options)
    return result.success
      ? result
      : { success: false, message: result.message || 'Could not print the bill.' }
  } catch (error) {
    return { success: false, message: messageOf(error) || 'Could not print the bill.' }
  }
}

/** The drawer opens while the payment goes on. `null` when it did, else what the cashier reads. */
export async function pulseDrawer(): Promise<string | null> {
  try {
    const { success, message } = await printing.openDrawer()
    return success ? null : message || 'Failed to open cash drawer'
  } catch (error) {
    return `Failed to open cash drawer: ${messageOf(error) || 'Error'}`
  }
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : '')
