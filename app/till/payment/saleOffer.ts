import type { SaleWithItems } from '../../data/sales/saleLines'
import type { PrintResult } from '../../printing/dispatch/printResult'

export interface Sending {
  way: 'message' | 'whatsapp'
  /** Its customer was named just now. */
  isFromForm?: boolean
}

/** What the dialog after a payment shows. It opens before anything is stored, and learns the rest later. */
export interface SaleOffer {
  /** Of the bill that was paid: one dialog for each. */
  billId: string
  itemCount: number
  discountCents: number
  totalCents: number
  /** Handed over now. */
  paidCents: number
  /** Of an edited bill, what was paid before the last key. */
  earlierCents: number
  changeCents: number
  /** What of it is owed. */
  creditCents: number
  /** An online order whose money comes with its goods. */
  isToCome?: boolean
  /** Money that is no change, and yet goes back. */
  toHandBack?: string
  /** What remains on the gift vouchers that paid. */
  vouchersLeft?: { code: string; cents: number }[]
  /** Once it is saved. */
  sale?: SaleWithItems
  /** The receipt that comes by itself. */
  printing?: Promise<PrintResult>
  /** What the dialog is to send without a further press. */
  toSend?: Sending
  /** What came of the last thing that was done with the sale. */
  note?: string
  /** The sale is not saved yet, or not at all: what happens next. */
  saveError?: string
}
