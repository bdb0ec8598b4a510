/** What goes on as soon as a customer is chosen or made. */
export type CustomerWait =
  | { for: 'creditSale'; billId: string; withReceipt: boolean }
  /** As it was typed. */
  | { for: 'accountPayment'; amount: string }

/** With a number the form is the quick one. */
export interface NewCustomer {
  phone: string
  customer_name: string
  wait: CustomerWait | null
}
