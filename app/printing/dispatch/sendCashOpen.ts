import type { PrintResult } from './printResult'

/** Opens the cash drawer, which hangs on the receipt printer. */
export async function sendCashOpen(): Promise<PrintResult> {
  throw new Error('not built yet')
}
