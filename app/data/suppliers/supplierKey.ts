export const NO_SUPPLIER = 'none'

interface Supplied {
  id?: unknown
  supplier_id?: unknown
  supplier_local_id?: unknown
}

/** The supplier of a product, a stock-in or a sold line: his server id, or his local id while he has no other. */
export function supplierKeyOf({ supplier_id, supplier_local_id }: Supplied): string {
  return String(supplier_id || supplier_local_id || NO_SUPPLIER)
}

/** Narrows the stock check to what the supplier reports were showing. */
export interface StockCheckRequest {
  filterLabel: string
  supplierKey?: string
}
