import type { PrintData } from './printJob'

/** Under `^FH` these stand as their codes: "^" and "~" in a name would be commands. */
const field = (text: string) =>
  `^FH^FD${text.replace(/[\^~_]/g, sign => `_${sign.charCodeAt(0).toString(16).toUpperCase()}`)}^FS`

/** The plain label of a job that names a product in place of printer commands; null when it names none. */
export function productLabelZpl({ productName, barcode, price, sku, quantity }: PrintData): string | null {
  const [name = '', code = '', amount = '', item = ''] = [productName, barcode, price, sku].map(value =>
    String(value ?? '').trim(),
  )
  if (!(name || code || amount || item)) return null
  const foot = `${item && `${item.slice(0, 20)}  `}${Number(amount) ? `Rs.${Number(amount)}` : ''}`
  const label = [
    `^XA^FO20,20^A0N,28,28${field(name.slice(0, 40) || ' ')}`,
    code && `^FO20,55^BY2^BCN,80,Y,N,N${field(code)}`,
    `^FO20,140^A0N,24,24${field(foot)}^XZ\n`,
  ]
  return label.join('').repeat(Math.min(99, Math.max(1, Number(quantity) || 1)))
}
