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
  return /^(\d+(\.\d*)?|\.\d+)$/.test(plain) ? Number(plain) : null
}

/** The same for a text that may have a sign. Several commas can only group, however far the typing has come. */
export function toPlainFigure(typed: string): string {
  return /,.*,/.test(typed) ? typed.replaceAll(',', '') : typed.replace(/[^-].*/, withDecimalPoint)
}

/** A figure of a form, which may be negative. Null when the text is empty or no number. */
export function readTypedFigure(typed: string): number | null {
  const plain = toPlainFigure(typed.trim())
  return /^-?(\d+(\.\d*)?|\.\d+)$/.test(plain) ? Number(plain) : null
}
