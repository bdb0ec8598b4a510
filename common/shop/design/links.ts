// biome-ignore lint/suspicious/noControlCharactersInRegex: browsers skip them, which can hide a scheme
const MISLEADING = /[\u0000-\u001f\u007f\\]/

function readWebAddress(text: string, base?: string): URL | null {
  try {
    const address = new URL(text, base)
    return /^https?:$/.test(address.protocol) && !address.username && !address.password ? address : null
  } catch {
    return null
  }
}

/** A path of the shop's own site, a plain web address or, except for media, an anchor. Else the empty text. */
export function sanitizeDesignLink(value: unknown, isMedia = false): string {
  const text = typeof value === 'string' ? value.trim() : ''
  if (MISLEADING.test(text) || text.includes(' ')) return ''
  if (/^\/(?!\/)/.test(text) || (!isMedia && /^#[\w-]+$/.test(text))) return text
  return readWebAddress(text) ? text : ''
}

const UPLOADS = /^\/(?:(?:pos|test|app)\/)?upload\//
const BARE_PICTURE = /^[^/:?#]+\.(?:avif|gif|jpe?g|png|webp)(?:[?#].*)?$/i

/** Where a picture or video is fetched from; uploads always from our own site. Empty when it is of no use. */
export function resolveShopMediaUrl(value: unknown, isProductFile = false): string {
  let text = typeof value === 'string' ? value.trim() : ''
  if (MISLEADING.test(text) || text.startsWith('//')) return ''
  if (UPLOADS.test(`/${text}`)) text = `/${text}`
  else if (isProductFile && BARE_PICTURE.test(text)) text = `/pos/upload/products/${text}`

  const isPath = text.startsWith('/')
  const address = readWebAddress(text, isPath ? 'https://shop.invalid' : undefined)
  if (!address) return ''
  const path = address.pathname + address.search + address.hash
  if (UPLOADS.test(path)) return path.replace(UPLOADS, '/pos/upload/')
  if (!isPath) return address.href
  // "/.//host" comes out as "//host", which is another site.
  return path.startsWith('//') ? '' : path
}
