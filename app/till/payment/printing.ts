/*
 * Wraps receipt printing and drawer opening so that their failures come out as results or till
 * messages, not as exceptions. printReceipt hands success and message back to its caller, while
 * the drawer and the reprint report through showTillFault. A reprint picks a bill from the feeds,
 * loads its stored sale and prints it through printReceipt, with one module-wide promise shared by
 * all presses.
 */
import type { SaleWithItems } from '../../data/sales/saleLines'
import { getLocalSaleById } from '../../data/sales/saleLines'
import { type PrintBillOptions, printBillReceipt } from '../../printing/dispatch/printBillReceipt'
import type { PrintResult } from '../../printing/dispatch/printResult'
import { sendCashOpen } from '../../printing/dispatch/sendCashOpen'
import { showTillFault } from '../screen/feedback'
import type { Till } from '../screen/tillStore'

export type PrintReceipt = (sale: SaleWithItems, options?: PrintBillOptions) => Promise<PrintResult>

const messageOf = (error: unknown, otherwise: string) =>
  (error instanceof Error && error.message) || otherwise

/** No fault of a printer may reach the sale that it prints. */
export const printReceipt: PrintReceipt = async (sale, options) => {
  try {
    const result = await printBillReceipt(sale, options)
    // A failure without words of its own gets some here, so callers can show `message` unchecked.
    // After a success it may be empty.
    return { ...result, message: result.message || (result.success ? '' : 'Could not print the bill.') }
  } catch (error) {
    return { success: false, message: messageOf(error, 'Could not print the bill.') }
  }
}

/** Opens beside whatever else happens. `isQuiet`: the payment that it belongs to has more important things to say. */
export async function openCashDrawer({ isQuiet = false } = {}): Promise<void> {
  // A result without success and a rejection both end as one string; null means that there is
  // nothing to report.
  const fault = await sendCashOpen().then(
    ({ success, message }) => (success ? null : message || 'Failed to open cash drawer'),
    error => `Failed to open cash drawer: ${messageOf(error, 'Error')}`,
  )
  if (fault && !isQuiet) showTillFault(fault)
}

let reprint: Promise<void> | null = null

/** Pressed again before the paper comes, it is still one receipt. */
export function printLastBill(till: Till): Promise<void> {
  // `finally` clears the promise after a failure too, or each later press would get the old,
  // settled one.
  reprint ??= reprintLastBill(till).finally(() => (reprint = null))
  return reprint
}

async function reprintLastBill(till: Till): Promise<void> {
  const { lastBill, recentBills } = till.getState().feeds
  const bill = lastBill ?? recentBills[0]
  if (!bill) return showTillFault('No recent bills found. Please complete a sale first.')
  // A lookup that fails is treated like a sale that was not found.
  const sale = await getLocalSaleById(bill.server_id ?? bill.local_id ?? bill.sale_number).catch(() => null)
  if (!sale?.items.length) {
    return showTillFault('Could not find items for the last bill. The bill may be incomplete.')
  }
  const { success, message } = await printReceipt(sale, { isAsked: true })
  if (!success) showTillFault(message)
}
