/** A way in which a sale of this branch can be paid. */
export interface PaymentMethod {
  server_id?: number | null
  id?: number | string | null
  local_id?: string | null
  /** In lower case: "cash", "card", "credit_sale" and the shop's own. */
  method_code: string
  method_name: string
  /** An emoji. */
  method_icon: string
  display_order: number
  is_active: boolean
  /** The key that chooses it at the till. */
  shortcut?: string | null
  [field: string]: unknown
}

/** The methods that the till offers, in order. Never fails: without any stored ones it gives the usual ones. */
export async function getLocalPaymentMethods(): Promise<PaymentMethod[]> {
  throw new Error('not built yet')
}

/** For the settings: inactive ones too. */
export async function getAllLocalPaymentMethods(): Promise<PaymentMethod[]> {
  throw new Error('not built yet')
}
