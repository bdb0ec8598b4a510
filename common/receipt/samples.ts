/*
 * Builds a complete receipt line and a complete receipt for tests, which pass only the fields they
 * care about. Given fields are spread last, so they win over the defaults.
 */
import type { ReceiptItem, ReceiptPayload } from './receiptPayload'

/** A line with what a test doesn't care about. */
export const sampleItem = (fields: Partial<ReceiptItem>): ReceiptItem => {
  // Taken out first because the total is worked out from them: 2 × 100 - 30 gives 170.
  const { quantity = 1, price = 100, discount = 0 } = fields
  return {
    name: 'Soap',
    variant_name: '',
    item_code: '',
    quantity,
    price,
    discount,
    total: quantity * price - discount,
    warranty: null,
    is_exchange: false,
    is_exchange_return: false,
    ...fields,
  }
}

/**
 * Sums here are fixed, not derived: 500 paid - 100 total = 400 change. A test that passes other
 * items must pass matching totals too.
 */
export const sampleReceipt = (fields: Partial<ReceiptPayload> = {}): ReceiptPayload => ({
  businessName: 'Saman Stores',
  businessAddress: '12 Galle Road, Colombo 03',
  businessPhone: '011 234 5678',
  businessEmail: '',
  businessTax: '',
  branchName: 'Main',
  saleNumber: 'K7P2QX',
  business_id: 1,
  branch_id: 10,
  sale_id: 5,
  date: '19.12.2026 · 03:45 PM',
  items: [sampleItem({})],
  subtotal: 100,
  tax: 0,
  discount: 0,
  total: 100,
  is_refund: false,
  paymentMethod: '[{"method":"cash","amount":500}]',
  paidAmount: 500,
  paidAtRegister: 500,
  onAccountCredit: 0,
  change: 400,
  cashier: 'Nimali Perera',
  footer: 'Exchange within 3 days with receipt.\nNo cash refunds.\nThank you!',
  exchangeDetails: null,
  customerName: '',
  customerDueBefore: null,
  customerCreditAdded: 0,
  ...fields,
})
