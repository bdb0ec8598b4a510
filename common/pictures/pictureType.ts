export const MOST_PICTURE_BYTES = 16 * 1024 * 1024
export const PICTURE_TOO_LARGE = 'This picture is larger than 16 MB. Please choose a smaller one.'
export const NO_PICTURE = 'This file is not a photo. Please choose a JPEG, PNG or WebP picture.'

/** How many of a file's first bytes tell its type. */
export const HEAD_BYTES = 32

/** Tested against the first bytes, written as hex digits. */
const TYPES = [
  { type: 'image/jpeg', ending: 'jpg', head: /^ffd8ff/ },
  { type: 'image/png', ending: 'png', head: /^89504e470d0a1a0a/ },
  { type: 'image/gif', ending: 'gif', head: /^47494638(37|39)61/ },
  // "RIFF", a length, "WEBP"
  { type: 'image/webp', ending: 'webp', head: /^52494646.{8}57454250/ },
  // A length, "ftyp", and the brand "avif" or "avis"
  { type: 'image/avif', ending: 'avif', head: /^.{8}66747970617669(66|73)/ },
  // The same with "heic", "heix" or "mif1"
  { type: 'image/heic', ending: 'heic', head: /^.{8}66747970(68656963|68656978|6d696631)/ },
  // Any text may begin with "BM", but none goes on with the length of one of the known headers.
  { type: 'image/bmp', ending: 'bmp', head: /^424d.{24}(0c|28|34|38|40|6c|7c)000000/ },
]

/**
 * What kind of raster picture a file is, by its content; its name and stated type are anybody's to choose. An SVG is
 * none: it can hold a script, which would run with the session of whoever opens it.
 */
export function pictureTypeOf(bytes: Uint8Array): { type: string; ending: string } | undefined {
  const hex = Array.from(bytes.subarray(0, HEAD_BYTES), byte => byte.toString(16).padStart(2, '0')).join('')
  return TYPES.find(({ head }) => head.test(hex))
}
