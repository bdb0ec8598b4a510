/** A line of the receipt. */
export interface ReceiptItem {
  name: string
  variant_name: string
  /** On a gift voucher until when it is valid. */
  validity_note?: string
  item_code: string
  quantity: number
  price: number
  /** What the line costs with its discount taken off. */
  total: number
  discount: number
  warranty: string | null
  is_exchange: boolean
  is_exchange_return: boolean
}

/** An exchange token that this bill was partly paid with. */
export interface ReceiptExchangeDetail {
  tokenNumber: string
  originalBill: string
  returnedProducts: string
  returnedValue: number
}

/**
 * Everything that a receipt can show, on whatever paper; the shop's template decides what it does show. It travels to
 * other devices as it is, so amounts are rupees.
 */
export interface ReceiptPayload {
  businessName: string
  businessAddress: string
  businessPhone: string
  businessEmail: string
  businessTax: string
  branchName: string
  saleNumber: string
  business_id: unknown
  branch_id: unknown
  sale_id: unknown
  /** As it is printed. */
  date: string
  items: ReceiptItem[]
  subtotal: number
  tax: number
  /** Off the whole bill, beside the discounts of its lines. */
  discount: number
  /** Negative for a refund. */
  total: number
  is_refund: boolean
  /** JSON text of a list of {method, amount}, or one method. */
  paymentMethod: string
  paidAmount: number
  paidAtRegister: number
  onAccountCredit: number
  change: number
  cashier: string
  footer: string
  exchangeDetails: ReceiptExchangeDetail[] | null
  customerName: string
  customerDueBefore: number | null
  customerCreditAdded: number
}
