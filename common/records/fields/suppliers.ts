import type { Link } from './link'

export interface SupplierKinds {
  suppliers: SupplierFields
  supplier_bills: SupplierBillFields
}

interface SupplierFields {
  supplier_name: string
  supplier_code?: string | null
  contact_person?: string | null
  phone?: string | null
  email?: string | null
  address?: string | null
  city?: string | null
  state?: string | null
  country?: string | null
  tax_number?: string | null
  /** The days after which a bill is due, as digits; "0" is at once. Older records say it in words. */
  payment_terms?: string | null
  credit_limit?: number
  is_active?: boolean
}

interface SupplierBillFields extends Link<'supplier_id'> {
  /** A text of its own, such as SB-20260801-0042; not the record's id. */
  bill_id?: string | null
  /** The branch's running number, such as Bill-07. */
  bill_number?: string | null
  bill_date: string
  bill_amount: number
  bill_images?: unknown[]
  description?: string | null
}
