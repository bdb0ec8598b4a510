export interface CustomerKinds {
  customers: {
    customer_name: string
    customer_code?: string | null
    phone?: string | null
    customer_type?: string | null
    is_active?: boolean
  }
}
