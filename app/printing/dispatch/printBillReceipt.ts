import type { SaleWithItems } from '../../data/sales/saleLines'
import type { PrintResult } from './printResult'

export interface PrintBillOptions {
  /** Somebody asked for the paper and looks at the screen: a dialog may open. Right after a payment none does. */
  isAsked?: boolean
}

/** Prints a paid bill, new or stored, on the chosen receipt printer. Never throws, and no sale waits for it. */
export async function printBillReceipt(
  _bill: SaleWithItems,
  _options: PrintBillOptions = {},
): Promise<PrintResult> {
  throw new Error('not built yet')
}
