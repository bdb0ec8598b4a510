import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import { getLocalSaleById } from '../../data/sales/saleLines'
import { asPermitted } from '../../data/vouchers/hideCodes'
import { holdUpdatesDuring } from '../../foundation/saleInProgress'
import { getBusinessReceiptSettings } from '../receipts/template/businessReceiptSettings'
import type { PrintResult } from './printResult'

const NO_ITEMS = 'Could not find the items of this bill. It may be incomplete.'

export type PrintableBill = StoredSale & { items?: readonly StoredSaleLine[] }

export interface PrintBillOptions {
  /** Somebody asked for the paper and looks at the screen: a dialog may open. Right after a payment none does. */
  isAsked?: boolean
  /** The paper of the sale itself, which names the gift vouchers on it in full. */
  isFirst?: boolean
}

/** What draws and sends receipts. The till starts without it, and loads it before the first customer pays. */
export const loadPrinting = () =>
  Promise.all([import('../receipts/payload/buildReceiptPayload'), import('./sendReceipt')])

/** Prints a paid bill, new or stored, on the chosen receipt printer. */
export function printBillReceipt(bill: PrintableBill, options: PrintBillOptions = {}): Promise<PrintResult> {
  return holdUpdatesDuring(print(bill, options))
}

async function print(
  bill: PrintableBill,
  { isAsked = false, isFirst }: PrintBillOptions,
): Promise<PrintResult> {
  const [sale, template, [{ buildReceiptPayloadFromSale }, { sendReceipt }]] = await Promise.all([
    withLines(bill, isFirst),
    getBusinessReceiptSettings({ preferCache: true }),
    loadPrinting(),
  ])
  // A bill may be here before its lines; without them the paper would not add up.
  if (sale.items.length === 0) return { success: false, message: NO_ITEMS }
  const result = await sendReceipt(await buildReceiptPayloadFromSale(sale, template), template, { isAsked })
  return result.isCancelled ? { ...result, message: 'Device selection cancelled. Print not sent.' } : result
}

export async function withLines(bill: PrintableBill, isFirst = false) {
  const whole = await readLines(bill)
  return isFirst ? whole : asPermitted(whole)
}

/** Lists hold bills without their lines; what the given bill says of itself counts more than the stored copy. */
async function readLines(bill: PrintableBill) {
  if (bill.items?.length) return { ...bill, items: bill.items }
  const stored = await getLocalSaleById(bill.server_id ?? bill.id ?? bill.local_id ?? bill.sale_number).catch(
    error => {
      console.warn('[printBillReceipt] Could not load full bill:', error)
      return null
    },
  )
  const isSame = !stored || String(stored.business_id) === String(bill.business_id ?? stored.business_id)
  return isSame ? { ...stored, ...bill, items: stored?.items ?? [] } : { ...bill, items: [] }
}
