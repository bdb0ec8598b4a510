/*
 * Builds a sample receipt from a few lines and sends it to a receipt printer. The two steps are
 * separate: the screen's test uses both, while the test on a printer card takes only the receipt
 * and sends it itself, without the shop's form.
 */
import type { ReceiptPayload } from '../../../common/receipt/receiptPayload'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import type { PrintResult } from '../dispatch/printResult'
import { sendReceipt } from '../dispatch/sendReceipt'
import { getBusinessReceiptSettings } from '../receipts/template/businessReceiptSettings'
import type { ReceiptPrinter } from './receiptPrinter'

type Line = [name: string, quantity: number, price: number]

/** A receipt of no sale, paid exactly. */
export function testReceipt(lines: Line[], fields: Partial<ReceiptPayload>): ReceiptPayload {
  // Each total is worked out from its line, so ['Test Product 2', 2, 50] gives 100.
  const items = lines.map(([name, quantity, price]) => ({
    name,
    variant_name: '',
    item_code: '',
    quantity,
    price,
    total: quantity * price,
    discount: 0,
    warranty: null,
    is_exchange: false,
    is_exchange_return: false,
  }))
  const total = items.reduce((sum, item) => sum + item.total, 0)
  // The sums and both paid amounts are the same total, 0 if there are no lines. The caller's
  // fields are spread last and win over these defaults, but nothing is recalculated from them:
  // whoever passes a total must pass the amounts that go with it.
  return {
    businessName: 'Test Store',
    businessAddress: '',
    businessPhone: '',
    businessEmail: '',
    businessTax: '',
    branchName: '',
    saleNumber: '',
    date: formatApiDateTime(new Date(), { hour12: true }),
    business_id: null,
    branch_id: null,
    sale_id: null,
    items,
    subtotal: total,
    tax: 0,
    discount: 0,
    total,
    is_refund: false,
    paymentMethod: 'Cash',
    paidAmount: total,
    paidAtRegister: total,
    onAccountCredit: 0,
    change: 0,
    cashier: 'Test',
    footer: '',
    exchangeDetails: null,
    customerName: '',
    customerDueBefore: null,
    customerCreditAdded: 0,
    ...fields,
  }
}

/** Sends it the way that real ones go, in the shop's own form. Never throws. */
export async function sendTestReceipt(
  receipt: ReceiptPayload,
  printer: ReceiptPrinter,
): Promise<PrintResult> {
  // If the settings can't be loaded the receipt is still sent, with null for the form.
  const template = await getBusinessReceiptSettings({ preferCache: true }).catch(() => null)
  // A4 goes to the print dialog, which would tell nothing of these printers.
  const isRollOnly = printer.transport === 'usb' || printer.transport === 'localService'
  // A copy is changed, so the loaded settings keep their A4 choice for real sales. Spreading null
  // adds nothing, which leaves a form with this one field. Other transports get the settings
  // untouched.
  const form = isRollOnly ? { ...template, use_a4_receipt: false } : template
  return sendReceipt(receipt, form, { printer, isAsked: true })
}
