import type { Kind } from '../records/kinds'
import type { UploadKind } from './pictureKinds'

/**
 * A form stores a new photo inside its record, with or without a network, and the push uploads it. These are the
 * fields in which it looks. Each holds an address, or a list of addresses or of `{ url }`.
 */
export const PICTURE_FIELDS: Partial<Record<Kind, { kind: UploadKind; fields: readonly string[] }>> = {
  customer_payments: { kind: 'expense', fields: ['pictures'] },
  employees: { kind: 'employee', fields: ['employee_photo', 'photo_url', 'nic_front', 'nic_back'] },
  expenses: { kind: 'expense', fields: ['photo_url', 'photo_urls'] },
  products: { kind: 'product', fields: ['product_images', 'image_url'] },
  supplier_bills: { kind: 'product', fields: ['bill_images'] },
  transactions: { kind: 'expense', fields: ['pictures'] },
}

export const isEmbeddedPicture = (value: unknown): value is string =>
  typeof value === 'string' && /^\s*data:image\//i.test(value)

const hasAddress = (value: unknown): value is { url: unknown } =>
  typeof value === 'object' && value !== null && 'url' in value

export function embeddedIn(value: unknown): string[] {
  return [value]
    .flat()
    .map(one => (hasAddress(one) ? one.url : one))
    .filter(isEmbeddedPicture)
}

/** The value of a field with another address for each embedded picture; null leaves the picture out. */
export function replaceEmbedded(value: unknown, addressOf: (picture: string) => string | null): unknown {
  if (Array.isArray(value))
    return value.map(one => replaceEmbedded(one, addressOf)).filter(one => one !== null)
  if (!hasAddress(value)) return isEmbeddedPicture(value) ? addressOf(value) : value
  const url = replaceEmbedded(value.url, addressOf)
  return url === null ? null : { ...value, url }
}

/** No bytes where the text is damaged. */
export function bytesOfEmbedded(picture: string): Uint8Array<ArrayBuffer> {
  try {
    const text = atob(picture.slice(picture.indexOf(',') + 1))
    const bytes = new Uint8Array(text.length)
    for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at)
    return bytes
  } catch {
    return new Uint8Array()
  }
}
