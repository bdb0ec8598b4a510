import { readStoredJson } from '../../../common/text/storedJson'

/** The pictures of a transaction. Older records hold them as JSON text, as an object, or as one address. */
export function parseAttachmentList(stored: unknown): unknown[] {
  const list = readStoredJson(stored) ?? stored
  if (typeof list === 'string') return list.trim() ? [list] : []
  return list && typeof list === 'object' ? Object.values(list) : []
}

const ADDRESS_FIELDS = [
  'url',
  'path',
  'file_url',
  'image_url',
  'attachment_url',
  'href',
  'src',
  'image',
  'URL',
  'Url',
  'filename',
  'file_name',
  'name',
]

/** The stored reference of one of them, for `pictureAddress`; empty when it has none. */
export function toAttachmentUrl(entry: unknown): string {
  const named =
    entry && typeof entry === 'object' ? ADDRESS_FIELDS.map(field => Reflect.get(entry, field)) : [entry]
  return named.find(address => address && typeof address === 'string') ?? ''
}

/** Every picture of a transaction or payment once, wherever an older record keeps it. */
export function collectAttachmentUrls(record: object): string[] {
  const fields = ['pictures', 'photo_urls', 'image_urls', 'photo_url', 'image_url', 'local_attachment_urls']
  const entries = fields.flatMap(field => parseAttachmentList(Reflect.get(record, field)))
  return [...new Set(entries.map(entry => toAttachmentUrl(entry).trim()))].filter(Boolean)
}
