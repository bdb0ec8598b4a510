/*
 * Prints a fixed sample receipt on one printer through sendReceipt and words the answer for the
 * screen. The amounts are constants that agree with each other, the date is added at the moment of
 * printing, and the shop's receipt settings supply the form.
 */
import type { ReceiptPayload } from '../../../../common/receipt/receiptPayload'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import type { PrintResult } from '../../dispatch/printResult'
import { sendReceipt } from '../../dispatch/sendReceipt'
import { getBusinessReceiptSettings } from '../../receipts/template/businessReceiptSettings'
import type { ReceiptPrinter } from '../receiptPrinter'

/**
 * One item of 1 × 100 without tax or discount, so subtotal, total and both paid amounts are 100
 * and the change is 0; alter one and the others must follow. The date is left out of the type so
 * that a caller has to add it.
 */
const SAMPLE: Omit<ReceiptPayload, 'date'> = {
  businessName: 'Test Store',
  businessAddress: '',
  businessPhone: '',
  businessEmail: '',
  businessTax: '',
  branchName: '',
  saleNumber: '',
  business_id: null,
  branch_id: null,
  sale_id: null,
  items: [
    {
      name: 'Test Item',
      variant_name: '',
      item_code: '',
      quantity: 1,
      price: 100,
      total: 100,
      discount: 0,
      warranty: null,
      is_exchange: false,
      is_exchange_return: false,
    },
  ],
  subtotal: 100,
  tax: 0,
  discount: 0,
  total: 100,
  is_refund: false,
  paymentMethod: 'Cash',
  paidAmount: 100,
  paidAtRegister: 100,
  onAccountCredit: 0,
  change: 0,
  cashier: 'Test',
  footer: 'POS printer test – Printer Settings',
  exchangeDetails: null,
  customerName: '',
  customerDueBefore: null,
  customerCreditAdded: 0,
}

const DONE: Partial<Record<ReceiptPrinter['transport'], string>> = {
  localService: 'POS test print sent (localhost)',
  dialog: 'Receipt print dialog opened',
}

/** Sends a sample receipt the way that real ones go, in the shop's own form. Never throws. */
export async function printTestSlip(printer: ReceiptPrinter): Promise<PrintResult> {
  // Settings that can't be loaded become null, and the slip is sent without them instead of the
  // test failing.
  const template = await getBusinessReceiptSettings({ preferCache: true }).catch(() => null)
  const receipt = { ...SAMPLE, date: formatApiDateTime(new Date(), { hour12: true }) }
  const { success, message } = await sendReceipt(receipt, template, { printer, isAsked: true })
  return success
    ? { success, message: DONE[printer.transport] ?? 'POS test print sent' }
    : { success, message: `POS: ${message || 'Print failed'}` }
}
