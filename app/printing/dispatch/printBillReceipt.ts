import type { StoredSale, StoredSaleLine } from '../../../common/sale/records'
import { getLocalSaleById } from '../../data/sales/saleLines'
import { buildReceiptPayloadFromSale } from '../receipts/payload/buildReceiptPayload'
import { getBusinessReceiptSettings } from '../receipts/settings/businessReceiptSettings'
import type { PrintResult } from './printResult'
import { sendReceipt } from './sendReceipt'

export type PrintableBill = StoredSale & { items?: readonly StoredSaleLine[] }

export interface PrintBillOptions {
  /** It was paid this moment, and nobody asked for a dialog. Otherwise somebody did ask for the paper. */
  isNew?: boolean
}

/** Prints a paid bill, new or stored, on the chosen receipt printer. */
export async function printBillReceipt(
  bill: PrintableBill,
  { isNew = false }: PrintBillOptions = {},
): Promise<PrintResult> {
  const [sale, template] = await Promise.all([
    withLines(bill),
    getBusinessReceiptSettings({ preferCache: true }),
  ])
  return sendReceipt(await buildReceiptPayloadFromSale(sale, template), template, { isAsked: !isNew })
}

/** Lists hold bills without their lines; what the given bill says of itself counts more than the stored copy. */
async function withLines(bill: PrintableBill) {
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

/** Everything that a receipt needs, fetched while the customer still looks for the money. */
export function warmUpPrinting(): void {
  void getBusinessReceiptSettings({ preferCache: true }).catch(() => {})
}
