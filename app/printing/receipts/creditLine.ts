/** Stands under every receipt. Each installation sets its own; without one nothing is printed. */
export const CREDIT_LINE: string = import.meta.env.VITE_RECEIPT_CREDIT_LINE ?? ''
