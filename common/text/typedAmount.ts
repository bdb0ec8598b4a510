/**
 * A typed amount or percent with a point as its only mark. A comma before exactly three digits groups thousands, so that
 * 1,000 is a thousand and not one; any other is the decimal point, as in 12,50.
 */
export function withDecimalPoint(typed: string): string {
  return /^[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/.test(typed) ? typed.replaceAll(',', '') : typed.replace(',', '.')
}

/** Null when the text is not one amount. It may end with its point, as it does while it is being typed. */
export function readTypedAmount(typed: string): number | null {
  const plain = withDecimalPoint(typed.trim())
  return /^(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : null
}
