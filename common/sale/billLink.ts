const isLink = (text: string) => /^https?:\/\//i.test(text)
/** Line breaks come along when a link is pasted or scanned. */
const clean = (text: unknown) =>
  String(text ?? '')
    .replace(/[\r\n]/g, '')
    .trim()

const BILL_PATHS = [/^\/(?:api\/v1\/b|b|bill)\/([^/]+)$/, /^\/api\/v1\/public\/bills\/([^/]+?)(?:\/view)?$/]

/** "#" and a number, or the address of a bill: what a cashier types, pastes or scans to find one. */
export function isBillLookupInput(text: unknown): boolean {
  const input = clean(text)
  return isLink(input) || (input.startsWith('#') && input.length > 1)
}

/** The bill's number in what was entered; empty when there is none. */
export function sanitizeBillLookupId(text: unknown): string {
  const input = clean(text)
  if (isLink(input)) return extractBillIdFromInput(input) ?? ''
  return input.replace(/^#+/, '').replace(/^[\\\s]+|(?<![\\\s])[\\\s]+$/g, '')
}

export function extractBillIdFromInput(text: unknown): string | null {
  const input = clean(text)
  if (!isBillLookupInput(input)) return null
  if (!isLink(input)) return sanitizeBillLookupId(input) || null
  try {
    const path = new URL(input.replace(/(?<!\\)\\+$/, '')).pathname.replace(/(?<!\/)\/+$/, '')
    const id = BILL_PATHS.map(form => form.exec(path)?.[1]).find(Boolean)
    if (id) return sanitizeBillLookupId(decodeURIComponent(id)) || null
    // A short link may have any path; bill numbers have six characters.
    const last = decodeURIComponent(path.split('/').at(-1) ?? '')
    return last.length < 6 ? null : sanitizeBillLookupId(last.slice(-6)) || null
  } catch {
    return null
  }
}

/**
 * Where anybody can see the bill; empty without a number, or a server that customers can reach. The business stands
 * behind it, since another one may have a bill of the same number.
 */
export function billLink(saleNumber: unknown, origin: string, businessId: number | null | undefined): string {
  const number = String(saleNumber ?? '')
    .trim()
    .replace(/^#+/, '')
    .trim()
  if (!number || !origin) return ''
  const escaped = encodeURIComponent(number).replace(
    /[!'()*]/g,
    sign => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`,
  )
  return `${origin}/b/${escaped}${businessId ? `?${businessId}` : ''}`
}
