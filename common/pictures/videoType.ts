import { HEAD_BYTES } from './pictureType'

/** Tested against the first bytes, written as hex digits. */
const TYPES = [
  // A length, "ftyp", and a brand that begins with "iso", "mp4", "avc", "M4V", "MSN" or "das"
  { type: 'video/mp4', ending: 'mp4', head: /^.{8}66747970(69736f|6d7034|617663|4d3456|4d534e|646173)/ },
  { type: 'video/webm', ending: 'webm', head: /^1a45dfa3/ },
]

/** What kind of video a file is, by its content; its name and stated type are anybody's to choose. */
export function videoTypeOf(bytes: Uint8Array): { type: string; ending: string } | undefined {
  const hex = Array.from(bytes.subarray(0, HEAD_BYTES), byte => byte.toString(16).padStart(2, '0')).join('')
  return TYPES.find(({ head }) => head.test(hex))
}
