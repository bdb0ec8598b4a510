const BYTES_AT_ONCE = 16_384

/** One character a byte. In pieces: a function takes only so many arguments. */
export function toByteText(bytes: Uint8Array): string {
  let text = ''
  for (let start = 0; start < bytes.length; start += BYTES_AT_ONCE) {
    text += String.fromCharCode(...bytes.subarray(start, start + BYTES_AT_ONCE))
  }
  return text
}

export const toBase64 = (bytes: Uint8Array) => btoa(toByteText(bytes))
